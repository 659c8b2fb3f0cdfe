/*
 * Joins the starting data and the request handlers for repair reports into one subject.
 */
import type { Subject } from '../core/index.ts'
import { logisticRepair } from './operations.ts'
import type { RepairTables } from './reports.ts'
import { seedRepairs } from './seed.ts'

export const repair: Subject<RepairTables> = {
  seed: seedRepairs,
  operations: [logisticRepair],
}
