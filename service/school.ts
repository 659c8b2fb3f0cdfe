import { Clock } from './core/clock.ts'
import { seedSubjects } from './core/subject.ts'
import type { Subject } from './core/subject.ts'
import { seedCommon } from './seed/index.ts'
import type { CommonTables } from './seed/index.ts'
import * as subjects from './subjects.ts'

type SubjectTables = {
  [Key in keyof typeof subjects]: (typeof subjects)[Key] extends Subject<infer Tables> ? Tables : never
}

/** All data of the service: the common tables, and those of each subject under its name. */
export interface School extends CommonTables, SubjectTables {}

/** Creates a school whose records are dated relative to now, or to a given time such as "2026-03-02 08:00". */
export function seedSchool(time?: string): School {
  const clock = new Clock()
  if (time) clock.set(time)
  return seedSubjects(seedCommon(clock), subjects)
}
