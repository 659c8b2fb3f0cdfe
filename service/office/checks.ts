import {
  classesOf,
  isStaff,
  list,
  moment,
  ofMySchool,
  refuse,
  startOfDay,
  text,
  whole,
} from '../core/index.ts'
import type { Call, Fields, Member } from '../core/index.ts'

export function requireStaff(member: Member) {
  if (!isStaff(member) || !member.school_id) refuse('仅限本校教职工')
}

export const required = (value: unknown, name: string) => text(value).trim() || refuse(`${name}不能为空`)

/** Reads the first and last day of a notice or topic. */
export function period(first: unknown, last: unknown): [start: number, end: number] {
  const [start, end] = [moment(first), moment(last)]
  if (!start || !end) refuse('开始或结束时间不能为空')
  return start <= end ? [start, end] : refuse('开始时间不能晚于结束时间')
}

/** Reads class ids from a request. They must belong to the caller's school, or to classes taught as a guest. */
export function schoolClassIds({ school, member }: Call, value: unknown): string {
  const ids = list(value)
  const known = member.school_id ? ofMySchool(school.classes, member) : classesOf(school, member)
  return ids.every((id) => known.some((one) => String(one.id) === id)) ? ids.join() : refuse('班级不存在')
}

/**
 * Whether a record is for the caller. Staff see everything; students and parents what is for their classes or grades.
 */
export function isAddressed({ school, member }: Call, gradeids: string, classids: string): boolean {
  if (isStaff(member) || !(gradeids || classids)) return true
  return classesOf(school, member).some(({ id, grade_id }) =>
    classids ? list(classids).includes(String(id)) : list(gradeids).includes(String(grade_id)),
  )
}

type Scheduled = { gradeids: string; classids: string; starttime: number; endtime: number }

/** Whether a record belongs to the requested day and class. Without a date, all records do. */
export function isOnClassDay(params: Fields, { gradeids, classids, starttime, endtime }: Scheduled): boolean {
  const day = moment(params.date)
  if (!day) return true
  const [ids, wanted] = classids ? [classids, params.classid] : [gradeids, params.gradeid]
  const isForClass = !ids || list(ids).map(Number).includes(whole(wanted))
  return isForClass && starttime > 0 && startOfDay(starttime) <= day && day <= (endtime || starttime)
}
