import { joinMedia, splitMedia, type RichText } from '@/common/attachments'
import type { DayCell } from '@/kit/calendar/marks'
import { trim } from '@/lib/html'
import type { Loose } from '@/store'

/** The plan of one weekday; `week` 1 is Monday. */
export type DayEntry = { id?: Loose; week: Loose; content?: string }

/** The log of one week. */
export type Job = { id?: Loose; title?: string; summary?: string; content?: string; sub?: DayEntry[] }

export const weekName = ({ week }: DayEntry) => `星期${'一二三四五六日'[Number(week) - 1] ?? ''}`

export const dateOf = ({ sYear, sMonth, sDay }: DayCell) => new Date(sYear, sMonth - 1, sDay)

export const signKey = ({ sYear, sMonth, sDay }: DayCell) => `${sYear}-${sMonth}-${sDay}`

/** The entries from Monday on. If a weekday has several, the first counts; empty ones are removed. */
export function sortSub(sub: DayEntry[]): DayEntry[] {
  return sub
    .map((entry) => ({ ...entry, week: Number(entry.week) }))
    .filter(
      ({ week, content }, index, all) => content && all.findIndex((other) => other.week === week) === index,
    )
    .sort((a, b) => a.week - b.week)
}

/** Converts a record from the service. */
export function readJob({ id, title, summary, content, sub }: Job): Required<Job> {
  const entries = Array.isArray(sub) ? sub.map((entry) => ({ ...entry, content: trim(entry.content) })) : []
  return {
    id: id ?? 0,
    title: title ?? '',
    summary: trim(summary),
    content: trim(content),
    sub: sortSub(entries),
  }
}

export const getEditorText = ({ text, list }: RichText) =>
  joinMedia({ text: text.replace('<p><br></p>', ''), list }, 'image')

/** Prepares a text for editing. Only pictures are separated, as other files would be saved as pictures. */
export const toEditor = (html?: string) => splitMedia(html, 'img')
