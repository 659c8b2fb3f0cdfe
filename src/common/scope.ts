/** Whom a notice, a topic or a resource addresses, and for which days. */
import { empty, toText } from '@/lib/utils'
import { classChoices, gradeChoices, type Choice } from './choices'
import { timeText } from './times'

const textsOf = (choices: Choice[], ids: unknown) =>
  choices.filter(({ value }) => toText(ids).split(',').includes(String(value))).map(({ text }) => text)

/** The names of the classes that a record is for, or of the grades if it names no known classes. */
export function getNoticeinfo(gradeids: unknown, classids: unknown): string[] {
  const classes = classChoices()
  return !empty(classids) && classes.length ? textsOf(classes, classids) : textsOf(gradeChoices(), gradeids)
}

/** A period as a text, such as "2026-03-02 至 2026-03-06". */
export function periodText(first: unknown, last: unknown): string {
  return empty(first) && empty(last) ? '' : `${timeText(first)} 至 ${timeText(last)}`.trim()
}
