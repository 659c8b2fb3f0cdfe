/** Opens the pages that can be reached from both the board and an assignment. */
import type { Reply } from '@/lib/http'
import { go } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import type { Task } from './record'

export type Pair = { item: Task; pitem: Task }

/** Creates a listener for the reply that a page returns. */
export const onChange = (refresh: () => unknown) => (reply?: Reply) => empty(reply?.data) || refresh()

export function openDetail(flag: string, pair: Pair, refresh: () => unknown) {
  go('taskdetail', {
    query: { action: `${flag}Task` },
    events: { uploadTaskData: onChange(refresh) },
    success: ({ eventChannel }) => eventChannel.emit('uploadTask', pair),
  })
}

export function viewTask(item: Task, pitem: Task) {
  go('taskitem', { success: ({ eventChannel }) => eventChannel.emit('viewTask', { item, pitem }) })
}
