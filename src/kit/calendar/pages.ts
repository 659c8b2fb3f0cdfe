import { lunarConverter, type DayRecord } from '@/lib/lunar'
import { addDays, daysBetween, daysInMonth, weekStart } from '@/lib/time/days'

export type Mode = 'day' | 'month' | 'year'

const FIRST_YEAR = lunarConverter.getMinYear()
const LAST_YEAR = lunarConverter.getMaxYear()
const FIRST_DAY = new Date(FIRST_YEAR, 0, 31)
const LAST_DAY = new Date(LAST_YEAR, 11, 31)
export const YEARS_PER_PAGE = 16
const PER_ROW = 4

const clamp = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most)
export const keepYear = (year: number) => clamp(year, FIRST_YEAR, LAST_YEAR)

/** Limits a day to the range of the lunar calendar. */
function keepDay(day: Date): Date {
  if (day < FIRST_DAY) return FIRST_DAY
  return day > LAST_DAY ? LAST_DAY : day
}

export function recordOf(day: Date): DayRecord {
  const record = lunarConverter.solar2lunar(keepDay(day))
  if (record === -1) throw new RangeError(`No such day: ${day}`)
  return record
}

/** The layout of pages with rows of seven days. */
export interface DayView {
  isWeek: boolean
  isSundayFirst: boolean
}

function daysAround(day: Date, { isWeek, isSundayFirst }: DayView): Date[][] {
  const first = isWeek ? day : new Date(day.getFullYear(), day.getMonth(), 1)
  const start = weekStart(first, isSundayFirst)
  const days = isWeek ? 7 : daysBetween(start, first) + daysInMonth(day.getFullYear(), day.getMonth() + 1)
  return Array.from({ length: Math.ceil(days / 7) }, (_, week) =>
    Array.from({ length: 7 }, (_, column) => addDays(start, 7 * week + column)),
  )
}

/** The day on which to base the page that is this many weeks or months away. */
export function moveDay(day: Date, pages: number, isWeek: boolean): Date {
  return keepDay(isWeek ? addDays(day, 7 * pages) : new Date(day.getFullYear(), day.getMonth() + pages, 1))
}

/** The day to show after turning the page: a week's first day, or the last day in a month's first row. */
export function firstShown(day: Date, view: DayView): Date {
  const [row] = daysAround(day, view)
  return keepDay(row[view.isWeek ? 0 : 6])
}

const inRows = (cells: number[][]) =>
  Array.from({ length: cells.length / PER_ROW }, (_, row) => cells.slice(row * PER_ROW, (row + 1) * PER_ROW))

const monthPage = (year: number) => inRows(Array.from({ length: 12 }, (_, month) => [year, month + 1]))
const yearPage = (first: number) =>
  inRows(Array.from({ length: YEARS_PER_PAGE }, (_, year) => [first + year]))

/** Limits the first year on the page of years. */
export const keepFirstYear = (first: number) => clamp(first, FIRST_YEAR, LAST_YEAR - YEARS_PER_PAGE + 1)

/** A page with its neighbours. Where the calendar ends, the same page is repeated. */
type Three<Cell> = [before: Cell[][], shown: Cell[][], after: Cell[][]]

export const dayPages = (day: Date, view: DayView): Three<Date> => [
  daysAround(moveDay(day, -1, view.isWeek), view),
  daysAround(day, view),
  daysAround(moveDay(day, 1, view.isWeek), view),
]
export const monthPages = (year: number): Three<number[]> => [
  monthPage(keepYear(year - 1)),
  monthPage(year),
  monthPage(keepYear(year + 1)),
]
export const yearPages = (first: number): Three<number[]> => [
  yearPage(keepFirstYear(first - YEARS_PER_PAGE)),
  yearPage(first),
  yearPage(keepFirstYear(first + YEARS_PER_PAGE)),
]
