import { classesOf, list, ofMySchool } from '../core/index.ts'
import type { Member, School } from '../core/index.ts'

export const CLASS_TIMETABLE = 1
export const GRADE_TIMETABLE = 2

interface TimetableDay {
  id: number
  /** the day's number, from 1 for a Monday */
  numth: number
  /** "subject,member" for each period, joined by "|"; empty for a day without lessons */
  numtext: string
  /** the id of whoever saved it last */
  memid: number
}

export interface Timetable {
  id: number
  school_id: number
  type: number
  title: string
  /** 0 if it is for a whole grade */
  classid: number
  gradeid: number
  starttime: number
  /** the number of days */
  total: number
  /** the number of periods in a day */
  nums: number
  /** "8:00-8:45" for each period, joined by "|" */
  timelist: string
  /** the publisher's id */
  memid: number
  /** 1 if colleagues can fill it in */
  status: number
  /** the days in order, without gaps */
  items: TimetableDay[]
}

export const dayText = (cells: string[]) => (cells.some(Boolean) ? cells.join('|') : '')

/** The current timetable of each class and grade: the one that started last. */
export function timetablesInForce(school: School, member: Member): Timetable[] {
  const now = school.clock.now()
  const started = ofMySchool(school.study.timetables, member).filter(({ starttime }) => starttime <= now)
  const replaces = (newer: Timetable, older: Timetable) =>
    newer.classid === older.classid &&
    newer.gradeid === older.gradeid &&
    (newer.starttime - older.starttime || newer.id - older.id) > 0
  return started.filter((timetable) => !started.some((other) => replaces(other, timetable)))
}

/**
 * Whether a timetable is for a member: their own ones, and those of their grades. Members without any see those of all
 * grades, but of no class, as their contact book doesn't contain the classes' names.
 */
export function concerns(school: School, member: Member, { memid, gradeid, classid }: Timetable): boolean {
  const grades = [
    ...list(member.grade_ids).map(Number),
    ...classesOf(school, member).map(({ grade_id }) => grade_id),
  ]
  return memid === member.mem_id || (grades.length ? grades.includes(gradeid) : !classid)
}
