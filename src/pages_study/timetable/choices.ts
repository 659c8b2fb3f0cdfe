// The classes, subjects and teachers that a member can choose in a timetable.
import { classChoices, ownGrades, subjectChoices, subjectsOfStages } from '@/common/choices'
import { groupOfClass } from '@/common/contacts'
import { sameId } from '@/common/list'
import { hasPosition, TEACHING_POSITIONS } from '@/common/rights'
import { split } from '@/lib/text'
import { toText } from '@/lib/utils'
import { state } from '@/store'
import type { Named, TimetableReply } from './record'

export const CLASS_NODE = 'course.timetable/classtimetable'
export const GRADE_NODE = 'course.timetable/gradetimetable'

const CLASS_TEACHER_ROLES = [5, 7]

export type ClassChoice = Named & { gradeid: number; head: boolean }
type Teacher = Named & { gradeids: string[]; subjectids: string[]; uniquecode?: string }

const member = () => state.vuex_user.userInfo ?? {}

export const isMe = (memid: unknown): boolean => sameId(memid, member().mem_id)

/** Whether the member has published the timetable. */
export const getSelf = (record?: TimetableReply): boolean => isMe(record?.memid)

/** The classes in the member's grades. */
export function classArr(): ClassChoice[] {
  const grades = split(member().grade_ids).map(Number)
  const cardOf = (value: number) => state.vuex_contact.classes?.find(({ id }) => sameId(id, value))
  return classChoices()
    .filter(({ grade_id }) => !grades.length || grades.includes(grade_id))
    .map(({ value, text, grade_id }) => ({
      value,
      text: text || toText(cardOf(value)?.classname),
      gradeid: grade_id,
      head: sameId(cardOf(value)?.headercode, member().uniquecode),
    }))
    .sort((a, b) => a.value - b.value)
}

export function memAll(): Teacher[] {
  return (state.vuex_contact.mems ?? [])
    .filter((card) => hasPosition(TEACHING_POSITIONS, card))
    .map(({ memid, username, grade_ids, subject_ids, uniquecode }) => ({
      value: toText(memid),
      text: toText(username),
      gradeids: split(grade_ids),
      subjectids: split(subject_ids),
      uniquecode,
    }))
}

/** The subjects of the grade's school stage. Colleagues of the publisher can only choose their own. */
export function subjectArr(record?: TimetableReply): Named[] {
  const grade = ownGrades().find(({ value }) => sameId(value, record?.gradeid))
  if (!grade) return subjectChoices()
  const own = split(member().subject_ids).map(Number)
  return subjectsOfStages(grade.stage).filter(({ value }) => getSelf(record) || own.includes(value))
}

/** The teachers of the class, if its group names them, or of the grade. For the publisher, only those of the subject. */
export function memArr(record: TimetableReply | undefined, subjectid: string): Teacher[] {
  if (!record || !subjectid) return []
  const inClass = (groupOfClass(record.classid)?.teleList ?? []).filter(({ role }) =>
    CLASS_TEACHER_ROLES.includes(Number(role)),
  )
  return memAll()
    .filter(({ gradeids }) => gradeids.includes(toText(record.gradeid)))
    .filter(({ value }) => !inClass.length || inClass.some(({ memid }) => sameId(memid, value)))
    .filter(({ subjectids }) => !getSelf(record) || subjectids.includes(subjectid))
}
