import type { Subject } from '../core/index.ts'
import { courseTimetable } from './timetable-operations.ts'
import { seedTimetables } from './timetable-seed.ts'
import type { Timetable } from './timetables.ts'
import { courseTitle } from './titles.ts'

export const study: Subject<{ timetables: Timetable[] }> = {
  seed: (school) => ({ timetables: seedTimetables(school) }),
  operations: [courseTimetable, courseTitle],
}
