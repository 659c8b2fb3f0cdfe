/**
 * Asking for an SMS code, for the phone, password and registration pages.
 *
 *   <MobileField v-model="…" :hold-time="holdTime" :inited="inited" :ready="…" @ask="clickCode" />
 *
 *   if (this.mayRequestCode()) await this.requestCode(this.formData, params)
 *
 * Whoever leaves the browser to read the SMS may find the page reloaded: `onLoad` ends with `keepOverReload(formData)`.
 */
import { defineComponent } from 'vue'
import { api } from '@/lib/api'
import { cache } from '@/lib/cache'
import { succeeded, type Reply } from '@/lib/http'
import { formatTime } from '@/lib/time'
import { toast } from '@/lib/uniapi'
import { checkForm, toText } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { feedback } from '@/runtime/feedback'
import { pages } from '@/runtime/pages'

/** The states of `holdTime`. Larger values are the seconds until the next code can be requested. */
export const IDLE = -1
const REQUESTING = 0

const CODES_A_DAY = 4
const USUAL_INTERVAL = 600
const MESSAGE_TIME = 5000
const KEEPING_DELAY = 300

const REFUSALS = { spent: '今天短信验证已超3次,请明天再重置', waiting: '最近短信验证码仍然有效' }

interface CodeReply extends Reply {
  interval?: unknown
  key?: unknown
}

export function linkText(holdTime: number, inited: boolean): string {
  if (holdTime > IDLE) return `倒计时(${formatTime(holdTime)})`
  return inited ? '重新获取验证码' : '获取验证码'
}

export function hideKeyboard(): void {
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur()
}

/** Checks a mobile number, and toasts what is wrong with it. */
export function checkMobile(mobile: string): boolean {
  const isValid = checkForm(mobile, 'phone')
  if (!isValid) toast(mobile ? '无效手机号' : '手机号不能为空')
  return isValid
}

/** Shows that a code is being requested, until the reply arrives or the user leaves the page. */
export function whileSending<T>(reply: Promise<T>): Promise<T> {
  const hideLoading = feedback.loading({ title: '验证码发送中...', mask: true })
  // Not at once, or it would flicker when a second request follows.
  return reply.finally(() => clock.setTimeout(hideLoading, 0))
}

const secondsLeftToday = () => 3600 * (24 - new Date(clock.now()).getHours())

export const codeFlow = defineComponent({
  data: () => ({
    holdTime: IDLE,
    /** How many codes were requested today on this device, on all pages. */
    holdnum: 0,
    /** When the countdown ends, in ms. */
    holdUntil: 0,
    stopTimer: () => {},
  }),
  onLoad() {
    this.holdnum = Number(cache.get('holdnum')) || 0
  },
  methods: {
    /** Whether a code can be requested now. If not, a toast says why. */
    mayRequestCode({ spent, waiting } = REFUSALS): boolean {
      if (this.holdnum >= CODES_A_DAY) toast(spent)
      else if (this.holdTime > REQUESTING) toast(waiting)
      else if (this.holdTime === REQUESTING) toast('正在请求短信验证码')
      else return true
      return false
    },

    /** Requests a code, and stores its id in the form's `verify_id`. */
    async requestCode(form: { verify_id: string }, params: object) {
      this.holdTime = REQUESTING
      try {
        const reply: CodeReply = await whileSending(api.sendSms(params))
        const { msg, key, interval } = reply
        this.inited = true
        toast(msg, MESSAGE_TIME)
        if (!succeeded(reply)) return this.stopCountdown()
        this.holdnum += 1
        cache.add('holdnum', this.holdnum, this.holdnum === 1 ? secondsLeftToday() : undefined)
        form.verify_id = toText(key)
        this.startCountdown(Math.trunc(Number(interval)) || USUAL_INTERVAL)
      } catch (error) {
        toast(error instanceof Error ? error.message : error)
        this.stopCountdown()
      }
    },

    startCountdown(seconds: number) {
      this.stopTimer()
      this.holdTime = seconds
      this.holdUntil = clock.now() + seconds * 1000
      this.stopTimer = this.$every(() => {
        // By the clock, since phones stop the timer while their owner reads the SMS.
        this.holdTime = Math.min(this.holdTime - 1, Math.ceil((this.holdUntil - clock.now()) / 1000))
        if (this.holdTime < 0) this.stopCountdown()
      }, 1000)
    },

    stopCountdown() {
      this.stopTimer()
      this.holdTime = IDLE
      this.holdUntil = 0
    },

    /** Keeps the form after a reload, except passwords. If the page is opened again, it starts empty. */
    keepOverReload(form: Record<string, string>) {
      const { options } = this.$page
      const fields = Object.keys(form).filter((name) => !name.endsWith('pwd'))
      for (const name of fields) form[name] = options[name] ?? form[name]
      const secondsLeft = Math.ceil((Number(options.holdUntil) - clock.now()) / 1000)
      if (secondsLeft > 0) this.startCountdown(secondsLeft)

      const kept = () => ({
        ...options,
        ...Object.fromEntries(fields.map((name) => [name, form[name]])),
        holdUntil: this.holdUntil,
      })
      let stopWaiting = () => {}
      this.$watch(kept, () => {
        stopWaiting()
        stopWaiting = this.$later(() => pages.keepQuery(kept(), this.$page), KEEPING_DELAY)
      })
    },
  },
})
