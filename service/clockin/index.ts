import type { Subject } from '../core/index.ts'
import { electronicClockin } from './rules.ts'
import { seedClockin } from './seed.ts'
import type { ClockinTables } from './seed.ts'

export const clockin: Subject<ClockinTables> = {
  seed: seedClockin,
  operations: [electronicClockin],
}
