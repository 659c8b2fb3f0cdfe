/*
 * Joins the seed function and the three operation families into one subject, typed by the clock-in
 * tables.
 */
import type { Subject } from '../core/index.ts'
import { places } from './places.ts'
import { punches } from './punches.ts'
import { rules } from './rules.ts'
import { seedClockin } from './seed.ts'
import type { ClockinTables } from './tables.ts'

export const clockin: Subject<ClockinTables> = {
  seed: seedClockin,
  operations: [rules, places, punches],
}
