/*
 * Assembles the visitors subject from its seed and two families of operations, one for access, one
 * for visits.
 */
import type { Subject } from '../core/index.ts'
import { electronicVisit, visitorAccess } from './operations.ts'
import { seedVisitors } from './seed.ts'
import type { VisitorTables } from './visits.ts'

export const visitors: Subject<VisitorTables> = {
  seed: seedVisitors,
  operations: [visitorAccess, electronicVisit],
}
