import { checkForm } from '../formats'
import { offset } from '../str'
import { split, trim } from '../text'
import { empty, toNumber } from '../utils'
import { addDays, daysInMonth, weekStart } from './days'
import { getDate, getDateTime, getDatestr, isdate, isdatestr, isstamp } from './moment'

type Unit = 'year' | 'month' | 'week' | 'day' | 'hour' | 'minute' | 'second'

interface Shift {
  amounts: Record<Unit, number>
  /** From 0 for Monday to 6 for Sunday; -1 if none is given. */
  weekday: number
}

const WEEKDAYS = ['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday', 'sunday']
const DATE_FORMS = ['date0', 'date1', 'date2', 'date3'] as const

function readAmount(token: string): number {
  if (token === 'last') return -1
  if (token === 'next') return 1
  const [sign, size] = offset(token)
  return (sign === '-' ? -size : size) || 0
}

/** Reads pairs such as "+1 day" and names of weekdays. Other words are ignored. */
function readShift(tokens: string[]): Shift {
  const amounts = { year: 0, month: 0, week: 0, day: 0, hour: 0, minute: 0, second: 0 }
  const isUnit = (name: string): name is Unit => Object.hasOwn(amounts, name)
  const weekdays = new Set<string>()
  for (let at = 0; at < tokens.length; at++) {
    const [token, next = ''] = [tokens[at], tokens[at + 1]]
    const namesDay = WEEKDAYS.includes(next)
    if (namesDay) weekdays.add(next)
    else if (!isUnit(next) && WEEKDAYS.includes(token)) weekdays.add(token)
    if (!namesDay && !isUnit(next)) continue
    amounts[isUnit(next) ? next : 'week'] += readAmount(token)
    at++
  }
  return { amounts, weekday: WEEKDAYS.indexOf([...weekdays].pop() ?? '') }
}

function move(base: Date, { amounts, weekday }: Shift, clampDay: boolean): Date {
  const year = base.getFullYear() + amounts.year
  const month = base.getMonth() + amounts.month
  const day = clampDay ? Math.min(base.getDate(), daysInMonth(year, month + 1)) : base.getDate()
  const moved = new Date(
    year,
    month,
    day + amounts.day + amounts.week * 7,
    base.getHours() + amounts.hour,
    base.getMinutes() + amounts.minute,
    base.getSeconds() + amounts.second,
  )
  if (weekday < 0) return moved
  const target = addDays(weekStart(moved), weekday)
  target.setHours(moved.getHours(), moved.getMinutes(), moved.getSeconds())
  return target
}

/** Applies a fixed date or time in the tokens to the base. Also returns the remaining tokens. */
function readFixed(tokens: string[], base: Date): [Date, string[]] {
  const isDay = (token: string) => DATE_FORMS.some((form) => checkForm(token, form))
  const isTime = (token: string) => checkForm(token, 'datetime')
  const day = tokens.filter(isDay).pop()
  const time = tokens.filter(isTime).pop()
  if (!day && !time) return [base, tokens]
  const on = day ? getDate(getDatestr(day)) : base
  const [hour = 0, minute = 0, second = 0] = split(time, ':').map(Number)
  const fixed = new Date(on.getFullYear(), on.getMonth(), on.getDate(), hour, minute, second)
  return [fixed, tokens.filter((token) => !isDay(token) && !isTime(token))]
}

/**
 * Evaluates a relative expression such as "+1 month", "last friday" or "23:59:59", and returns milliseconds. With the
 * day clamped, one month after 31 January is the end of February, not early March.
 */
export function strtotime(
  expression: unknown = '',
  base?: unknown,
  clampDay = false,
  secondsAllowed = true,
): number {
  const start = getDate(base, secondsAllowed)
  if (empty(expression)) return start.getTime()
  if (!Number.isNaN(toNumber(expression)) && !isdate(expression)) {
    return isstamp(expression, secondsAllowed) || start.getTime()
  }
  if (isdate(expression) || isdatestr(expression)) return getDateTime(expression)
  const tokens = split(trim(expression, 'both', ':').toLowerCase(), ' ').filter(Boolean)
  const [fixed, shifts] = readFixed(tokens, start)
  const moved = move(fixed, readShift(shifts), clampDay).getTime()
  return Number.isNaN(moved) ? start.getTime() : moved
}

/** The Unix time in seconds for a time stamp, a date text or a relative expression. */
export function getUnix(expression: unknown = '', base?: unknown, secondsAllowed = true): number {
  const time = isstamp(expression, secondsAllowed) || strtotime(expression, base, false, secondsAllowed)
  return Math.round(time / 1000)
}

export function getServerUnixTime(time?: unknown, secondsAllowed = true): number {
  return getUnix('', time, secondsAllowed)
}

/** The first and last second of a day, in milliseconds or in seconds. */
export function getDays(time?: unknown, inSeconds = false): [start: number, end: number] {
  const day = getDate(time)
  const start = new Date(day.getFullYear(), day.getMonth(), day.getDate()).getTime()
  const end = new Date(day.getFullYear(), day.getMonth(), day.getDate(), 23, 59, 59).getTime()
  return inSeconds ? [start / 1000, end / 1000] : [start, end]
}

const UNIT_TIMES = { d: 86_400_000, h: 3_600_000, m: 60_000, s: 1000 }

/** The number of whole units from b to a; negative if a is earlier. */
export function getTimeDiff(
  a: unknown,
  b: unknown,
  unit: keyof typeof UNIT_TIMES = 'd',
  secondsAllowed = true,
): number {
  const size = Object.hasOwn(UNIT_TIMES, unit) ? UNIT_TIMES[unit] : UNIT_TIMES.d
  return Math.floor((getDateTime(a, secondsAllowed) - getDateTime(b, secondsAllowed)) / size)
}
