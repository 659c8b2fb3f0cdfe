import { calendar, DAY, startOfDay, termAt, timeAt } from '../core/clock.ts'
import { BUREAU_ID, SCHOOL_ID } from './units.ts'

export interface Semester {
  id: number
  school_id: number
  /** such as "2025-2026" */
  year: string
  /** 0 for the first, 1 for the second */
  semester: number
  starttime: number
  /** the start of the last day */
  endtime: number
}

/** The current semester began at least this long ago, so that it has records on any day. */
const FIRST_WEEKS = 28 * DAY

/** The current semester and two past ones, newest first. There are no gaps, so today always belongs to one. */
export function seedSemesters(now: number): Semester[] {
  const { year, month } = calendar(now)
  const firstMonth = month - ((month + 4) % 6)
  const terms = [0, 6, 12].map((monthsAgo) => {
    const starttime = timeAt(year, firstMonth - monthsAgo)
    return { ...termAt(starttime), starttime, endtime: timeAt(year, firstMonth - monthsAgo + 6, 0) }
  })
  const [current, previous] = terms
  current.starttime = Math.min(current.starttime, startOfDay(now) - FIRST_WEEKS)
  previous.endtime = current.starttime - DAY
  return [SCHOOL_ID, BUREAU_ID]
    .flatMap((school_id) => terms.map((term) => ({ school_id, ...term })))
    .map((semester, index) => ({ id: index + 1, ...semester }))
}
