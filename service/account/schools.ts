/*
 * Lists the units below a bureau, by stage and part of the name, for members whose own school_id
 * is that bureau.
 */
import { list, refuse, text, unitsBelow, whole } from '../core/index.ts'
import type { Family } from '../core/index.ts'

export const unitSchool: Family = {
  'GET /Unit.School/index': ({ params, member, school }) => {
    const bureau = school.bureaus.find(({ id }) => id === whole(params.bureau))
    if (!bureau || bureau.id !== member.school_id) refuse('没有查看下级单位的权限')
    const stage = text(params.stage)
    // An empty stage or name filters nothing; total counts the filtered rows, unpaged.
    const rows = unitsBelow(school, bureau.id).filter(
      (unit) => (!stage || list(unit.stage).includes(stage)) && unit.name.includes(text(params.name).trim()),
    )
    return { rows: rows.map(({ id, name, stage }) => ({ id, name, stage })), total: rows.length }
  },
}
