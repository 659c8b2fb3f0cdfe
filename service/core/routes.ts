/*
 * Gathers the operations and pages of all subjects into two lookup tables.
 */
import * as subjects from '../subjects.ts'
import { byName } from './subject.ts'

const all = Object.values(subjects)

export const operations = byName(all.flatMap((subject) => subject.operations))
export const pages = byName(all.flatMap((subject) => subject.pages ?? []))
