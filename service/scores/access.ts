import { childrenOf, classesOf, hasPosition, isStaff, list, ofMySchool } from '../core/index.ts'
import type { Call, SchoolClass } from '../core/index.ts'
import { resultsOf } from './figures.ts'
import type { Exam, Result } from './figures.ts'

const ALL_GRADES = [2, 3, 4, 15]
const HEADMASTER = 1
const GRADE_HEAD = 6

export function readsGrade({ member }: Call, grade_id: number): boolean {
  if (!isStaff(member)) return false
  if (hasPosition(member, ...ALL_GRADES)) return true
  return hasPosition(member, HEADMASTER, GRADE_HEAD) && list(member.grade_ids).includes(String(grade_id))
}

export function readableClasses(call: Call): SchoolClass[] {
  const own = classesOf(call.school, call.member)
  return ofMySchool(call.school.classes, call.member).filter(
    (one) => own.includes(one) || readsGrade(call, one.grade_id),
  )
}

/** The students whose results the member can read: the member, or a parent's children. */
const learnersOf = ({ school, member }: Call) =>
  [member, ...childrenOf(school, member)].map(({ uniquecode }) => uniquecode)

/** Returns whether a member can read a result. Staff see whole classes, families only their own results. */
export function resultFilter(call: Call): (exam: Exam, row: Result) => boolean {
  if (isStaff(call.member)) {
    const codes = readableClasses(call).map(({ fromid }) => fromid)
    return ({ grade_id }, { classcode }) => codes.includes(classcode) || readsGrade(call, grade_id)
  }
  const codes = learnersOf(call)
  return (_exam, { stucode }) => codes.includes(stucode)
}

/** Returns the classes of an exam for which the member has results, even if the student has changed class since. */
export function classesWithResults(call: Call): (exam: Exam) => Exam['classes'] {
  const mayRead = resultFilter(call)
  return (exam) =>
    exam.classes.filter(({ classcode }) => resultsOf(exam, classcode).some((row) => mayRead(exam, row)))
}
