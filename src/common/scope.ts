/** Whom a notice, a topic or a resource addresses, and for which days. */
import { date } from '@/lib/time'
import { empty, toText } from '@/lib/utils'
import { classChoices, gradeChoices, type Choice } from './choices'

const textsOf = (choices: Choice[], ids: unknown) =>
  choices.filter(({ value }) => toText(ids).split(',').includes(String(value))).map(({ text }) => text)

/** The classes' names where there are class ids and a contact book to name them, else the grades'. */
export function scopeNames(gradeids: unknown, classids: unknown): string[] {
  const classes = classChoices()
  return !empty(classids) && classes.length ? textsOf(classes, classids) : textsOf(gradeChoices(), gradeids)
}

/** A stamp or a date text in that format; empty when there is none, where `date` would give today. */
export const timeText = (time: unknown, format = 'yy-mm-dd'): string =>
  empty(time) ? '' : date(format, time)

export const minuteText = (time: unknown): string => timeText(time, 'yy-mm-dd hh:ii')

/** "2026-03-02 至 2026-03-06" */
export function periodText(first: unknown, last: unknown): string {
  return empty(first) && empty(last) ? '' : `${timeText(first)} 至 ${timeText(last)}`.trim()
}
