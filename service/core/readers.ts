import type { SchoolClass } from '../seed/index.ts'
import { list } from './fields.ts'
import type { Fields } from './fields.ts'

/** Whoever asks for a row. */
export interface Asker {
  /** also the children's */
  classes: SchoolClass[]
  /** the own school; for staff also the bureaus above it */
  units: unknown[]
}

/** Whether a row is meant for somebody whom it doesn't name. */
export type ReadRule = (row: Fields, asker: Asker) => boolean

export const everybody: ReadRule = () => true

export const ownSchool: ReadRule = ({ school_id, unit_id }, { units }) => units.includes(school_id ?? unit_id)

export const ownGrade: ReadRule = (row, asker) =>
  ownSchool(row, asker) &&
  asker.classes.some(({ grade_id }) =>
    list(row.gradeids || row.gradeid || row.grade_id).includes(String(grade_id)),
  )

/** For the classes that the row names, else for its grades, else for the school. */
export const ownClass: ReadRule = (row, asker) => {
  const ids = list(row.classids || row.classid)
  if (ids.length) return asker.classes.some(({ id }) => ids.includes(String(id)))
  return row.gradeids || row.gradeid || row.grade_id ? ownGrade(row, asker) : ownSchool(row, asker)
}
