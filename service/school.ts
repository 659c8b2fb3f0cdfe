import { Clock } from './core/clock.ts'
import { seedSubjects } from './core/subject.ts'
import type { Subject } from './core/subject.ts'
import { seedCommon } from './seed/index.ts'
import type { CommonTables } from './seed/index.ts'
import * as subjects from './subjects.ts'

type SubjectTables = {
  [Key in keyof typeof subjects]: (typeof subjects)[Key] extends Subject<infer Tables> ? Tables : never
}

/** Everything that the service knows: the common tables, and each subject's under its key. */
export interface School extends CommonTables, SubjectTables {}

/** A fresh school whose dates count back from today, or from the given time: "2026-03-02 08:00". */
export function seedSchool(time?: string): School {
  const clock = new Clock()
  if (time) clock.set(time)
  return seedSubjects(seedCommon(clock), subjects)
}
