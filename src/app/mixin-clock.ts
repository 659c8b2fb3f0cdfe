import { api } from '@/lib/api/start-up'
import { succeeded, type Paged } from '@/lib/http'
import { $native } from '@/lib/native'
import { date, getServerUnixTime } from '@/lib/time'
import { page } from '@/lib/uniapi'
import { empty, parse, toText } from '@/lib/utils'
import { $uStore, state, type Open } from '@/store'
import { appService } from './app'
import { CLOCK_PAGE } from './push-taps'

/** One time to clock in (the even ones) or out, with the window in which that counts. Times of day as "07:05". */
export interface ClockSlot extends Open {
  ontime?: string
  onstart?: string
  onend?: string
  downtime?: string
  downstart?: string
  downend?: string
  /** Which time was clocked; empty until then. */
  clockinfo?: string
}

export interface ClockService {
  /** The rule that the member clocks in by today; {} without one. */
  itemData: Open
  timeArr: ClockSlot[]
  getClockIndex: number
  /** Fetches that rule; the callback gets it. */
  clockinIndex(callback?: (rule: Open) => void): Promise<void>
  /** The slot that is due or comes next; -1 when the day is done. */
  calcClockIndex(): number
  /** The phone's location service is switched on. */
  checkLocation(): boolean
  /** Opens the system's location settings. */
  openLocation(): void
  /** Turns a fix's coordinates into texts with so many decimals, in place. Zero stays a number. */
  getAccurace(fix?: object, decimals?: number): Open
  /** Reminds of clocking in; the same words once a day. */
  clockMessage(content: string, notify?: boolean, title?: string): void
}

declare module './app' {
  interface App extends ClockService {}
}

const MEASURES = ['latitude', 'longitude', 'lng', 'lat', 'accuracy', 'altitude']

function slotsOf(times: unknown): ClockSlot[] {
  return parse<Required<ClockSlot>[]>(times, []).flatMap((period) => [
    { ontime: period.ontime, onstart: period.onstart, onend: period.onend },
    { downtime: period.downtime, downstart: period.downstart, downend: period.downend },
  ])
}

export default appService<Omit<ClockService, 'itemData' | 'timeArr' | 'getClockIndex'>>({
  data: () => ({ itemData: {}, timeArr: [], getClockIndex: -1 }),

  methods: {
    async clockinIndex(callback) {
      const { clockable, userInfo } = state.vuex_user
      if (!clockable || !userInfo || empty(userInfo) || page(CLOCK_PAGE)) return
      const reply = await api.clockinIndex<Paged>({
        school_id: userInfo.school_id,
        memcode: userInfo.uniquecode,
        clocktime: getServerUnixTime(),
      })
      const [rule] = succeeded(reply) ? (reply.data.rows ?? []) : []
      this.itemData = rule ?? {}
      this.timeArr = slotsOf(rule?.times)
      this.calcClockIndex()
      if (rule) callback?.(rule)
    },

    calcClockIndex() {
      const now = date('hh:ii')
      this.getClockIndex = this.timeArr.findIndex((slot) => {
        const isOpen = now < toText(slot.onend ?? slot.downend)
        if (!slot.clockinfo && !isOpen) Object.assign(slot, { detail: '未打卡', status: 0 })
        return !slot.clockinfo && isOpen
      })
      return this.getClockIndex
    },

    checkLocation: () => $native.Permission.checkSystemEnableLocation(true),

    openLocation: () => $native.Permission.openSystemLocation(),

    getAccurace(fix = {}, decimals = 6) {
      for (const [field, value] of Object.entries(fix)) {
        if (value && MEASURES.includes(field)) Reflect.set(fix, field, Number(value).toFixed(decimals))
      }
      return Object.assign<object, Open>(fix, {})
    },

    clockMessage(content, notify = true, title = '打卡提示') {
      const payload = { page: CLOCK_PAGE, datetime: date('yy-mm-dd') }
      const last = parse<{ content?: string; payload?: Open }>(state.vuex_user.clockmessage, {})
      const isKnown = last.content === content && last.payload?.datetime === payload.datetime
      if (isKnown || page(CLOCK_PAGE)) return
      $uStore('vuex_user.clockmessage', { content, title, payload })
      if (notify) this.createPushMessage({ title, content }, payload).catch(() => undefined)
    },
  },
})
