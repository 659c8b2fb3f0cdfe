import { getVal } from '@/lib/html'
import { date, isdatestr } from '@/lib/time'
import type { Loose } from '@/store'

export type Article = { id?: Loose; title?: string; content?: string; create_time?: Loose; task_time?: Loose }

/** The first picture in the text (".jpg" or ".png"). */
export const coverOf = ({ content }: Article) =>
  getVal(content, 'img').find((url) => /\.(jpg|png)$/.test(url)) ?? ''

/**
 * The query for a search text. A date selects its whole year, within which the following texts are searched. A leading
 * "#" makes the date a text as well. Without a search, it is the current year.
 */
export function searchFields(text: string, year: string): { date: string; search?: string } {
  if (isdatestr(text)) return { date: date('yy', text) }
  return text ? { date: year, search: text.replace(/^#/, '') } : { date: date('yy') }
}
