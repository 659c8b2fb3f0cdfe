/*
 * Bundles the leave service into one subject for the core: the seeded store of leaves, the
 * operation groups that work on it, and two reader rules.
 */
import { everybody } from '../core/index.ts'
import type { Subject } from '../core/index.ts'
import { answers } from './answers.ts'
import { applications } from './applications.ts'
import { changes } from './changes.ts'
import type { Leave } from './leaves.ts'
import { lists } from './lists.ts'
import { seedLeaves } from './seed.ts'

export const leave: Subject<{ leaves: Leave[] }> = {
  seed: (school) => ({ leaves: seedLeaves(school) }),
  operations: [lists, applications, answers, changes],
  readers: { 'leaves.ccer': everybody, 'leaves.extension.ccer': everybody },
}
