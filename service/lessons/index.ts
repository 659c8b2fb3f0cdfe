/*
 * Combines the starting data, the operations on authors, lessons and viewer records, and the
 * readers of the lesson tables into one subject.
 */
import { everybody } from '../core/index.ts'
import type { Subject } from '../core/index.ts'
import { courseLecturer } from './authors.ts'
import { courseLesson } from './lessons.ts'
import { seedLessons } from './seed.ts'
import type { LessonTables } from './tables.ts'
import { viewerRecords } from './viewers.ts'

export const lessons: Subject<LessonTables> = {
  seed: seedLessons,
  operations: [courseLecturer, courseLesson, viewerRecords],
  readers: { authors: everybody, lessons: everybody },
}
