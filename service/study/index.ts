import type { Subject } from '../core/index.ts'
import { courseTitle } from './titles.ts'

export const study: Subject = {
  operations: [courseTitle],
}
