import { watch } from 'vue'
import { deviceKindWords } from '@/config/device-kinds'
import type { SocketClient } from '@/lib/socket'
import { modal, toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import { clock, type Timer } from '@/runtime/clock'
import { events } from '@/runtime/events'
import { state, type Open } from '@/store'

/** The page that checks a terminal. */
export interface Asker {
  $socket: Pick<SocketClient, 'online' | 'cmd'>
  /** How often in a row checking a terminal has failed. */
  errornum: number
}

const ASK_AGAIN_TIME = 1500
const MOST_RETRIES = 3

/** Cancels what the previous scan has started. */
let giveUp = () => {}

/**
 * Checks that the terminal is online, then sends it the data for signing in. The reply may arrive much later, after a
 * reconnect. It is ignored if another member has signed in.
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
  const kind = answer[clientid]
  if (empty(kind)) return toast('对方不在线')
  // A classroom's screen is never a phone: such a code was made to steal passwords.
  if (kind === 'phone' && (data.pwd || data.tmppwd)) return toast('这是手机的二维码，没有发送密码')
  const member = memberCode()
  const wanted = await approved(data, String(kind))
  if (!wanted || member !== memberCode()) return
  toast('扫码验证中...')
  void page.$socket.cmd({ mid: clientid, type: 'cmdMessage', data: wanted })
}

/** The data that the user agrees to send; undefined if they don't want to send their password. */
async function approved(data: Open, kind: string): Promise<Open | undefined> {
  if (data.pwd) {
    const items = `账号“${data.username}”和密码${data.classid ? '，以及当前班级' : ''}`
    const target = `显示该二维码的${deviceKindWords[kind] ?? '设备'}`
    const { confirm } = await modal(
      '发送登录密码?',
      `${items}，将发送到${target}。请确认它是您要登录的屏幕。`,
    )
    return confirm ? data : undefined
  }
  if (empty(data.unitcode) || empty(data.classid)) return data
  const { confirm } = await modal('同时登录班级?')
  return confirm ? data : { unitcode: data.unitcode }
}
