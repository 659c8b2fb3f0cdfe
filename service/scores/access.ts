import { childrenOf, classesOf, hasPosition, isStaff, list, ofMySchool } from '../core/index.ts'
import type { Call, SchoolClass } from '../core/index.ts'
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
  const own = classesOf(call.school, call.member)
  return ofMySchool(call.school.classes, call.member).filter(
    (one) => own.includes(one) || readsGrade(call, one.grade_id),
  )
}

/** Staff read whole classes, a parent the children's rows, a student the own. */
export function resultFilter(call: Call): (row: Result) => boolean {
  const { school, member } = call
  if (isStaff(member)) {
    const codes = readableClasses(call).map(({ fromid }) => fromid)
    return ({ classcode }) => codes.includes(classcode)
  }
  const codes = [member, ...childrenOf(school, member)].map(({ uniquecode }) => uniquecode)
  return ({ stucode }) => codes.includes(stucode)
}
