import { watch } from 'vue'
import type { SocketClient } from '@/lib/socket'
import { modal, toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import { clock, type Timer } from '@/runtime/clock'
import { events } from '@/runtime/events'
import { state, type Open } from '@/store'

/** The page that probes a terminal. */
export interface Asker {
  $socket: Pick<SocketClient, 'online' | 'cmd'>
  /** Failed probes since the last one that was sent. */
  errornum: number
}

const ASK_AGAIN_TIME = 1500
const MOST_RETRIES = 3

/** Cancels the previous scan's action. */
let giveUp = () => {}

/**
 * Checks that the terminal is online, then sends it the sign-in data. The reply may come much later, after a reconnect,
 * and is ignored if another member has signed in.
 */
export function signInAt(page: Asker, clientid: string, data: Open): void {
  giveUp()
  let timer: Timer | undefined
  let isOver = false
  const stopListening = events.once('online-message', (answer: Open) => {
    stop()
    void greet(page, clientid, data, answer)
  })
  const stopWatching = watch(memberCode, () => stop(), { flush: 'sync' })
  const stop = () => {
    isOver = true
    stopListening()
    stopWatching()
    clock.clearTimeout(timer)
  }
  giveUp = stop

  const ask = async () => {
    try {
      await page.$socket.online(clientid)
      page.errornum = 0
    } catch {
      if (isOver) return
      if (page.errornum > MOST_RETRIES) return toast('服务异常，请稍后再试')
      page.errornum++
      timer = clock.setTimeout(() => void ask(), ASK_AGAIN_TIME)
    }
  }
  void ask()
}

const memberCode = () => state.vuex_user.userInfo?.uniquecode

async function greet(page: Asker, clientid: string, data: Open, answer: Open): Promise<void> {
  if (empty(answer[clientid])) return toast('对方不在线')
  const member = memberCode()
  let wanted = data
  if (!empty(data.unitcode) && !empty(data.classid)) {
    const { confirm } = await modal('同时登录班级?')
    if (!confirm) wanted = { unitcode: data.unitcode }
  }
  if (member !== memberCode()) return
  toast('扫码验证中...')
  void page.$socket.cmd({ mid: clientid, type: 'cmdMessage', data: wanted })
}
