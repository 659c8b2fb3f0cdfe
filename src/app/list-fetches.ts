/**
 * When address book and conversations are fetched: once for each connection, which then tells of every change. A big
 * school's have 6 MB.
 */
import { currentMember, succeeded } from '@/lib/http'
import { clock, type Timer } from '@/runtime/clock'
import { state } from '@/store'
import { isExpired } from '@/store/member'
import type { App } from './app'

/** In ms. Greeting and probe come in any order within it, and one fetch serves both. */
const START_TIME = 2500
/** In ms. Without a connection nobody tells of changes. */
const LONGEST_BREAK = 120_000
/** In ms; doubles with each failure. */
const FIRST_RETRY_TIME = 10_000
/** In ms: changes that follow each other no slower than this belong to one burst. */
const BURST_TIME = 2000

const never = { member: '', clientid: '', at: 0, outdatedAt: 0 }

/** For whom they were last fetched, on which connection, and when (ms); 0: the connection tells of every change. */
let latest = never
let next: Timer | undefined
let retryTime = FIRST_RETRY_TIME
const bursts = new WeakMap<App, Timer>()

/** Changes may have been missed, though the connection is the same. */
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
    if (succeeded(reply)) retryTime = FIRST_RETRY_TIME
    else retryLater(app)
  })
}

function retryLater(app: App): void {
  outdateLists()
  clock.clearTimeout(next)
  next = clock.setTimeout(() => {
    // The return of the network leads to a sign-in, and that here.
    if (state.vuex_device.netStatus === 2 && !isExpired(state.vuex_user)) void app.loginSocket(false)
  }, retryTime)
  retryTime = Math.min(2 * retryTime, LONGEST_BREAK)
}

let nextSchool: Timer | undefined
let schoolRetryTime = FIRST_RETRY_TIME

/** The school's lists, such as its kinds of leave, come once. Missing after a failure, they are asked for again. */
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

/** How long they can wait (ms); undefined if they are up to date, or coming. */
function waitingTime(app: App, renew: boolean): number | undefined {
  const { clientid } = state.vuex_device
  const now = clock.now()
  // The greeting leads here again.
  if (latest.member !== currentMember()) return clientid ? 0 : START_TIME
  if (clientid && clientid !== latest.clientid) return 0
  if (renew) return now - latest.at < START_TIME || app._isListComing() ? undefined : 0
  if (clientid) return undefined
  latest.outdatedAt ||= now + LONGEST_BREAK
  return Math.max(START_TIME, latest.outdatedAt - now)
}

/** Fetches them, with the unread notices, as soon as they may be outdated; with `renew` in any case. */
export function followLists(app: App, renew: boolean): void {
  const wait = waitingTime(app, renew)
  if (wait === undefined) return
  const fetch = () => {
    // The end of the sign-in leads here again.
    if (app.logining) return
    fetchLists(app)
    void app.getNoticeList({}, true)
  }
  clock.clearTimeout(next)
  if (wait) next = clock.setTimeout(fetch, wait)
  else fetch()
}

/** Something has changed: fetches them now, and once more after a burst, since an import tells of each pupil. */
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
