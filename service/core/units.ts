import type { School } from '../school.ts'
import type { Bureau, Semester, Unit } from '../seed/index.ts'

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

/** The same, after the bureaus of its districts. */
export const unitsBelow = (school: School, bureau: number): Unit[] => [
  ...(bureau ? school.bureaus.filter((below) => below.bureau === bureau) : []),
  ...schoolsBelow(school, bureau),
]

/** The last semester that began, also in the holidays after it; nothing for a unit that hasn't set any. */
export function currentSemester(school: School, school_id: number): Semester | undefined {
  const now = school.clock.now()
  return school.semesters
    .filter((row) => row.school_id === school_id && row.starttime <= now)
    .sort((a, b) => b.starttime - a.starttime)[0]
}
