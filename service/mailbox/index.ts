/*
 * Registers the mailbox with the service: its starting letters and the operations that work on
 * them.
 */
import type { Subject } from '../core/index.ts'
import type { Suggestion } from './letters.ts'
import { electronicSuggest } from './operations.ts'
import { seedSuggestions } from './seed.ts'

export const mailbox: Subject<{ letters: Suggestion[] }> = {
  seed: (school) => ({ letters: seedSuggestions(school) }),
  operations: [electronicSuggest],
}
