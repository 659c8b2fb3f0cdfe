import { $base } from '@/config/base'
import { child } from '@/lib/rows'
import { getSystem, mustSignIn, page } from '@/lib/uniapi'
import { empty, parse, toText } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { feedback } from '@/runtime/feedback'
import { pages } from '@/runtime/pages'
import { push, type PushMessage } from '@/runtime/push'
import { $uStore, state, type Open } from '@/store'
import { appService } from './app'
import { CHAT_PAGE, isChatOpen, type PushPayload } from './mixin-apppush'
import { hasCredentials } from './sign-in'

interface PushTaps {
  /** Registers the device with the push service, and listens for notifications. */
  _startPush(): Promise<void>
  /** Called for every notification that arrives or is tapped. */
  pushMessage(message: PushMessage): void
  /** Opens the page named in a notification. For a chat, waits until the member is signed in. */
  pushChatMessage(payload: PushPayload, retry?: boolean): void
  /** Returns false if the member isn't signed in yet. */
  _openPushedChat(payload: PushPayload): boolean
}

declare module './app' {
  interface App extends PushTaps {}
}

const UNDERWAY = { title: '跳转中...', mask: true, ofApp: true }

function open(url: string, query: Open = {}): void {
  pages.navigateTo({ url, query, complete: feedback.loading(UNDERWAY) }).catch(() => undefined)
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

    pushMessage({ type, data }) {
      const payload = parse<PushPayload>(data.payload, {})
      if (type !== 'click' || empty(payload.page)) return
      // Close what covers the page, such as a picture, since the right page may already be open.
      pages.uncover()
      this.pushChatMessage(payload)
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
      const { vuex_user: user } = state
      if (empty(user.userInfo) && !hasCredentials(user)) return void (retry || mustSignIn())
      const [route] = toText(payload.page).split('?')
      if (route !== CHAT_PAGE) return void (page(route) || open(route))
      if (this._openPushedChat(payload) || tap.pushretry > $base.pushretry) return
      feedback.loading(UNDERWAY)
      tap.pushtimer = clock.setTimeout(() => this.pushChatMessage(payload, true), $base.pushretryTime)
    },

    _openPushedChat(payload) {
      const target = this.getChatTo(child(payload, 'page', 'except'))
      // Below another page, nobody reads it.
      if (!target || (page(CHAT_PAGE) && isChatOpen(target.id))) return true
      if (empty(state.vuex_user.userInfo) || empty(state.vuex_chat.mine)) return false
      $uStore('vuex_chat.to', target)
      open(CHAT_PAGE, { id: target.id, username: toText(payload.username) })
      return true
    },
  },
})
