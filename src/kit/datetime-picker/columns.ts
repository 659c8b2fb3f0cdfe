import { addZero, getMonthDays, getQuarter, getWeekIndex, getWeekTotal } from '@/lib/time'
import { empty } from '@/lib/utils'
import {
  entryOf,
  FIRST_YEAR,
  fullRecord,
  LAST_YEAR,
  momentOf,
  namesOf,
  readMoment,
  type Entry,
  type Field,
  type FullRecord,
} from './entry'

/** The earliest and latest time that can be chosen. */
export interface Bounds {
  min: FullRecord
  max: FullRecord
}

/** A line on a wheel. */
export interface Item {
  text: string
  value: number
}

/** For each field, the larger ones. A limit only applies if these are equal to the limit's. */
const LARGER: Record<Field, Field[]> = {
  year: [],
  month: ['year'],
  day: ['year', 'month'],
  hour: ['year', 'month', 'day'],
  minute: ['year', 'month', 'day', 'hour'],
  second: ['year', 'month', 'day', 'hour', 'minute'],
  week: ['year'],
  quarter: ['year'],
}

const UNITS = { month: '月', day: '日', hour: '时', minute: '分', second: '秒' }

/** Updates day, week and quarter after the year or month has changed. */
function mend(record: FullRecord): FullRecord {
  const day = Math.min(record.day, getMonthDays(record.year, record.month))
  const week = getWeekIndex(new Date(record.year, record.month - 1, day))
  return { ...record, day, week, quarter: Math.ceil(record.month / 3) }
}

function readEdge(value: unknown, type: string, now: number, otherwise: Date): FullRecord {
  const record = fullRecord(empty(value) ? otherwise : readMoment(value, type, now))
  return mend({ ...record, year: Math.min(Math.max(record.year, FIRST_YEAR), LAST_YEAR) })
}

/** The limits for choosing. If the end is before the start but in the same year, the start is used for both. */
export function boundsOf(start: unknown, end: unknown, type: string, now: number): Bounds {
  const min = readEdge(start, type, now, new Date(FIRST_YEAR, 0, 1))
  const max = readEdge(end, type, now, new Date(LAST_YEAR, 11, 31, 23, 59, 59))
  for (const field of [...LARGER.second, 'second'] as const) {
    if (field !== 'year') max[field] = Math.max(max[field], min[field])
    if (max[field] !== min[field]) break
  }
  return { min, max: mend(max) }
}

function lastOf(field: Field, { year, month }: FullRecord): number {
  switch (field) {
    case 'day':
      return getMonthDays(year, month)
    case 'week':
      return getWeekTotal(new Date(year, 0, 1))
    default:
      return { year: LAST_YEAR, month: 12, hour: 23, minute: 59, second: 59, quarter: 4 }[field]
  }
}

/** The values of a wheel, depending on the others (`at`). For the end of a range, `from` is its start. */
function valuesOf(field: Field, at: FullRecord, { min, max }: Bounds, from?: FullRecord): number[] {
  const isAt = (edge: FullRecord) => LARGER[field].every((larger) => at[larger] === edge[larger])
  const first = ['hour', 'minute', 'second'].includes(field) ? 0 : 1
  const least = isAt(min) ? min[field] : first
  const low = from && isAt(from) ? Math.max(least, from[field]) : least
  const high = isAt(max) ? max[field] : lastOf(field, at)
  const length = Math.abs(high - low) + 1
  return Array.from({ length }, (_, step) => Math.min(low, high) + step)
}

function itemOf(field: Field, value: number): Item {
  switch (field) {
    case 'year':
      return { value, text: `${value}年` }
    case 'week':
      return { value, text: `第${value}周` }
    case 'quarter':
      return { value, text: getQuarter()[value - 1].text }
    default:
      return { value, text: addZero(value) + UNITS[field] }
  }
}

/** All fields of an entry. Its own take precedence, as the last week of a year may end in the next one. */
function around(entry: Entry, type: string, now: number): FullRecord {
  return { ...fullRecord(momentOf(entry, type, now)), ...entry }
}

export function columnsOf(entry: Entry, type: string, bounds: Bounds, now: number, from?: Entry): Item[][] {
  const at = around(entry, type, now)
  const start = from && around(from, type, now)
  return namesOf(type).map((name) => valuesOf(name, at, bounds, start).map((value) => itemOf(name, value)))
}

/** Changes an entry to values that the wheels offer, starting with the largest field. */
export function fit(entry: Entry, type: string, bounds: Bounds, now: number, from?: Entry): Entry {
  const start = from && around(from, type, now)
  const fitted = { ...entry }
  for (const name of namesOf(type)) {
    const values = valuesOf(name, around(fitted, type, now), bounds, start)
    fitted[name] = Math.min(Math.max(fitted[name] ?? 0, values[0]), values[values.length - 1])
  }
  // The last week of a year may become week 1 of the next one, unless that is after the latest time.
  const normal = entryOf(momentOf(fitted, type, now), type)
  return (normal.year ?? 0) > Math.max(bounds.min.year, bounds.max.year) ? fitted : normal
}
