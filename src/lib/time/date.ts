import { empty, toText } from '../utils'
import { dayOfYear, daysInMonth, weekIndex } from './days'
import { getDate, getDateInfo, isdate, isdatestr, isstamp, type DateInfo } from './moment'

const CHINESE_DAYS = '日一二三四五六'
const ENGLISH_DAYS = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']

const DEFAULT_FORMAT = 'yy-mm-dd'

/** For each letter, its value, and the text for two and three repetitions of the letter. */
const letters: Record<string, (info: DateInfo) => [value: number | string, twice?: string, thrice?: string]> =
  {
    y: (info) => [info.year],
    m: (info) => [info.month],
    d: (info) => [info.day],
    h: (info) => [info.hour],
    i: (info) => [info.minute],
    s: (info) => [info.second],
    l: (info) => [info.millsecond],
    q: (info) => [info.quarter],
    N: (info) => [info.week, CHINESE_DAYS[info.dayOfWeek], ENGLISH_DAYS[info.dayOfWeek]],
    w: (info) => [info.dayOfWeek, CHINESE_DAYS[info.dayOfWeek], ENGLISH_DAYS[info.dayOfWeek]],
    A: (info) => (info.hour > 12 ? ['pm', '下午'] : ['am', '上午']),
  }
const RUNS = /([ymdhislqNwA])\1*/g

function spell(letter: string, format: string, info: DateInfo): string {
  const [value, twice, thrice] = letters[letter](info)
  if (!format.includes(letter + letter)) return String(value)
  if (thrice && format.includes(letter.repeat(3))) return thrice
  return twice ?? String(value).padStart(2, '0')
}

/** Formats that return a number: the days of the month, the week and the day of the year. */
function count(format: string, date: Date): number | undefined {
  switch (format) {
    case 't':
    case 'tt':
      return daysInMonth(date.getFullYear(), date.getMonth() + 1)
    case 'W':
    case 'WW':
      return weekIndex(date)
    case 'z':
    case 'zz':
      return dayOfYear(date)
  }
}

type CountFormat = 't' | 'tt' | 'W' | 'WW' | 'z' | 'zz'

/**
 * Formats a time. Letters: y m d h i s l, q for the quarter, N and w for the weekday, A for the half of the day. A
 * letter written twice gives two digits or a word. The default format is "yy-mm-dd".
 */
export function date(format: CountFormat, time?: unknown, secondsAllowed?: boolean): number
export function date(format?: unknown, time?: unknown, secondsAllowed?: boolean): string
export function date(
  format: unknown = DEFAULT_FORMAT,
  time?: unknown,
  secondsAllowed = true,
): string | number {
  if (isdate(format) || isstamp(format, secondsAllowed) || isdatestr(format)) {
    return date(DEFAULT_FORMAT, format, secondsAllowed)
  }
  const pattern = empty(format) ? DEFAULT_FORMAT : toText(format)
  const moment = getDate(time, secondsAllowed)
  const info = getDateInfo(moment)
  const written = new Set<string>()
  return (
    count(pattern, moment) ??
    pattern.replace(RUNS, (run, letter) => {
      if (written.has(letter)) return run
      written.add(letter)
      return spell(letter, pattern, info)
    })
  )
}
