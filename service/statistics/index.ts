import type { Subject } from '../core/index.ts'
import { counts } from './operations.ts'

/** The data centre. It has no tables of its own, but counts rows of the other subjects. */
export const statistics: Subject = { operations: [counts] }
