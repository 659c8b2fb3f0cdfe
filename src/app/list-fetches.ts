/**
 * Decides when to load the contact book and the conversations: once for each socket connection, which then reports
 * every change. In a large school they have 6 MB.
 */
import { ref } from 'vue'
import { currentMember, succeeded } from '@/lib/http'
import { empty } from '@/lib/utils'
import { clock, type Timer } from '@/runtime/clock'
import { state } from '@/store'
import { isExpired } from '@/store/member'
import type { App } from './app'

/** In ms. At the start, the socket's greeting and the network check arrive within this time, and share one request. */
const START_TIME = 2500
/** In ms. Without a socket connection, changes aren't reported, so the lists count as outdated after this time. */
const LONGEST_BREAK = 120_000
/** In ms. The delay doubles with each failure. */
const FIRST_RETRY_TIME = 10_000
/** In ms. Changes that are less than this apart belong to the same burst. */
const BURST_TIME = 2000

const never = { member: '', clientid: '', at: 0, outdatedAt: 0 }

/**
 * The last request: for which member, on which connection, and when. `outdatedAt` is 0 if the connection reports
 * changes.
 */
let latest = never
let next: Timer | undefined
let retryTime = FIRST_RETRY_TIME
const bursts = new WeakMap<App, Timer>()

/** False if the last request has ended, and the next one isn't due yet. */
const isExpected = ref(true)

/**
 * Whether the contact book is there, for the `record` of a `qor-page` that shows nothing without it. Guests have none to
 * wait for.
 */
export function bookState(): '' | 'loading' | 'failed' {
  const { uniquecode, guest } = state.vuex_user.userInfo ?? {}
  if (!uniquecode || Number(guest) || !empty(state.vuex_contact)) return ''
  return isExpected.value ? 'loading' : 'failed'
}

/** Marks the lists as outdated: changes may have been missed, although the connection is the same. */
export function outdateLists(): void {
  latest = never
}

function fetchLists(app: App): void {
  clock.clearTimeout(next)
  const { clientid } = state.vuex_device
  const at = clock.now()
  const own = { member: currentMember(), clientid, at, outdatedAt: clientid ? 0 : at + LONGEST_BREAK }
  latest = own
  void app.getMsgList({}, (reply) => {
    if (latest !== own) return
    isExpected.value = false
    if (succeeded(reply)) retryTime = FIRST_RETRY_TIME
    else retryLater(app)
  })
}

function retryLater(app: App): void {
  outdateLists()
  clock.clearTimeout(next)
  next = clock.setTimeout(() => {
    // If the network is down, its return triggers a sign-in, which loads the lists as well.
    if (state.vuex_device.netStatus === 2 && !isExpired(state.vuex_user)) void app.loginSocket(false)
  }, retryTime)
  retryTime = Math.min(2 * retryTime, LONGEST_BREAK)
}

let nextSchool: Timer | undefined
let schoolRetryTime = FIRST_RETRY_TIME

/** Loads the school and its lists, such as the types of leave, again if the first request failed. */
export function followSchool(app: App, isMissing: boolean): void {
  clock.clearTimeout(nextSchool)
  if (!isMissing) schoolRetryTime = FIRST_RETRY_TIME
  else {
    nextSchool = clock.setTimeout(() => {
      if (state.vuex_device.netStatus === 2) void app.getSchool()
      else followSchool(app, true)
    }, schoolRetryTime)
    schoolRetryTime = Math.min(2 * schoolRetryTime, LONGEST_BREAK)
  }
}

/** How long loading can wait, in ms; undefined if the lists are up to date or being loaded. */
function waitingTime(app: App, renew: boolean): number | undefined {
  const { clientid } = state.vuex_device
  const now = clock.now()
  // Before the first connection, wait for the socket's greeting, which calls this again.
  if (latest.member !== currentMember()) return clientid ? 0 : START_TIME
  if (clientid && clientid !== latest.clientid) return 0
  if (renew) return now - latest.at < START_TIME || app._isListComing() ? undefined : 0
  if (clientid) return undefined
  latest.outdatedAt ||= now + LONGEST_BREAK
  return Math.max(START_TIME, latest.outdatedAt - now)
}

/** Loads the lists and unread notices as soon as they may be outdated, or immediately with `renew`. */
export function followLists(app: App, renew: boolean): void {
  const wait = waitingTime(app, renew)
  if (wait === undefined) return
  isExpected.value = true
  const fetch = () => {
    // `followLists` is called again at the end of the sign-in.
    if (app.logining) return
    fetchLists(app)
    void app.getNoticeList({}, true)
  }
  clock.clearTimeout(next)
  if (wait) next = clock.setTimeout(fetch, wait)
  else fetch()
}

/** Loads the lists after a change, and once more after a burst of them: an import reports every student. */
export function refreshLists(app: App): void {
  const isFirst = !bursts.has(app)
  clock.clearTimeout(bursts.get(app))
  const end = () => {
    bursts.delete(app)
    if (!isFirst) fetchLists(app)
  }
  bursts.set(app, clock.setTimeout(end, BURST_TIME))
  if (isFirst) fetchLists(app)
}
