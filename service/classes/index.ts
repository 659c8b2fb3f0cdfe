import type { Subject } from '../core/index.ts'
import { semesters } from './semesters.ts'

export const classTools: Subject = {
  operations: [semesters],
}
