import type { School } from '../school.ts'
import type { Bureau, Semester, Unit } from '../seed/index.ts'

export function unitOf(school: School, id: number): Unit | Bureau | undefined {
  return [...school.bureaus, ...school.schools].find((unit) => unit.id === id)
}

/** The schools below a bureau, including those of its districts. */
export function schoolsBelow(school: School, bureau: number): Unit[] {
  // 0 means that a person belongs to no unit, or that there is no bureau above.
  if (!bureau) return []
  const districts = school.bureaus.filter((below) => below.bureau === bureau).map(({ id }) => id)
  return school.schools.filter((unit) => [bureau, ...districts].includes(unit.bureau))
}

/** The schools below a bureau, preceded by its districts' bureaus. */
export const unitsBelow = (school: School, bureau: number): Unit[] => [
  ...(bureau ? school.bureaus.filter((below) => below.bureau === bureau) : []),
  ...schoolsBelow(school, bureau),
]

/** The latest semester that has begun, even if it is over; undefined if the unit has none. */
export function currentSemester(school: School, school_id: number): Semester | undefined {
  const now = school.clock.now()
  return school.semesters
    .filter((row) => row.school_id === school_id && row.starttime <= now)
    .sort((a, b) => b.starttime - a.starttime)[0]
}
