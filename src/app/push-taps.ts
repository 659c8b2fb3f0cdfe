import { $base } from '@/config/base'
import { child } from '@/lib/rows'
import { getSystem, page } from '@/lib/uniapi'
import { empty, parse, toText } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { events } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import { pages } from '@/runtime/pages'
import { push, type PushMessage } from '@/runtime/push'
import { $uStore, state, type Open } from '@/store'
import { appService } from './app'
import { CHAT_PAGE, type PushPayload } from './mixin-apppush'
import { hasCredentials } from './sign-in'

declare module '@/runtime/events' {
  interface GlobalEvents {
    'push-message': [message: PushMessage]
  }
}

interface PushTaps {
  /** Registers the device with the push service, and listens for notifications. */
  _startPush(): Promise<void>
  /** Called for every notification that arrives or is tapped. */
  pushMessage(message: PushMessage): void
  /** Opens the page named in a notification. For a chat, waits until the member is signed in. */
  pushChatMessage(payload: PushPayload, retry?: boolean): void
  _openPushedChat(payload: PushPayload): void
}

declare module './app' {
  interface App extends PushTaps {}
}

export const CLOCK_PAGE = '/pages_work/clock/index'
const UNDERWAY = { title: '跳转中...', mask: true, ofApp: true }

/** Whether a chat is open and visible, or about to open. Below another page, nobody reads it. */
export function isChatOpen(id: string): boolean {
  const isBelow = pages.stack().some(({ route }) => `/${route}` === CHAT_PAGE) && !page(CHAT_PAGE)
  return state.vuex_chat.to?.id === id && !isBelow
}

function open(url: string, query: Open = {}): void {
  pages.navigateTo({ url, query, complete: () => feedback.hideLoading() }).catch(() => undefined)
}

export default appService<PushTaps>({
  methods: {
    async _startPush() {
      if (getSystem('android') && !(await this.isPrivacy(true))) return
      // Without it, taps on notifications only open the app.
      push.onMessage((message) => this.pushMessage(message)).catch(() => undefined)
      const pushid = await this.getPushid().catch(() => undefined)
      if (pushid) $uStore('vuex_user.pushid', pushid)
    },

    pushMessage(message) {
      const { type, data } = message
      const payload = parse<PushPayload>(data.payload, {})
      const isTapped = type === 'click' && !empty(payload)
      // Close what covers the page, such as a picture, since the right page may already be open.
      if (isTapped) pages.uncover()
      events.emit('push-message', message)
      if (isTapped) this.pushChatMessage(payload)
    },

    pushChatMessage(payload, retry = false) {
      const { globalData: tap } = this
      // Cancel the previous attempt, and hide its indicator, which covers the whole screen.
      if (tap.pushtimer) {
        clock.clearTimeout(tap.pushtimer)
        feedback.hideLoading()
      }
      tap.pushtimer = null
      tap.pushretry = retry ? tap.pushretry + 1 : 0
      if (tap.pushretry > $base.pushretry) return void (tap.pushretry = 0)
      if (empty(state.vuex_user.userInfo) && !hasCredentials(state.vuex_user)) return
      if (payload.page === CLOCK_PAGE && !page(CLOCK_PAGE)) {
        feedback.loading(UNDERWAY)
        open(CLOCK_PAGE)
      }
      if (payload.page === CHAT_PAGE) {
        feedback.loading(UNDERWAY)
        tap.pushtimer = clock.setTimeout(() => this._openPushedChat(payload), $base.pushretryTime)
      }
    },

    _openPushedChat(payload) {
      const partner = child(payload, 'page', 'except')
      const target = this.getChatTo(partner)
      const { vuex_user: user, vuex_chat: chat } = state
      const isOpen = target && isChatOpen(target.id)
      const isReady = target && partner.username && !empty(user.userInfo) && !empty(chat.mine)
      if (!isOpen && !isReady) return this.pushChatMessage(payload, true)
      Object.assign(this.globalData, { pushtimer: null, pushretry: 0 })
      if (isOpen) return feedback.hideLoading()
      $uStore('vuex_chat.to', target)
      open(CHAT_PAGE, { id: target.id, username: toText(partner.username) })
    },
  },
})
