import { rowsIn } from '@/common/stored'
import { minuteText } from '@/common/times'
import { empty } from '@/lib/utils'
import type { Loose } from '@/store'
import { entriesOf } from './slips'

export interface AttendanceMonth {
  worktime?: string
  holidays?: string
  /** The number for each date, as JSON. */
  census?: string
}

export interface DayLeave {
  leavetypetext?: string
  reason?: string
  out_time?: Loose
  start_time?: Loose
  back_time?: Loose
  /** A list of { name }, as JSON. */
  approver?: string
}

/** The marks in the calendar, by date. */
export function marksOf({ census }: AttendanceMonth): Record<string, { title: string }> {
  const marked = entriesOf(census).filter(([, count]) => Number(count) > 0)
  return Object.fromEntries(marked.map(([day, count]) => [day, { title: String(count) }]))
}

/** A time whose text can only be broken at "至": word joiners keep the hyphens together. */
const momentText = (time: unknown) => minuteText(time).replace(' ', '\u00a0').replaceAll('-', '-\u2060')

export function getTime({ out_time, start_time, back_time }: DayLeave): string {
  return `${momentText(empty(out_time) ? start_time : out_time)}  至  ${empty(back_time) ? '今天' : momentText(back_time)}`
}

export function approversOf({ approver }: DayLeave): { name?: string }[] {
  return rowsIn(approver)
}
