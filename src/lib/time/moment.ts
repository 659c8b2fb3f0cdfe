import { checkForm } from '../formats'
import { serviceClock } from '../service-clock'
import { empty, isRecord, toNumber, toText } from '../utils'

/** The parts of a time, as the pickers show them. */
export interface DateInfo {
  year: number
  month: number
  day: number
  hour: number
  minute: number
  second: number
  millsecond: number
  /** From 0 for Sunday to 6 for Saturday. */
  dayOfWeek: number
  /** From 1 for Monday to 7 for Sunday. */
  week: number
  quarter: number
}

/** Time stamps with up to this many digits are in seconds: in milliseconds, they would be in 1970. */
const SECONDS_DIGITS = 10

export function isdate(value: unknown): value is Date {
  return value instanceof Date && !Number.isNaN(value.getTime())
}

/** Converts a time stamp in seconds or milliseconds to milliseconds. Returns false or 0 if it isn't one. */
export function isstamp(value: unknown, secondsAllowed = true): number | false {
  if (value === undefined || Number.isNaN(toNumber(value))) return false
  const digits = toText(value)
  const stamp = Number(secondsAllowed && digits.length <= SECONDS_DIGITS ? `${digits}000` : digits)
  return isdate(new Date(stamp)) && stamp
}

/** Normalises a date text to "/" between its parts, whatever separators were typed; '' if it isn't a date. */
export function getDatestr(text: unknown): string {
  if (typeof text !== 'string' || empty(text)) return ''
  const plain = text.replaceAll('：', ':').replaceAll('——', '-').replaceAll('-', '/')
  if (!checkForm(plain, 'date')) return ''
  if (checkForm(plain, 'date3')) return plain.replace('/', '-')
  return checkForm(plain, 'date2') ? `${plain}/1/1` : plain
}

/** Parses a date text. `Date` isn't used, since browsers differ, and take "2024-03" as UTC. */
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
  return isdate(date) ? date : new Date(serviceClock.now())
}

/**
 * Converts a time value to a date: a date, a time stamp, a date text, a record of parts, or several numbers as for `new
 * Date`; otherwise now. A boolean as second argument says whether short time stamps are seconds.
 */
export function getDate(value?: unknown, secondsAllowed?: boolean): Date
export function getDate(year: number, month: number, ...rest: number[]): Date
export function getDate(...values: unknown[]): Date {
  return readArguments(values)
}

/** Converts a time value to milliseconds. */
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
