import { EARLIEST_TERMS, YEARS } from './years'

export const FIRST_YEAR = 1900
export const LAST_YEAR = FIRST_YEAR + YEARS.length - 1

const DAY = 86_400_000
/** How many digits of a year's code describe its lunar months. */
const LUNAR_DIGITS = 5

/** The number of days since 1970, in UTC, where every day has 24 hours. */
export const dayNumber = (year: number, month: number, day: number) => Date.UTC(year, month - 1, day) / DAY
export const dateOfDay = (day: number) => new Date(day * DAY)

/** The first New Year in the table. */
const FIRST_DAY = dayNumber(FIRST_YEAR, 1, 31)

export interface LunarMonth {
  year: number
  month: number
  /** Whether it is a leap month, which repeats the one before. */
  isLeap: boolean
  days: number
  /** The number of its first day, see `dayNumber`. */
  start: number
}

const sumDays = (months: LunarMonth[]) => months.reduce((sum, { days }) => sum + days, 0)

function readYear(code: string, year: number, newYear: number): LunarMonth[] {
  const bits = Number.parseInt(code.slice(0, LUNAR_DIGITS), 16)
  const leap = bits & 15
  let start = newYear
  return Array.from({ length: leap ? 13 : 12 }, (_, place) => {
    const isLeap = leap > 0 && place === leap
    const month = leap && place >= leap ? place : place + 1
    const days = 29 + ((bits >> (isLeap ? 16 : 16 - month)) & 1)
    start += days
    return { year, month, isLeap, days, start: start - days }
  })
}

function readYears(): LunarMonth[][] {
  let newYear = FIRST_DAY
  return YEARS.map((code, index) => {
    const months = readYear(code, FIRST_YEAR + index, newYear)
    newYear += sumDays(months)
    return months
  })
}

const years = readYears()

/** The months of a lunar year in order; empty for years outside the table. */
export const monthsOf = (year: number): LunarMonth[] => years[year - FIRST_YEAR] ?? []

/** The lunar month that contains a day, which may belong to the previous lunar year. */
export const monthAround = (year: number, day: number) =>
  [...monthsOf(year - 1), ...monthsOf(year)].findLast(({ start }) => start <= day)

export const lYearDays = (year: number) => sumDays(monthsOf(year))

const leapMonthOf = (year: number) => monthsOf(year).find(({ isLeap }) => isLeap)
/** The month that the leap month follows; 0 if the year has none. */
export const leapMonth = (year: number) => leapMonthOf(year)?.month ?? 0
export const leapDays = (year: number) => leapMonthOf(year)?.days ?? 0

export const monthDays = (year: number, month: number) =>
  monthsOf(year).find((own) => own.month === month && !own.isLeap)?.days ?? -1

/**
 * The day of the month on which a solar term begins. Terms are numbered from 1 in early January to 24; -1 for others.
 */
export function getTerm(year: number, term: number): number {
  const month = Math.ceil(term / 2)
  const late = Number.parseInt(YEARS[year - FIRST_YEAR]?.charAt(LUNAR_DIGITS + month - 1) ?? '', 16)
  const earliest = EARLIEST_TERMS[term - 1]
  if (!earliest || Number.isNaN(late)) return -1
  return earliest + (term % 2 ? late >> 2 : late & 3)
}
