/*
 * Ties the payslips and attendance slips to their seed and their endpoints.
 */
import type { Subject } from '../core/index.ts'
import { electronicSlips } from './operations.ts'
import { seedSlips } from './seed.ts'
import type { SlipTables } from './tables.ts'

export const slips: Subject<SlipTables> = {
  seed: seedSlips,
  operations: [electronicSlips],
}
