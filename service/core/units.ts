import type { School } from '../school.ts'
import type { Bureau, Semester, Unit } from '../seed/index.ts'
import { termAt } from './clock.ts'

export function unitOf(school: School, id: number): Unit | Bureau | undefined {
  return [...school.bureaus, ...school.schools].find((unit) => unit.id === id)
}

/** The schools below a bureau, those of its districts among them. */
export function schoolsBelow(school: School, bureau: number): Unit[] {
  // Who belongs to no unit yet has 0 here, and so has a bureau with none above it.
  if (!bureau) return []
  const districts = school.bureaus.filter((below) => below.bureau === bureau).map(({ id }) => id)
  return school.schools.filter((unit) => [bureau, ...districts].includes(unit.bureau))
}

/** The dates of the running semester; nothing for a unit that hasn't set them. */
export function currentSemester(school: School, school_id: number): Semester | undefined {
  const { year, semester } = termAt(school.clock.now())
  return school.semesters.find(
    (row) => row.school_id === school_id && row.year === year && row.semester === semester,
  )
}
