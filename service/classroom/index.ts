import type { Subject } from '../core/index.ts'
import { courseParentes } from './operations.ts'
import type { Like } from './parents.ts'

/** Parents' likes and suggestions about a class's day. */
export const classroom: Subject<{ likes: Like[] }> = {
  seed: () => ({ likes: [] }),
  operations: [courseParentes],
}
