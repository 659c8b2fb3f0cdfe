import { empty, toText } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { events } from '@/runtime/events'
import type { Open } from '@/store'

/** The connection that was asked about, or all connections of a member; false if there are none. */
export type Presence = string | string[] | false

const PATIENCE = 8000

function presenceIn(answer: Open, asked: string): Presence {
  const there = answer[asked]
  if (empty(there)) return false
  return Array.isArray(there) ? there.map(toText) : asked
}

/** Waits for the service's answer about a connection or member. Answers to other requests are ignored. */
export function presenceOf(asked: string): Promise<Presence> {
  return new Promise((resolve, reject) => {
    const stop = events.on('online-message', (answer: Open) => {
      if (Object.keys(answer).length && !Object.hasOwn(answer, asked)) return
      end()
      resolve(presenceIn(answer, asked))
    })
    const timer = clock.setTimeout(() => {
      end()
      reject('检测异常')
    }, PATIENCE)
    const end = () => {
      stop()
      clock.clearTimeout(timer)
    }
  })
}
