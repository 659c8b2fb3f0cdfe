import type { SchoolClass } from '../seed/index.ts'
import { list } from './fields.ts'
import type { Fields } from './fields.ts'

/** The person who requests a row. */
export interface Asker {
  /** also the children's */
  classes: SchoolClass[]
  /** the member's own school and, for staff, the bureaus above it */
  units: unknown[]
}

/** Whether a person can read a row that doesn't name them. */
export type ReadRule = (row: Fields, asker: Asker) => boolean

export const everybody: ReadRule = () => true

export const ownSchool: ReadRule = ({ school_id, unit_id }, { units }) => units.includes(school_id ?? unit_id)

export const ownGrade: ReadRule = (row, asker) =>
  ownSchool(row, asker) &&
  asker.classes.some(({ grade_id }) =>
    list(row.gradeids || row.gradeid || row.grade_id).includes(String(grade_id)),
  )

/** Allows the classes that a row names; if none, the grades; if none, the whole school. */
export const ownClass: ReadRule = (row, asker) => {
  const ids = list(row.classids || row.classid)
  if (ids.length) return asker.classes.some(({ id }) => ids.includes(String(id)))
  return row.gradeids || row.gradeid || row.grade_id ? ownGrade(row, asker) : ownSchool(row, asker)
}
