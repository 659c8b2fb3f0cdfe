import { childrenOf, classesOf, hasPosition, isStaff, list, ofMySchool } from '../core/index.ts'
import type { Call, School, SchoolClass } from '../core/index.ts'
import type { Result } from './figures.ts'

const ALL_GRADES = [2, 3, 4, 15]
const HEADMASTER = 1
const GRADE_HEAD = 6

export function readsGrade({ member }: Call, grade_id: number): boolean {
  if (!isStaff(member)) return false
  if (hasPosition(member, ...ALL_GRADES)) return true
  return hasPosition(member, HEADMASTER, GRADE_HEAD) && list(member.grade_ids).includes(String(grade_id))
}

export function readableClasses(call: Call): SchoolClass[] {
  const { school, member } = call
  const own = classesOf(school, member)
  const former = isStaff(member) ? [] : classCodesOf(school, learnersOf(call))
  return ofMySchool(school.classes, member).filter(
    (one) => own.includes(one) || readsGrade(call, one.grade_id) || former.includes(one.fromid),
  )
}

/** A change of class takes no exam away: these are the classes in which the students sat one. */
const classCodesOf = (school: School, students: string[]) =>
  school.scores.exams
    .flatMap(({ results }) => results)
    .filter(({ stucode }) => students.includes(stucode))
    .map(({ classcode }) => classcode)

/** A student, or a parent's children. */
const learnersOf = ({ school, member }: Call) =>
  [member, ...childrenOf(school, member)].map(({ uniquecode }) => uniquecode)

/** Staff read whole classes, a parent the children's rows, a student the own. */
export function resultFilter(call: Call): (row: Result) => boolean {
  if (isStaff(call.member)) {
    const codes = readableClasses(call).map(({ fromid }) => fromid)
    return ({ classcode }) => codes.includes(classcode)
  }
  const codes = learnersOf(call)
  return ({ stucode }) => codes.includes(stucode)
}
