import {
  date,
  getDate,
  getDateInfo,
  getMonthDays,
  getQuarter,
  getWeekFirstLast,
  getWeekIndex,
  getWeekTotal,
  isdate,
  isstamp,
  strtotime,
  type DateInfo,
} from '@/lib/time'
import { empty, isRecord, toNumber, toText } from '@/lib/utils'

/** The fields for which there are wheels. */
export type Field = 'year' | 'month' | 'day' | 'hour' | 'minute' | 'second' | 'week' | 'quarter'

/** A chosen time, reduced to the fields for which the picker has wheels. */
export type Entry = Partial<Record<Field, number>>

/** All fields of a time. `week` is the week of the year, `weekCn` the weekday, from 1 for Monday to 7 for Sunday. */
export interface FullRecord extends DateInfo {
  weekCn: number
}

interface PickerType {
  names: Field[]
  /** The format for `date`. Weeks and quarters don't have one. */
  format?: string
}

const TYPES: Record<string, PickerType> = {
  year: { names: ['year'], format: 'yy年' },
  'year-month': { names: ['year', 'month'], format: 'yy年mm月' },
  date: { names: ['year', 'month', 'day'], format: 'yy-mm-dd' },
  datetime: { names: ['year', 'month', 'day', 'hour', 'minute'], format: 'yy-mm-dd hh:ii' },
  'datetime-all': {
    names: ['year', 'month', 'day', 'hour', 'minute', 'second'],
    format: 'yy-mm-dd hh:ii:ss',
  },
  time: { names: ['hour', 'minute', 'second'], format: 'hh:ii:ss' },
  hour: { names: ['hour'], format: 'hh' },
  'hour-minute': { names: ['hour', 'minute'], format: 'hh:ii' },
  week: { names: ['year', 'week'] },
  quarter: { names: ['year', 'quarter'] },
}

export const FIRST_YEAR = 1950
export const LAST_YEAR = 2099

/** The fields of a type of picker; empty if it isn't known. */
export function namesOf(type: string): Field[] {
  return Object.hasOwn(TYPES, type) ? TYPES[type].names : []
}

export function fullRecord(moment: Date): FullRecord {
  const info = getDateInfo(moment)
  return { ...info, weekCn: info.week, week: getWeekIndex(moment) }
}

/** Reduces a time to the fields of a type. For unknown types, it keeps all. */
export function entryOf(moment: Date, type: string): Entry {
  const record = fullRecord(moment)
  const names = namesOf(type)
  return names.length ? Object.fromEntries(names.map((name) => [name, record[name]])) : { ...record }
}

/**
 * Converts an entry to a time. Missing fields are taken from `now`, so a day chosen at 14:30 gets that time. A week
 * becomes its Sunday, and a quarter its last day, both at 00:00.
 */
export function momentOf(entry: Record<string, unknown>, type: string, now: number): Date {
  const current = getDateInfo(new Date(now))
  const part = (name: Exclude<Field, 'week' | 'quarter'>) =>
    toNumber(toText(entry[name]).trim() ? entry[name] : current[name])
  const [year, month] = [part('year'), part('month')]
  if (type === 'week') return getDate(getWeekFirstLast(year, toNumber(entry.week ?? 1))[1])
  if (type === 'quarter') return new Date(year, toNumber(entry.quarter ?? 1) * 3, 0)
  // Otherwise, choosing February on the 31st would give March.
  const day = Math.min(part('day'), getMonthDays(year, month))
  const moment = new Date(year, month - 1, day, part('hour'), part('minute'), part('second'))
  return isdate(moment) ? moment : new Date(now)
}

/** Reads an hour or a year given as a number, which would otherwise be taken for a time stamp. */
function readDigits(text: string, type: string): Entry | undefined {
  if (type === 'hour' && /^(?:[01]\d|2[0-3]|[1-9])$/.test(text)) return { hour: Number(text) }
  if (type === 'year' && /^\d{4}$/.test(text)) return { year: Number(text) }
}

/** Reads a week ("2024年 第12周" or "2024-12") or a quarter ("2024年 二季度" or "2024-2"). */
function readYearPart(numbers: string[], text: string, type: 'week' | 'quarter', now: number): Entry {
  const current = fullRecord(new Date(now))
  const hasYear = numbers[0]?.length === 4
  const year = hasYear ? Math.min(Math.max(Number(numbers[0]), FIRST_YEAR), LAST_YEAR) : current.year
  const last = type === 'week' ? getWeekTotal(new Date(year, 0, 1)) : 4
  const named = getQuarter().find((quarter) => text.includes(quarter.text))?.value
  const part = named ?? numbers[hasYear ? 1 : 0] ?? current[type]
  return { year, [type]: toNumber(part) >= 1 && toNumber(part) <= last ? toNumber(part) : 1 }
}

function readText(text: string, type: string, now: number): Date {
  const plain = text.trim().replaceAll('：', ':').replaceAll('——', '-').replaceAll('/', '-')
  const numbers = plain.match(/\d+/g) ?? []
  // Three numbers are a date, of which the week or quarter is used.
  if ((type === 'week' || type === 'quarter') && numbers.length < 3) {
    return momentOf(readYearPart(numbers, plain, type, now), type, now)
  }
  const written = plain.replace(/[年月](?=\d)/g, '-').replace(/[年月日]/g, '')
  // A year alone would be taken for a time stamp in seconds.
  return new Date(strtotime(/^\d{4}$/.test(written) ? `${written}-01` : written, now))
}

/** Reads a time stamp, date, text or entry. Anything else gives `now`. */
export function readMoment(value: unknown, type: string, now: number): Date {
  const digits = readDigits(toText(value), type)
  if (digits) return momentOf(digits, type, now)
  // Check this before `empty`, for which midnight (all zeros) is empty.
  if (isRecord(value) && Object.keys(value).length) return momentOf(value, type, now)
  if (empty(value)) return new Date(now)
  if (isdate(value)) return value
  const stamp = isstamp(value)
  return stamp === false ? readText(toText(value), type, now) : new Date(stamp)
}

/** Formats a time for a type of picker. */
export function textOf(moment: Date, type: string): string {
  const { year, week, quarter } = fullRecord(moment)
  if (type === 'week') return `${year}年 第${week}周`
  if (type === 'quarter') return `${year}年 ${getQuarter()[quarter - 1].text}`
  return date(TYPES[type]?.format ?? 'yy-mm-dd', moment)
}
