/*
 * Converts a rule's working periods between stored JSON text with HH:MM times and minutes since
 * midnight, and judges punches against them. Both checkedTimes and filledTimes start with
 * orderedPeriods, which refuses periods that are missing, out of order or overlapping. Later,
 * slotsOf reads the stored text back and splits a period into two slots, and judge compares a
 * minute of the day with a slot's time.
 */
import { records, refuse, text } from '../core/index.ts'
import type { Fields } from '../core/index.ts'
import { OFF_DUTY, ON_DUTY, STATUS } from './tables.ts'

const FIELDS = ['ontime', 'onstart', 'onend', 'downtime', 'downstart', 'downend'] as const

/** A working period, in minutes since midnight; NaN for missing times. */
type Period = Record<(typeof FIELDS)[number], number>

export interface Slot {
  clocktype: number
  clockinfo: string
  start: number
  end: number
}

const WINDOW = 60
const LAST_MINUTE = 24 * 60 - 1

/**
 * Text that isn't exactly HH:MM leaves both groups undefined, which Number turns into NaN, so 8:00
 * counts as missing while 08:30 gives 510.
 */
export function minutesOf(time: unknown): number {
  const [, hours, minutes] = /^([01]\d|2[0-4]):([0-5]\d)$/.exec(text(time)) ?? []
  return Number(hours) * 60 + Number(minutes)
}

const timeOf = (minutes: number) =>
  [Math.floor(minutes / 60), minutes % 60].map((part) => String(part).padStart(2, '0')).join(':')

const read = (fields: Fields) =>
  Object.fromEntries(FIELDS.map((name) => [name, minutesOf(fields[name])])) as Period
const written = (period: Period) => Object.fromEntries(FIELDS.map((name) => [name, timeOf(period[name])]))
const isComplete = (period: Period) => FIELDS.every((name) => !Number.isNaN(period[name]))

function orderedPeriods(times: unknown): Period[] {
  const periods = records(times).map(read)
  if (!periods.length) refuse('请设置工作时间段')
  // Starting below zero lets the first period begin at 00:00.
  let before = -1
  // Flattened to on, off, on, off, the times must strictly rise, which checks both the order
  // within a period and the gap to the next.
  for (const time of periods.flatMap(({ ontime, downtime }) => [ontime, downtime])) {
    if (Number.isNaN(time)) refuse('请先填写上班和下班时间')
    if (time <= before) refuse('工作时间段需按先后排列，且不能重叠')
    before = time
  }
  return periods
}

/** Checks the periods, and returns the JSON text to store. */
export function checkedTimes(times: unknown): string {
  const periods = orderedPeriods(times)
  if (!periods.every(isComplete)) refuse('请设置可打卡时间')
  if (periods.some(({ onstart, onend, downstart, downend }) => onstart >= onend || downstart >= downend))
    refuse('可打卡时间的结束需晚于开始')
  return JSON.stringify(periods.map(written))
}

function withWindows({ ontime, downtime }: Period): Period {
  return {
    ontime,
    onstart: Math.max(0, ontime - WINDOW),
    onend: Math.min(ontime + WINDOW, downtime - 1),
    downtime,
    downstart: Math.max(downtime - WINDOW, ontime + 1),
    downend: Math.min(downtime + WINDOW, LAST_MINUTE),
  }
}

/** Adds windows of an hour before and after to periods without any. The user's own are only changed if they overlap. */
export function filledTimes(times: unknown) {
  const given = orderedPeriods(times)
  // Complete periods stay the same objects in both arrays, so that includes can tell the user's
  // windows from generated ones below.
  const periods = given.map((period) => (isComplete(period) ? period : withWindows(period)))
  periods.forEach((next, index) => {
    const previous = periods[index - 1]
    if (!previous || previous.downend < next.onstart) return
    // Between an end at 11:30 and a start at 12:00 the border is 11:45, so one window ends then
    // and the next starts at 11:46.
    let border = Math.floor((previous.downtime + next.ontime) / 2)
    if (given.includes(previous)) border = previous.downend
    else if (given.includes(next)) border = next.onstart - 1
    // Keeps both working times within their own windows, even where a window set by the user
    // reaches past the neighbouring time.
    border = Math.max(previous.downtime, Math.min(border, next.ontime - 1))
    previous.downend = Math.min(previous.downend, border)
    next.onstart = Math.max(next.onstart, border + 1)
  })
  return periods.map(written)
}

export function slotsOf(times: string): Slot[] {
  return records(times)
    .map(read)
    .flatMap((period) => [
      { clocktype: ON_DUTY, clockinfo: timeOf(period.ontime), start: period.onstart, end: period.onend },
      {
        clocktype: OFF_DUTY,
        clockinfo: timeOf(period.downtime),
        start: period.downstart,
        end: period.downend,
      },
    ])
}

export const NORMAL = { status: STATUS.normal, detail: '正常' }
export const AWAY = { status: STATUS.out, detail: '外勤' }

/**
 * The due minute can be passed in when it differs from the slot's own time. Minute 483 against 480
 * is 3 minutes late on duty, but normal off duty.
 */
export function judge(
  { clocktype, clockinfo }: Slot,
  minute: number,
  due = minutesOf(clockinfo),
): { status: number; detail: string } {
  const after = minute - due
  if (clocktype === ON_DUTY && after > 0) return { status: STATUS.late, detail: `迟到${after}分钟` }
  if (clocktype === OFF_DUTY && after < 0) return { status: STATUS.early, detail: `早退${-after}分钟` }
  return NORMAL
}
