/*
 * Assembles the support subject from its seed, operations and pages, and names `everybody` as the
 * readers of `questions`.
 */
import { everybody } from '../core/index.ts'
import type { Subject } from '../core/index.ts'
import { softBug } from './bugs.ts'
import { documents } from './documents.ts'
import { customerService } from './messages.ts'
import { seedSupport } from './seed.ts'
import type { SupportTables } from './seed.ts'

export const support: Subject<SupportTables> = {
  seed: seedSupport,
  operations: [softBug, customerService],
  pages: documents,
  readers: { questions: everybody },
}
