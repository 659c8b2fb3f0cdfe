/*
 * Assembles the office subject from its parts: tasks, checklist, work logs, class notices, lesson
 * plans, resources and topics. Each part brings its own operations, and the seeds fill the tables
 * that those operations share.
 */
import { ownClass } from '../core/index.ts'
import type { Subject } from '../core/index.ts'
import { electronicTasklist } from './checklist.ts'
import { electronicClassNotice } from './class-notices.ts'
import { electronicJob } from './jobs.ts'
import { coursePlan } from './plans.ts'
import { coursePlanRes } from './resources.ts'
import { cityOffice, districtOffice } from './seed/bureau-tasks.ts'
import { seedLessons } from './seed/lessons.ts'
import { withRoutine } from './seed/routine.ts'
import { schoolOffice } from './seed/school-tasks.ts'
import { seedTasks } from './seed/tasks.ts'
import { seedTopics } from './seed/topics.ts'
import { seedChecklist, seedClassNotices, seedJobs } from './seed/writings.ts'
import type { OfficeTables } from './tables.ts'
import { taskBoard } from './tasks/board.ts'
import { taskManagers } from './tasks/managers.ts'
import { taskPublishing } from './tasks/publishing.ts'
import { taskSteps } from './tasks/steps.ts'
import { courseToday } from './topics.ts'

export const office: Subject<OfficeTables> = {
  // The tables are seeded in the order written here, and `withRoutine` runs last, since it takes
  // the finished set as its argument. A seed placed inside this object can't see the tables of the
  // others through it.
  seed: (school) =>
    withRoutine(school, {
      ...seedTasks(school, [schoolOffice, cityOffice, districtOffice]),
      ...seedLessons(school),
      checklist: seedChecklist(school),
      jobs: seedJobs(school),
      classNotices: seedClassNotices(school),
      topics: seedTopics(school),
    }),
  operations: [
    taskBoard,
    taskManagers,
    taskPublishing,
    taskSteps,
    electronicTasklist,
    electronicJob,
    electronicClassNotice,
    courseToday,
    coursePlan,
    coursePlanRes,
  ],
  readers: { classNotices: ownClass, plans: ownClass, resources: ownClass, topics: ownClass },
}
