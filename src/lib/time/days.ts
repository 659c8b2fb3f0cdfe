/**
 * Calendar arithmetic on dates at 00:00. It never adds milliseconds: with daylight saving time, some days have 23 or 25
 * hours.
 */
const DAY = 86_400_000

/**
 * Which week is the first of a year: the one with 1 January, the first complete one, or the seven days from 1 January.
 */
export type WeekMode = 'firstWeek' | 'fullWeek' | 'firstDay'

export function addDays(date: Date, days: number): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + days)
}

const dayNumber = (date: Date) => Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / DAY

export function daysBetween(from: Date, to: Date): number {
  return dayNumber(to) - dayNumber(from)
}

export function weekStart(date: Date, sundayFirst = false): Date {
  return addDays(date, sundayFirst ? -date.getDay() : -((date.getDay() + 6) % 7))
}

export function firstWeekStart(year: number, sundayFirst: boolean, mode: WeekMode): Date {
  const newYear = new Date(year, 0, 1)
  if (mode === 'firstDay') return newYear
  const start = weekStart(newYear, sundayFirst)
  return mode === 'fullWeek' && start < newYear ? addDays(start, 7) : start
}

export function weekIndex(date: Date, sundayFirst = false, mode: WeekMode = 'firstWeek'): number {
  const first = firstWeekStart(date.getFullYear(), sundayFirst, mode)
  return Math.ceil((daysBetween(first, weekStart(date, sundayFirst)) + 1) / 7) + 0
}

/** The number of days in a month from 1 to 12. Other numbers refer to neighbouring years. */
export function daysInMonth(year: number, month: number): number {
  return new Date(year, month, 0).getDate()
}

export function dayOfYear(date: Date): number {
  return daysBetween(new Date(date.getFullYear(), 0, 1), date) + 1
}
