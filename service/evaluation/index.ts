/*
 * Joins the starting data, the three groups of request handlers and the reader for projects into
 * one subject. The handlers share its tables of projects, evidence and rules.
 */
import { ownSchool } from '../core/index.ts'
import type { Subject } from '../core/index.ts'
import { electronicEvaluateResource } from './evidence.ts'
import { electronicEvaluate } from './projects.ts'
import { electronicEvaluateRule } from './rules.ts'
import { seedEvaluation } from './seed.ts'
import type { EvaluationTables } from './tables.ts'

export const evaluation: Subject<EvaluationTables> = {
  seed: seedEvaluation,
  operations: [electronicEvaluate, electronicEvaluateResource, electronicEvaluateRule],
  readers: { projects: ownSchool },
}
