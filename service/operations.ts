import { base } from './base.ts'
import { chat } from './chat.ts'
import { electronicBureauNotice } from './electronic-bureau-notice.ts'
import { electronicCheck } from './electronic-check.ts'
import { electronicCircle } from './electronic-circle.ts'
import { electronicClockin } from './electronic-clockin.ts'
import { electronicNotice } from './electronic-notice.ts'
import { message } from './message.ts'
import type { Family, Operation } from './operation.ts'
import { unitMember } from './unit-member.ts'

/** One line a module family. */
const families: Family[] = [
  base,
  chat,
  electronicBureauNotice,
  electronicCheck,
  electronicCircle,
  electronicClockin,
  electronicNotice,
  message,
  unitMember,
]

export const operations = new Map<string, Operation>(families.flatMap((family) => Object.entries(family)))
