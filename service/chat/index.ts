/*
 * Puts together the chat's seed and operations, and decides by class who can read a message.
 */
import type { Subject } from '../core/index.ts'
import { groupOperations } from './groups.ts'
import { chatOperations } from './operations.ts'
import { placeOperations } from './places.ts'
import { MAIL } from './rights.ts'
import { seedChat } from './seed.ts'
import type { ChatTables } from './seed.ts'

export const chat: Subject<ChatTables> = {
  seed: seedChat,
  operations: [chatOperations, groupOperations, placeOperations],
  readers: {
    // A mail isn't open to the whole class, so being in it isn't enough.
    messages: ({ toId, msg }, { classes }) => msg !== MAIL && classes.some(({ fromid }) => fromid === toId),
  },
}
