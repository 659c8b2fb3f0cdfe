/*
 * Joins the seeded exams, the operation that answers requests about them and a reader into one
 * subject.
 */
import { ownGrade } from '../core/index.ts'
import type { Subject } from '../core/index.ts'
import type { Exam } from './figures.ts'
import { electronicExamresult } from './operations.ts'
import { seedExams } from './seed.ts'

export const scores: Subject<{ exams: Exam[] }> = {
  seed: (school) => ({ exams: seedExams(school) }),
  operations: [electronicExamresult],
  readers: { exams: ownGrade },
}
