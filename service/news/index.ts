import type { Subject } from '../core/index.ts'
import { electronicBureauNotice } from './bureau-notices.ts'
import { electronicCheck } from './checks.ts'
import { electronicCircle } from './circle.ts'
import { electronicNotice } from './notices.ts'
import { seedNews } from './seed.ts'
import type { NewsTables } from './seed.ts'

export const news: Subject<NewsTables> = {
  seed: seedNews,
  operations: [electronicBureauNotice, electronicCheck, electronicCircle, electronicNotice],
}
