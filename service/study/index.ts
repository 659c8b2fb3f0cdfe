/*
 * Joins timetables, courses, titles and papers into one subject, with their seeds, endpoints and
 * reading rules. Timetables are limited by `ownGrade`, whereas the other tables are open to
 * everybody.
 */
import { everybody, ownGrade } from '../core/index.ts'
import type { Subject } from '../core/index.ts'
import { baseConvert } from './convert.ts'
import { seedCourses } from './course-seed.ts'
import { schoolCourses } from './courses.ts'
import { seedPapers } from './paper-seed.ts'
import { schoolPapers, type Paper } from './papers.ts'
import type { Course, Title } from './resources.ts'
import { courseTimetable } from './timetable-operations.ts'
import { seedTimetables } from './timetable-seed.ts'
import type { Timetable } from './timetables.ts'
import { seedTitles } from './title-seed.ts'
import { courseTitle } from './titles.ts'

export const study: Subject<{
  timetables: Timetable[]
  courses: Course[]
  titles: Title[]
  papers: Paper[]
}> = {
  // Seeds run in this order. `seedCourses` draws its ids from the school, so an earlier seed that
  // does the same shifts them.
  seed: (school) => ({
    timetables: seedTimetables(school),
    courses: seedCourses(school),
    titles: seedTitles(school),
    papers: seedPapers(school),
  }),
  operations: [courseTimetable, schoolCourses, courseTitle, schoolPapers, baseConvert],
  readers: {
    timetables: ownGrade,
    'timetables.items': everybody,
    courses: everybody,
    papers: everybody,
    titles: everybody,
  },
}
