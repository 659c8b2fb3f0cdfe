import type { Subject } from '../core/index.ts'
import { base } from './base.ts'
import { unitMember } from './members.ts'
import { unitSchool } from './schools.ts'

export const account: Subject = {
  operations: [base, unitMember, unitSchool],
}
