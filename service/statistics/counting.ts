import {
  currentSemester,
  DAY,
  isStaff,
  MINUTE,
  moment,
  ofMySchool,
  refuse,
  startOfDay,
} from '../core/index.ts'
import type { Call } from '../core/index.ts'

const endOfDay = (time: number) => startOfDay(time) + DAY

/** The requested period: its first second, and the first second after it. */
function windowOf({ params, member, school }: Call): [start: number, end: number] {
  if (params.timeflag === 'enroll') {
    const [round] = ofMySchool(school.classTools.enrollWindows, member)
    return round ? [round.enrollstart, endOfDay(round.enrollend)] : refuse('未设置报名时间')
  }
  const [start, end] = [moment(params.time_start), moment(params.time_end)]
  // Times are in whole minutes. The end of a semester is given as the start of its last day.
  if (start && end) return [start, end === startOfDay(end) ? endOfDay(end) : end + MINUTE]
  const { starttime, endtime } = currentSemester(school, member.school_id) ?? refuse('未设置学期时间')
  return [starttime, endOfDay(endtime)]
}

/** The rows of the caller's school in the requested period. Only for staff. */
export function inWindow<Row extends { school_id: number; create_time: number }>(
  call: Call,
  rows: Row[],
): Row[] {
  if (!isStaff(call.member) || call.member.guest) refuse('没有权限查看')
  const [start, end] = windowOf(call)
  return ofMySchool(rows, call.member).filter(({ create_time }) => start <= create_time && create_time < end)
}

/** Merges equal records, with their number as `total`. */
export function tally<Row extends object>(records: Row[]): (Row & { total: number })[] {
  const groups = new Map<string, Row & { total: number }>()
  for (const record of records) {
    const key = JSON.stringify(record)
    groups.set(key, { ...record, total: (groups.get(key)?.total ?? 0) + 1 })
  }
  return [...groups.values()]
}
