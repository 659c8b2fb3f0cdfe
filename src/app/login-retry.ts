import { clock, type Timer } from '@/runtime/clock'
import { $uStore, state } from '@/store'
import type { App } from './app'

const FIRST_WAIT = 3000
const LONGEST_WAIT = 60_000
const BANNER = '通信服务器异常,重连中...'

let wait = FIRST_WAIT
let timer: Timer | undefined

/** Whether the user already sees a message that the socket's login failed. */
export const isRefusalShown = () => state.vuex_device.socket !== 1

export function showRefusal(): void {
  $uStore('vuex_device.socket', -1)
  $uStore('vuex_device.errMsg', BANNER)
}

/** Repeats the socket's login after increasing delays. Without it, the connection receives nothing. */
export function retryLogin(app: App): void {
  clock.clearTimeout(timer)
  timer = clock.setTimeout(() => {
    // A new connection logs in by itself.
    if (!app.$socket.socketStart) return
    // Loading the lists also confirms the login, and brings what was missed.
    void (app._isListComing() ? app._loginConnection() : app.loginSocket())
  }, wait)
  wait = Math.min(2 * wait, LONGEST_WAIT)
}

/** Stops repeating the login, as it succeeded or is no longer needed. */
export function endLoginRetries(app: App): void {
  clock.clearTimeout(timer)
  wait = FIRST_WAIT
  if (!app.$socket.socketStart || !isRefusalShown()) return
  $uStore('vuex_device.socket', 1)
  $uStore('vuex_device.errMsg', '')
}
