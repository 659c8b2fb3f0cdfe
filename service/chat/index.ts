import type { Subject } from '../core/index.ts'
import { chatOperations } from './operations.ts'
import { seedChat } from './seed.ts'
import type { ChatTables } from './seed.ts'

export const chat: Subject<ChatTables> = {
  seed: seedChat,
  operations: [chatOperations],
}
