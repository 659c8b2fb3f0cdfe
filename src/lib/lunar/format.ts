import { getDate } from '../time/moment'

/** A number, or a text that contains one. */
export type Part = number | string | null

/** Pads a number to two digits. */
export const formatNumber = (number: number | string) => (/^\d$/.test(String(number)) ? `0${number}` : number)

/** A Gregorian date, as in a day's record. */
export interface SolarDate {
  sYear: number
  sMonth: number
  sDay: number
}
type FormatPart = SolarDate | Date | Part | undefined

const isNumber = (part: FormatPart): part is number | string =>
  typeof part === 'number' || (typeof part === 'string' && part.trim() !== '' && !Number.isNaN(Number(part)))
const isSeparator = (part: FormatPart): part is string => typeof part === 'string' && !isNumber(part)

function partsOf(date: FormatPart): [year: number, month: number, day: number] {
  if (date && typeof date === 'object' && 'sYear' in date) return [date.sYear, date.sMonth, date.sDay]
  const given = date instanceof Date ? date : getDate()
  return [given.getFullYear(), given.getMonth() + 1, given.getDate()]
}

/**
 * Formats a Gregorian date, such as "2024/03/05", from a day's record, a date or numbers. Missing parts are taken from
 * today. The separator comes after them, or can be the only argument.
 */
export function formatDate(first?: FormatPart, second?: Part, third?: Part, last?: string): string {
  const separator = [second, first, last].find(isSeparator) ?? '/'
  const given = [first, second, third]
  const [year, month, day] = partsOf(first).map((part, place) => {
    const own = given[place]
    return isNumber(own) ? own : part
  })
  return [year, formatNumber(month), formatNumber(day)].join(separator)
}
