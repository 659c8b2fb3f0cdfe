/*
 * Joins the starting messages and the message operations into one subject.
 */
import type { Subject } from '../core/index.ts'
import { message } from './operations.ts'
import { seedLetters } from './seed.ts'

export const messageCentre: Subject<void> = {
  seed: seedLetters,
  operations: [message],
}
