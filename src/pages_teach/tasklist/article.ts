import { getVal } from '@/lib/html'
import { date, isdatestr } from '@/lib/time'
import type { Loose } from '@/store'

export type Article = { id?: Loose; title?: string; content?: string; create_time?: Loose; task_time?: Loose }

/** The first ".jpg" or ".png" of the text. */
export const coverOf = ({ content }: Article) =>
  getVal(content, 'img').find((url) => /\.(jpg|png)$/.test(url)) ?? ''

/**
 * A date asks for its whole year, and the texts after it are searched there; a leading "#" makes it a text, too. Without
 * a search it is the running year.
 */
export function searchFields(text: string, year: string): { date: string; search?: string } {
  if (isdatestr(text)) return { date: date('yy', text) }
  return text ? { date: year, search: text.replace(/^#/, '') } : { date: date('yy') }
}
