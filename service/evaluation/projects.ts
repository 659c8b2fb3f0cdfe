import { isStaff, refuse, text, unitOf, whole } from '../core/index.ts'
import type { Family } from '../core/index.ts'

export const electronicEvaluate: Family = {
  // A bureau's projects, or with `pid` what belongs to one of them.
  'GET /Electronic.Evaluate/index': ({ params, member, school }) => {
    const unit = unitOf(school, member.school_id)
    const id = whole(params.school_id)
    const isConcerned = isStaff(member) && unit && [unit.id, unit.bureau].includes(id)
    if (!isConcerned) refuse('没有查看该单位评价的权限')
    const type = text(params.type)
    const ofUnit = school.evaluation.projects.filter(({ school_id }) => school_id === id)
    const rows = ofUnit
      .filter(
        (evaluation) => evaluation.pid === whole(params.pid) && (!type || String(evaluation.type) === type),
      )
      .map((evaluation) => ({ ...evaluation, sub: ofUnit.filter(({ pid }) => pid === evaluation.id) }))
    return { rows, total: rows.length }
  },
}
