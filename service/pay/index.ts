/*
 * Bundles the payments for the core: seed data, the operations on collections and bills, the
 * cashier's pages and the reader rule for collections.
 */
import { ownClass } from '../core/index.ts'
import type { Subject } from '../core/index.ts'
import { bills } from './bills.ts'
import { cashier } from './cashier.ts'
import { collections } from './collections.ts'
import { seedPayments } from './seed.ts'
import type { PayTables } from './tables.ts'

export const pay: Subject<PayTables> = {
  seed: seedPayments,
  operations: [collections, bills],
  pages: cashier,
  readers: { collections: ownClass },
}
