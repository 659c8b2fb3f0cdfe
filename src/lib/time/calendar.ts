import { empty, toNumber, toText } from '../utils'
import { date } from './date'
import {
  addDays,
  dayOfYear,
  daysBetween,
  daysInMonth,
  firstWeekStart,
  weekIndex,
  weekStart,
  type WeekMode,
} from './days'
import { getDate, getDateInfo, isdate } from './moment'

interface Quarter {
  value: number
  text: string
  start: string
  end: string
}

const QUARTERS: Quarter[] = [
  { value: 1, text: '一季度', start: '01-01', end: '03-31' },
  { value: 2, text: '二季度', start: '04-01', end: '06-30' },
  { value: 3, text: '三季度', start: '07-01', end: '09-30' },
  { value: 4, text: '四季度', start: '10-01', end: '12-31' },
]

/** The quarter that contains a time, or a list of all four. */
export function getQuarter(): Quarter[]
export function getQuarter(time: unknown): Quarter
export function getQuarter(time?: unknown): Quarter | Quarter[] {
  const quarters = QUARTERS.map((quarter) => ({ ...quarter }))
  return time === undefined ? quarters : quarters[getDateInfo(time).quarter - 1]
}

/** The first day of the week that contains a time. */
export function getWeekFirst(time?: unknown, sundayFirst = false, secondsAllowed = true): string {
  return date('yy-mm-dd', weekStart(getDate(time, secondsAllowed), sundayFirst))
}

/** The year, given as a number or as a time within it; the current one by default. */
function readYear(year: unknown, secondsAllowed = true): number {
  const number = toNumber(year)
  return number > 0 && number < 10_000 ? Math.floor(number) : getDate(year, secondsAllowed).getFullYear()
}

/** The first and last day of a week, given by its number in the year. */
export function getWeekFirstLast(
  year?: unknown,
  week = 1,
  sundayFirst = false,
  mode: WeekMode = 'firstWeek',
  secondsAllowed = true,
): [first: string, last: string] {
  const start = addDays(
    firstWeekStart(readYear(year, secondsAllowed), sundayFirst, mode),
    7 * (toNumber(week) - 1),
  )
  return [date('yy-mm-dd', start), date('yy-mm-dd', addDays(start, 6))]
}

/** The number of the week in its year. A week around New Year is counted separately in each of the two years. */
export function getWeekIndex(
  time?: unknown,
  sundayFirst = false,
  mode: WeekMode = 'firstWeek',
  secondsAllowed = true,
): number {
  return weekIndex(getDate(time, secondsAllowed), sundayFirst, mode)
}

export function getWeekTotal(time?: unknown, sundayFirst = false, mode: WeekMode = 'firstWeek'): number {
  return weekIndex(new Date(getDate(time).getFullYear(), 11, 31), sundayFirst, mode)
}

/** Reads the first two arguments: a negative number in place of a time is an offset from now. */
function readStart(time: unknown, offset: unknown): [start: Date, offset: number] {
  const back = isdate(time) ? 0 : toNumber(time)
  return back < 0 ? [getDate(), Math.trunc(back)] : [getDate(time), Math.trunc(toNumber(offset)) || 0]
}

const daysFrom = (start: Date, count: number) =>
  Array.from({ length: count }, (_, day) => addDays(start, day))

/** Formats the days. Without a format, they are returned as time stamps. */
function write(days: Date[], format: unknown): string[] | number[] {
  return empty(format) ? days.map((day) => day.getTime()) : days.map((day) => date(toText(format), day))
}

const holds = (days: Date[], time: unknown) => {
  const tested = getDate(time)
  return tested >= days[0] && tested < addDays(days[days.length - 1], 1)
}

type Given = NonNullable<unknown>

/** The seven days of a week, from Monday. With a time as `test`, whether it is in that week. */
export function getWeek(time: unknown, format: unknown, offset: number | undefined, test: Given): boolean
export function getWeek(time: unknown, format: '' | null, offset?: number): number[]
export function getWeek(time?: unknown, format?: string, offset?: number): string[]
export function getWeek(time?: unknown, format: unknown = 'yy-mm-dd', offset = 0, test?: unknown): unknown {
  const [start, weeks] = readStart(time, offset)
  const days = daysFrom(addDays(weekStart(start), 7 * weeks), 7)
  return test === undefined || test === null ? write(days, format) : holds(days, test)
}

/** All weeks of a year, starting with the one that contains 1 January. */
export function getWeeks(year: unknown, format: '' | null): number[][]
export function getWeeks(year?: unknown, format?: string): string[][]
export function getWeeks(year?: unknown, format: unknown = 'yy-mm-dd'): unknown {
  const first = firstWeekStart(readYear(year), false, 'firstWeek')
  return Array.from({ length: weekIndex(new Date(readYear(year), 11, 31)) }, (_, week) =>
    write(daysFrom(addDays(first, 7 * week), 7), format),
  )
}

/** The number of days in a month. With `day`, the number of that day in the year. Months may be outside 1 to 12. */
export function getMonthDays(year?: unknown, month?: unknown, day = 0): number {
  const number = month === '' || empty(month, false) ? getDateInfo().month : toNumber(month)
  const first = new Date(readYear(year), number - 1, 1)
  if (!isdate(first)) return 0
  if (toNumber(day) > 0) return dayOfYear(first) - 1 + toNumber(day)
  return daysInMonth(first.getFullYear(), first.getMonth() + 1)
}

/** The days of a month. With "week", the weeks that cover it. With a time as `test`, whether it is in that month. */
export function getMonth(
  time: unknown,
  format: '' | null,
  offset: number | undefined,
  test: 'week',
): number[][]
export function getMonth(
  time: unknown,
  format: string | undefined,
  offset: number | undefined,
  test: 'week',
): string[][]
export function getMonth(time: unknown, format: unknown, offset: number | undefined, test: Given): boolean
export function getMonth(time: unknown, format: '' | null, offset?: number): number[]
export function getMonth(time?: unknown, format?: string, offset?: number): string[]
export function getMonth(time?: unknown, format: unknown = 'yy-mm-dd', offset = 0, test?: unknown): unknown {
  const [start, months] = readStart(time, offset)
  const first = new Date(start.getFullYear(), start.getMonth() + months, 1)
  const days = daysFrom(first, daysInMonth(first.getFullYear(), first.getMonth() + 1))
  if (test === undefined || test === null) return write(days, format)
  if (test !== 'week') return holds(days, test)
  const weeks = Math.ceil((daysBetween(weekStart(first), first) + days.length) / 7)
  return Array.from({ length: weeks }, (_, week) =>
    write(daysFrom(addDays(weekStart(first), 7 * week), 7), format),
  )
}

/** The days of each month of a year. */
export function getMonths(year: unknown, format: '' | null): number[][]
export function getMonths(year?: unknown, format?: string): string[][]
export function getMonths(year?: unknown, format: unknown = 'yy-mm-dd'): unknown {
  return Array.from({ length: 12 }, (_, month) => {
    const first = new Date(readYear(year), month, 1)
    return write(daysFrom(first, daysInMonth(first.getFullYear(), month + 1)), format)
  })
}
