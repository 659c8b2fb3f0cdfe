import { classesOf, list, ofMySchool } from '../core/index.ts'
import type { Member, School } from '../core/index.ts'

export const CLASS_TIMETABLE = 1
export const GRADE_TIMETABLE = 2

interface TimetableDay {
  id: number
  /** counts from 1, a Monday */
  numth: number
  /** "subject,member" for each period, joined by "|"; empty for a day without lessons */
  numtext: string
  /** who saved last */
  memid: number
}

export interface Timetable {
  id: number
  school_id: number
  type: number
  title: string
  /** 0 for a grade's timetable */
  classid: number
  gradeid: number
  starttime: number
  /** days */
  total: number
  /** periods a day */
  nums: number
  /** "8:00-8:45" for each period, joined by "|" */
  timelist: string
  /** the publisher */
  memid: number
  /** 1 while colleagues may fill it in */
  status: number
  /** by day, without gaps */
  items: TimetableDay[]
}

export const dayText = (cells: string[]) => (cells.some(Boolean) ? cells.join('|') : '')

/** Of each class and grade the timetable that started last. */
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
 * One's own timetables and those of one's grades. Somebody without any sees all grades', but no class's: the class isn't
 * in their address book, where the app looks up its name.
 */
export function concerns(school: School, member: Member, { memid, gradeid, classid }: Timetable): boolean {
  const grades = [
    ...list(member.grade_ids).map(Number),
    ...classesOf(school, member).map(({ grade_id }) => grade_id),
  ]
  return memid === member.mem_id || (grades.length ? grades.includes(gradeid) : !classid)
}
