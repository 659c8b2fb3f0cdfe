import { base } from './base.ts'
import { chat } from './chat.ts'
import { electronicClockin } from './electronic-clockin.ts'
import { message } from './message.ts'
import type { Family, Operation } from './operation.ts'
import { unitMember } from './unit-member.ts'

/** One line a module family. */
const families: Family[] = [base, chat, electronicClockin, message, unitMember]

export const operations = new Map<string, Operation>(families.flatMap((family) => Object.entries(family)))
