import { calendar, dateText, DAY, list, moment, startOfDay, text, wallClock } from '../core/index.ts'
import type { ClockRule } from './tables.ts'

const WEEK = 7 * DAY
const SATURDAY = 6
/** The public holidays as "month-day", without the working days that are exchanged each year. */
const SOLAR_HOLIDAYS = /^(1-1|4-5|5-[1-5]|10-[1-7])$/
const LUNAR_HOLIDAYS = /^(1\/[1-7]|5\/5|8\/15)$/

const lunarDate = new Intl.DateTimeFormat('en-u-ca-chinese', {
  month: 'numeric',
  day: 'numeric',
  timeZone: 'UTC',
})

function isHoliday(time: number): boolean {
  const { month, day } = calendar(time)
  return SOLAR_HOLIDAYS.test(`${month}-${day}`) || LUNAR_HOLIDAYS.test(lunarDate.format(wallClock(time)))
}

const weekdayOf = (time: number) => calendar(time).weekday || 7

/** Whether a rule applies on a day. In a cycle of two weeks, the first has its working days; then the weekend works. */
function isInCycle(rule: ClockRule, day: number): boolean {
  const isChosen = list(rule.weektime).includes(String(weekdayOf(day)))
  if (rule.period !== 2) return isChosen
  const firstMonday = rule.starttime - (weekdayOf(rule.starttime) - 1) * DAY
  return Math.floor((day - firstMonday) / WEEK) % 2 === 0 && (isChosen || weekdayOf(day) >= SATURDAY)
}

/** Whether a rule applies on any of the days from `first` to `last`. */
export function isInForce(rule: ClockRule, first: number, last = first): boolean {
  return rule.since <= last && (!rule.endtime || startOfDay(first) <= rule.endtime)
}

export function isWorked(rule: ClockRule, time: number): boolean {
  const day = startOfDay(time)
  if (!isInForce(rule, day) || !isInCycle(rule, day)) return false
  if (list(rule.nodate).some((entry) => startOfDay(moment(entry)) === day)) return false
  return !(rule.holiday && isHoliday(day))
}

/** The working days from `first` to `last`, as the start of each. */
export function workedDays(rule: ClockRule, first: number, last: number): number[] {
  const days = []
  for (let day = startOfDay(first); day <= last; day += DAY) if (isWorked(rule, day)) days.push(day)
  return days
}

export const workedDates = (rule: ClockRule, first: number, last: number): string[] =>
  workedDays(rule, first, last).map(dateText)

/** Reads a time, or a range joined by "#". */
export function spanOf(value: unknown): { first: number; last: number; isRange: boolean } {
  const [first, last] = text(value).split('#').map(moment)
  return { first: first ?? 0, last: last ?? first ?? 0, isRange: last !== undefined }
}
