import {
  festivalOn,
  getFestival,
  getLunarFestival,
  lunarFestivalOn,
  setFestival,
  setLunarFestival,
} from './lunar/festivals'
import { formatDate, formatNumber, type Part, type SolarDate } from './lunar/format'
import {
  dateOfDay,
  dayNumber,
  FIRST_YEAR,
  getTerm,
  LAST_YEAR,
  leapDays,
  leapMonth,
  lYearDays,
  monthAround,
  monthDays,
  monthsOf,
  type LunarMonth,
} from './lunar/months'
import {
  getAnimal,
  termName,
  toAstro,
  toChinaDay,
  toChinaMonth,
  toGanZhi,
  toGanZhiYear,
  weekdayName,
} from './lunar/names'
import * as time from './time'
import { daysInMonth, weekIndex, weekStart } from './time/days'

/** A day in both calendars. */
export interface DayRecord extends SolarDate {
  lYear: number
  lMonth: number
  lDay: number
  /** The lunar month, such as "正月" or "闰六月". */
  IMonthCn: string
  /** The lunar day, such as "初一". */
  IDayCn: string
  festival: string | null
  lunarFestival: string | null
  gzYear: string
  gzMonth: string
  gzDay: string
  /** From 1 for Monday to 7 for Sunday. */
  nWeek: number
  /** The week of the year. Week 1 contains 1 January. */
  tWeek: number
  /** The day of the week, such as "星期一". */
  ncWeek: string
  isToyear: boolean
  isTomonth: boolean
  isToweek: boolean
  isToday: boolean
  isLeap: boolean
  /** The solar term that begins on this day, if any. */
  Term: string | null
  Animal: string
  astro: string
}

/** Returned for days that don't exist or are outside the table. */
type None = -1
const NONE: None = -1

/** The days from the start of a sixty-day cycle to 1 January 1970. */
const JIAZI_OFFSET = 25_577

const read = (part: Part | undefined, otherwise: number) =>
  part === undefined || part === null ? otherwise : Number.parseInt(String(part), 10)

function solarDays(year: number, month: number): number {
  return month >= 1 && month <= 12 ? daysInMonth(year, month) : NONE
}

let isSundayFirst = false
/**
 * Sets on which day weeks start in all records. It doesn't affect calendars that just display their weeks from Sunday
 * on.
 */
function setSolarWeekFirst(day: 'monday' | 'sunday'): void {
  isSundayFirst = day === 'sunday'
}

/** Compares the day with today, and gives its place in the week. */
function weekFields(date: Date) {
  const now = time.getDate()
  const isToyear = date.getFullYear() === now.getFullYear()
  const isTomonth = isToyear && date.getMonth() === now.getMonth()
  const [week, thisWeek] = [date, now].map((day) => weekStart(day, isSundayFirst).getTime())
  const nWeek = date.getDay() || 7
  return {
    nWeek,
    tWeek: weekIndex(date, isSundayFirst),
    ncWeek: weekdayName(nWeek),
    isToyear,
    isTomonth,
    isToweek: isTomonth && week === thisWeek,
    isToday: isTomonth && date.getDate() === now.getDate(),
  }
}

function lunarFields(day: number, { year, month, isLeap, start }: LunarMonth) {
  const lDay = day - start + 1
  return {
    lYear: year,
    lMonth: month,
    lDay,
    isLeap,
    IMonthCn: (isLeap ? '闰' : '') + toChinaMonth(month),
    IDayCn: toChinaDay(lDay),
    lunarFestival: lunarFestivalOn(year, month, lDay),
    gzYear: toGanZhiYear(year),
    Animal: getAnimal(year),
  }
}

/** The day's solar term, and the month in the sexagenary cycle, which begins with the month's first term. */
function termFields(year: number, month: number, day: number) {
  const [first, second] = [month * 2 - 1, month * 2]
  const term = [first, second].find((term) => getTerm(year, term) === day)
  const Term = term ? termName(term) : null
  const months = 12 * (year - FIRST_YEAR) + month + (day < getTerm(year, first) ? 11 : 12)
  return { Term, festival: festivalOn(month, day, Term), gzMonth: toGanZhi(months) }
}

/** The record for a Gregorian date. Missing parts are taken from today. */
function solar2lunar(date?: Date | Part, month?: Part, day?: Part): DayRecord | None {
  const given = date instanceof Date ? date : time.getDate()
  const sYear = read(date instanceof Date ? null : date, given.getFullYear())
  const sMonth = read(month, given.getMonth() + 1)
  const sDay = read(day, given.getDate())
  const isDate = sDay >= 1 && sDay <= solarDays(sYear, sMonth)
  const number = dayNumber(sYear, sMonth, sDay)
  const lunarMonth = monthAround(sYear, number)
  if (!isDate || sYear > LAST_YEAR || !lunarMonth) return NONE
  return {
    sYear,
    sMonth,
    sDay,
    ...lunarFields(number, lunarMonth),
    ...termFields(sYear, sMonth, sDay),
    ...weekFields(new Date(sYear, sMonth - 1, sDay)),
    gzDay: toGanZhi(number + JIAZI_OFFSET),
    astro: toAstro(sMonth, sDay),
  }
}

/** The record for a lunar date. The earliest one is in the second month of 1900. */
function lunar2solar(year: Part, month: Part, day: Part, isLeap: unknown = false): DayRecord | None {
  const [lYear, lMonth, lDay] = [year, month, day].map((part) => read(part, NaN))
  const found = monthsOf(lYear).find((own) => own.month === lMonth && own.isLeap === Boolean(isLeap))
  const isFirstMonth = lYear === FIRST_YEAR && lMonth === 1
  if (!found || isFirstMonth || !(lDay >= 1 && lDay <= found.days)) return NONE
  const date = dateOfDay(found.start + lDay - 1)
  return solar2lunar(date.getUTCFullYear(), date.getUTCMonth() + 1, date.getUTCDate())
}

/** The Chinese calendar from 31 January 1900 to the end of 2100. */
export const lunarConverter = {
  getMinYear: () => FIRST_YEAR,
  getMaxYear: () => LAST_YEAR,
  formatNumber,
  formatDate,
  getFestival,
  getLunarFestival,
  setFestival,
  setLunarFestival,
  setSolarWeekFirst,
  lYearDays,
  leapMonth,
  leapDays,
  monthDays,
  solarDays,
  toGanZhiYear,
  toGanZhi,
  toAstro,
  getTerm,
  toChinaMonth,
  toChinaDay,
  getAnimal,
  solar2lunar,
  lunar2solar,
  time,
}
