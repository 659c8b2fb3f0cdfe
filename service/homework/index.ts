import { ownClass } from '../core/index.ts'
import type { Subject } from '../core/index.ts'
import { quickComments } from './quick-comments.ts'
import type { HomeworkTables } from './records.ts'
import { seedHomework } from './seed.ts'
import { statistics } from './statistics.ts'
import { submissions } from './submissions.ts'
import { tasks } from './tasks.ts'

export const homework: Subject<HomeworkTables> = {
  seed: seedHomework,
  operations: [tasks, submissions, quickComments, statistics],
  readers: { tasks: ownClass },
}
