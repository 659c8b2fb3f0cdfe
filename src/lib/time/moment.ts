import { checkForm } from '../formats'
import { empty, isRecord, toNumber, toText } from '../utils'

/** What a time consists of, as the pickers show it. */
export interface DateInfo {
  year: number
  month: number
  day: number
  hour: number
  minute: number
  second: number
  millsecond: number
  /** 0 Sunday to 6 Saturday. */
  dayOfWeek: number
  /** 1 Monday to 7 Sunday. */
  week: number
  quarter: number
}

/** Stamps of so many digits are seconds: in milliseconds they would lie in 1970. */
const SECONDS_DIGITS = 10

export function isdate(value: unknown): value is Date {
  return value instanceof Date && !Number.isNaN(value.getTime())
}

/** The milliseconds of a stamp in seconds or milliseconds; false (or 0) for what is none. */
export function isstamp(value: unknown, secondsAllowed = true): number | false {
  if (value === undefined || Number.isNaN(toNumber(value))) return false
  const digits = toText(value)
  const stamp = Number(secondsAllowed && digits.length <= SECONDS_DIGITS ? `${digits}000` : digits)
  return isdate(new Date(stamp)) && stamp
}

/** A date text with "/" between its parts, as typed with whatever dashes and colons; '' for what is none. */
export function getDatestr(text: unknown): string {
  if (typeof text !== 'string' || empty(text)) return ''
  const plain = text.replaceAll('：', ':').replaceAll('——', '-').replaceAll('-', '/')
  if (!checkForm(plain, 'date')) return ''
  if (checkForm(plain, 'date3')) return plain.replace('/', '-')
  return checkForm(plain, 'date2') ? `${plain}/1/1` : plain
}

/** Read by hand: engines take "2024-03" as UTC, and some refuse what others accept. */
function readDateText(text: unknown): Date {
  const parts = (getDatestr(text).match(/\d+/g) ?? []).map(Number)
  const [year, month = 1, day = 1, hour = 0, minute = 0, second = 0] = parts
  return new Date(year, month - 1, day, hour, minute, second)
}

export function isdatestr(value: unknown): boolean {
  return isstamp(value) === false && checkForm(value, 'date') && isdate(readDateText(value))
}

function readParts(parts: Record<string, unknown>): Date {
  const part = (name: string, otherwise: number) => (empty(parts[name]) ? otherwise : toNumber(parts[name]))
  return new Date(
    part('year', NaN),
    part('month', 1) - 1,
    part('day', 1),
    part('hour', 0),
    part('minute', 0),
    part('second', 0),
  )
}

function readValue(value: unknown, secondsAllowed: boolean): Date {
  if (isdate(value)) return value
  if (isRecord(value)) return readParts(value)
  const stamp = isstamp(value, secondsAllowed)
  return stamp ? new Date(stamp) : readDateText(isdatestr(value) ? value : '')
}

function readNumbers(values: unknown[]): Date {
  const numbers = values
    .filter((value) => toText(value).trim() && !Number.isNaN(toNumber(value)))
    .map(toNumber)
  const [year, month = NaN, day = 1, hour = 0, minute = 0, second = 0, millisecond = 0] = numbers
  return new Date(year, month, day, hour, minute, second, millisecond)
}

function readArguments([value, second, ...rest]: unknown[]): Date {
  const single = second === undefined || (typeof second === 'boolean' && !rest.length)
  const date = single ? readValue(value, second !== false) : readNumbers([value, second, ...rest])
  return isdate(date) ? date : new Date()
}

/**
 * The date of a time value: a date, a stamp, a date text, a record of parts, or several numbers as for `new Date`;
 * now for what is none. A boolean behind the value tells whether short stamps are seconds.
 */
export function getDate(value?: unknown, secondsAllowed?: boolean): Date
export function getDate(year: number, month: number, ...rest: number[]): Date
export function getDate(...values: unknown[]): Date {
  return readArguments(values)
}

/** The milliseconds of a time value. */
export function getDateTime(value?: unknown, secondsAllowed?: boolean): number
export function getDateTime(year: number, month: number, ...rest: number[]): number
export function getDateTime(...values: unknown[]): number {
  return readArguments(values).getTime()
}

export function getDateInfo(time?: unknown, secondsAllowed = true): DateInfo {
  const date = getDate(time, secondsAllowed)
  const month = date.getMonth() + 1
  return {
    year: date.getFullYear(),
    month,
    day: date.getDate(),
    hour: date.getHours(),
    minute: date.getMinutes(),
    second: date.getSeconds(),
    millsecond: date.getMilliseconds(),
    dayOfWeek: date.getDay(),
    week: date.getDay() || 7,
    quarter: Math.ceil(month / 3),
  }
}
