// Times are in seconds since 1970. The school uses the time zone that the machine has at the start, so use these
// helpers rather than `Date`'s own local time.
import { text } from './fields.ts'

export const MINUTE = 60
export const HOUR = 60 * MINUTE
export const DAY = 24 * HOUR

/** In seconds. It never changes, so that every day has 24 hours: the school ignores daylight saving time. */
const ZONE_OFFSET = -new Date().getTimezoneOffset() * MINUTE
/** Larger numbers are in milliseconds. */
const MAX_SECONDS = 1e11
const DATE_TEXT = /^(\d{4})[-/](\d\d?)(?:[-/](\d\d?)(?:[ T](\d\d?):(\d\d)(?::(\d\d))?)?)?$/

/** The school's clock. Tests can set it, after which it continues from there. */
export class Clock {
  private shiftMs = 0

  now(): number {
    return Math.floor((Date.now() + this.shiftMs) / 1000)
  }

  set(time: string | number) {
    const seconds = moment(time)
    if (!seconds) throw new Error(`Not a time: ${time}`)
    this.shiftMs = seconds * 1000 - Date.now()
  }

  advance(seconds: number) {
    this.shiftMs += seconds * 1000
  }
}

/** Creates a time. `month` counts from 1. Months and days outside their range refer to neighbouring years and months. */
export function timeAt(year: number, month: number, day = 1, hour = 0, minute = 0, second = 0): number {
  return Date.UTC(year, month - 1, day, hour, minute, second) / 1000 - ZONE_OFFSET
}

/** Reads seconds, milliseconds or a text such as "2026-3-2 08:00"; 0 for anything else. */
export function moment(value: unknown): number {
  const given = text(value).trim()
  if (/^\d{1,13}$/.test(given)) return Math.floor(Number(given) / (Number(given) > MAX_SECONDS ? 1000 : 1))
  const [, year, month, day = 1, hour = 0, minute = 0, second = 0] = DATE_TEXT.exec(given) ?? []
  if (!year) return 0
  return timeAt(Number(year), Number(month), Number(day), Number(hour), Number(minute), Number(second))
}

/** The school's local time, as a `Date` to be read in UTC. */
export const wallClock = (time: number) => new Date((time + ZONE_OFFSET) * 1000)

/** The parts of a time. `month` counts from 1, `weekday` from 0 for Sunday. */
export function calendar(time: number) {
  const date = wallClock(time)
  return {
    year: date.getUTCFullYear(),
    month: date.getUTCMonth() + 1,
    day: date.getUTCDate(),
    weekday: date.getUTCDay(),
  }
}

export function startOfDay(time: number): number {
  return time - ((time + ZONE_OFFSET) % DAY)
}

const FIRST_HOUR = 7 * HOUR
const WAKING_TIME = 15 * HOUR

/** A time about this many hours ago, but always between 7 and 22 o'clock, for realistic records. */
export function hoursAgo(now: number, hours: number): number {
  const morning = startOfDay(now - FIRST_HOUR) + FIRST_HOUR
  const awake = Math.min(now - morning, WAKING_TIME) - (hours % 24) * (WAKING_TIME / 24)
  const night = awake < 0 ? DAY - WAKING_TIME : 0
  return Math.round(morning + awake - night) - Math.floor(hours / 24) * DAY
}

/** The start of the week that contains this time. */
export const mondayOf = (time: number) => startOfDay(time) - ((calendar(time).weekday + 6) % 7) * DAY

/** A date such as "2026-03-02". */
export function dateText(time: number): string {
  return wallClock(time).toISOString().slice(0, 10)
}

/** A time such as "08:05". */
export function timeText(time: number): string {
  return wallClock(time).toISOString().slice(11, 16)
}

/** The school year and semester. The year begins on 1 August, and its second semester (1) in February. */
export function termAt(time: number): { year: string; semester: number } {
  const { year, month } = calendar(time)
  const first = month >= 8 ? year : year - 1
  return { year: `${first}-${first + 1}`, semester: month >= 2 && month < 8 ? 1 : 0 }
}
