import { clock, type Timer } from '@/runtime/clock'
import { $uStore, state } from '@/store'
import type { App } from './app'

const FIRST_WAIT = 3000
const LONGEST_WAIT = 60_000
const BANNER = '通信服务器异常,重连中...'

let wait = FIRST_WAIT
let timer: Timer | undefined

/** Whether the member has seen the message that the socket is open but not logged in. */
export const isRefusalShown = () => state.vuex_device.socket !== 1

export function showRefusal(): void {
  $uStore('vuex_device.socket', -1)
  $uStore('vuex_device.errMsg', BANNER)
}

/** A connection whose login was refused receives nothing, so the login is repeated after a growing wait. */
export function retryLogin(app: App): void {
  clock.clearTimeout(timer)
  timer = clock.setTimeout(() => {
    // A new connection logs in when it is greeted.
    if (!app.$socket.socketStart) return
    // The request for the lists vouches for the login, and brings what was missed.
    void (app._isListComing() ? app._loginConnection() : app.loginSocket())
  }, wait)
  wait = Math.min(2 * wait, LONGEST_WAIT)
}

/** The login went through, or is no longer wanted. */
export function endLoginRetries(app: App): void {
  clock.clearTimeout(timer)
  wait = FIRST_WAIT
  if (!app.$socket.socketStart || !isRefusalShown()) return
  $uStore('vuex_device.socket', 1)
  $uStore('vuex_device.errMsg', '')
}
