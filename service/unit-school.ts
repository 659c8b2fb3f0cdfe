import { list, text, whole } from './fields.ts'
import { refuse } from './operation.ts'
import type { Family } from './operation.ts'
import type { Bureau, School, Unit } from './seed/index.ts'

export function unitOf(school: School, id: number): Unit | Bureau | undefined {
  return [...school.bureaus, ...school.schools].find((unit) => unit.id === id)
}

export const unitSchool: Family = {
  // The schools below a bureau, those of its districts among them.
  'GET /Unit.School/index': ({ params, member, school }) => {
    const bureau = school.bureaus.find(({ id }) => id === whole(params.bureau))
    if (!bureau || bureau.id !== member.school_id) refuse('没有查看下级单位的权限')
    const districts = school.bureaus.filter((below) => below.bureau === bureau.id).map(({ id }) => id)
    const stage = text(params.stage)
    const rows = school.schools.filter(
      (unit) =>
        [bureau.id, ...districts].includes(unit.bureau) &&
        (!stage || list(unit.stage).includes(stage)) &&
        unit.name.includes(text(params.name).trim()),
    )
    return { rows: rows.map(({ id, name, stage }) => ({ id, name, stage })), total: rows.length }
  },
}
