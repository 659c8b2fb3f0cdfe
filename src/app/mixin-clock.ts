import type { Rule } from '@/common/clock-in'
import { $native } from '@/lib/native'
import { late } from '@/runtime/late'
import { state, type Open } from '@/store'
import { appService } from './app'

interface ClockService {
  /**
   * Runs the clock-in assistant once: it reminds the member to clock in, or does it for them. The callback gets today's
   * rule.
   */
  clockinIndex(callback?: (rule: Rule) => void): Promise<void>
  /** Stops the assistant, including its watch of the position. */
  clearWatch(): void
  /** Whether the phone's location service is on. */
  checkLocation(): boolean
  /** Opens the system's location settings. */
  openLocation(): void
  /** Converts a position's numbers to texts with this many decimals, in place. A zero stays a number. */
  getAccurace(fix?: object, decimals?: number): Open
}

declare module './app' {
  interface App extends ClockService {}
}

const MEASURES = ['latitude', 'longitude', 'lng', 'lat', 'accuracy', 'altitude']

const { assist } = late(() => import('./clock-assistant'))
let run: AbortController | undefined

export default appService<ClockService>({
  watch: {
    // Otherwise the assistant would continue, and clock in the next member who signs in.
    'vuex_user.userInfo.uniquecode': { handler: 'clearWatch', flush: 'sync' },
  },

  methods: {
    async clockinIndex(callback) {
      if (!state.vuex_user.clockable) return
      this.clearWatch()
      run = new AbortController()
      await assist(this, run.signal, callback).catch(() => undefined)
    },

    clearWatch: () => run?.abort(),

    checkLocation: () => $native.Permission.checkSystemEnableLocation(true),

    openLocation: () => $native.Permission.openSystemLocation(),

    getAccurace(fix = {}, decimals = 6) {
      for (const [field, value] of Object.entries(fix)) {
        if (value && MEASURES.includes(field)) Reflect.set(fix, field, Number(value).toFixed(decimals))
      }
      return Object.assign<object, Open>(fix, {})
    },
  },
})
