/*
 * Bundles the account subject for the service: `seed` fills its tables, and `operations` joins the
 * five families that answer its requests.
 */
import type { Subject } from '../core/index.ts'
import { base } from './base.ts'
import { bindings } from './bindings.ts'
import { credentials } from './credentials.ts'
import { unitMember } from './members.ts'
import { unitSchool } from './schools.ts'
import { seedAccounts } from './seed.ts'
import type { AccountTables } from './seed.ts'

export const account: Subject<AccountTables> = {
  seed: seedAccounts,
  operations: [base, bindings, credentials, unitMember, unitSchool],
}
