import { found, isStaff, refuse, unitOf, unitsBelow } from '../core/index.ts'
import type { Call } from '../core/index.ts'
import type { Evaluation, Evidence } from './tables.ts'

export const NO_PROJECT = '评价项目不存在'

/** The units whose projects and rules a member can read: their own and the bureau above it. */
export function evaluators({ school, member }: Call): number[] {
  const unit = isStaff(member) ? unitOf(school, member.school_id) : undefined
  return unit ? [unit.id, unit.bureau] : []
}

export function requireEvaluator(call: Call, unit_id: number) {
  if (!evaluators(call).includes(unit_id)) refuse('没有查看该单位评价的权限')
}

export function requireBureau({ member }: Call) {
  if (!isStaff(member) || !member.level) refuse('仅限教体局人员')
}

export function readableProject(call: Call, id: unknown): Evaluation {
  const units = evaluators(call)
  return found(
    call.school.evaluation.projects.filter(({ school_id }) => units.includes(school_id)),
    id,
    NO_PROJECT,
  )
}

/** The evidence that a member of staff can read: their own unit's and, in a bureau, that of the units below. */
export function readableEvidence({ school, member }: Call): Evidence[] {
  if (!isStaff(member) || !member.school_id) return []
  const own = member.school_id
  const below = member.level ? unitsBelow(school, own) : []
  const units = [own, ...below.map(({ id }) => id)]
  return school.evaluation.evidence.filter(({ school_id }) => units.includes(school_id))
}
