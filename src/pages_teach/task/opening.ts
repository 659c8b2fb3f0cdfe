/** The pages that both the board and the assignment view open. */
import type { Reply } from '@/lib/http'
import { go } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import type { Task } from './record'

export type Pair = { item: Task; pitem: Task }

/** A listener for a reply that a page hands back. */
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
