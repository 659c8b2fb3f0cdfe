/*
 * Finds units by id and lists the schools under a bureau for that bureau's own members. Bureaus
 * and schools are separate tables, linked by the `bureau` field of the lower unit.
 */
import { list, text, whole } from './fields.ts'
import { refuse } from './operation.ts'
import type { Family } from './operation.ts'
import type { Bureau, School, Unit } from './seed/index.ts'

export function unitOf(school: School, id: number): Unit | Bureau | undefined {
  return [...school.bureaus, ...school.schools].find((unit) => unit.id === id)
}

/** The schools below a bureau, those of its districts among them. */
export function schoolsBelow(school: School, bureau: number): Unit[] {
  // Goes down one level. If bureau 5 has district 7, schools whose `bureau` is 5 or 7 are
  // returned.
  const districts = school.bureaus.filter((below) => below.bureau === bureau).map(({ id }) => id)
  return school.schools.filter((unit) => [bureau, ...districts].includes(unit.bureau))
}

export const unitSchool: Family = {
  'GET /Unit.School/index': ({ params, member, school }) => {
    const bureau = school.bureaus.find(({ id }) => id === whole(params.bureau))
    // Members of an upper bureau see a district's schools in their own list, but can't ask by the
    // district's id.
    if (!bureau || bureau.id !== member.school_id) refuse('没有查看下级单位的权限')
    const stage = text(params.stage)
    const rows = schoolsBelow(school, bureau.id).filter(
      (unit) => (!stage || list(unit.stage).includes(stage)) && unit.name.includes(text(params.name).trim()),
    )
    return { rows: rows.map(({ id, name, stage }) => ({ id, name, stage })), total: rows.length }
  },
}
