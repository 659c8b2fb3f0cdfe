/*
 * Joins the enrolment seed, both operation families and the ownSchool reader for notices into one
 * subject.
 */
import { ownSchool } from '../core/index.ts'
import type { Subject } from '../core/index.ts'
import { applications, notices } from './operations.ts'
import { seedEnrolment } from './seed.ts'
import type { EnrollTables } from './tables.ts'

export const enroll: Subject<EnrollTables> = {
  seed: seedEnrolment,
  operations: [applications, notices],
  readers: { notices: ownSchool },
}
