import { $base } from '@/config/base'
import { pagesConfig, routeTable } from '@/config/routes'
import { getSystem, vibrate } from '@/lib/uniapi'
import { clone, empty, toText } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { events } from '@/runtime/events'
import { late } from '@/runtime/late'
import { media, type ScanResult } from '@/runtime/media'
import { pages } from '@/runtime/pages'
import { plugins } from '@/runtime/plugins'
import { push } from '@/runtime/push'
import { $uStore, state, type Open } from '@/store'
import { appService } from './app'
import { fullAddress } from './web-address'

declare module '@/runtime/events' {
  interface GlobalEvents {
    'set-tabbar-item': [visible: boolean]
  }
}

/** The data of a notification: the page that a tap opens, and that page's fields. */
export interface PushPayload extends Open {
  page?: string
}

interface LocalNotice {
  title?: string
  content?: string
  payload?: PushPayload
  /** Set to false to keep the previous notification. */
  cover?: boolean
}

interface SignInFacts extends Open {
  os: string
  brand: string
  model: string
  version: string
  type: string
}

interface PushServices {
  /** The device's id at the push service. Rejects if there is none. */
  getPushid(): Promise<string>
  /** Shows a local notification. Rejects with "content is empty" if it has no text. */
  createPushMessage(options?: LocalNotice, payload?: PushPayload): Promise<void>
  scanCode(): Promise<ScanResult>
  /** The same as `scanCode`. Screens call this one. */
  scan(): Promise<ScanResult>
  /** Completes a web address that somebody typed; '' if it isn't one. */
  getUrl(text?: string): string
  /** Resolves if the address answers, however slowly. */
  getUrlable(url?: string): Promise<Response | undefined>
  /** Adds the facts about the device that every sign-in request includes. */
  getSystem(record?: Open): SignInFacts
  /** Shows or hides the lessons and contacts tabs. */
  setTabBarItem(show?: unknown, delay?: number): Promise<void>
  /** Updates these tabs for the signed-in member, and loads their content. */
  _followTabs(): void
  /** Returns the page configuration, or with `flat` the path and title of every page. */
  getPages: typeof pageList
  messengerFound: boolean
  /** Whether the messaging platform's app is installed. */
  getWeixin(): boolean
}

declare module './app' {
  interface App extends PushServices {}
}

export const CHAT_PAGE = '/pages_index/message/chat'

/** Whether a chat's page is open: it may have failed to open after its partner was stored. */
export const isChatOpen = (id: string): boolean =>
  toText(state.vuex_chat.to?.id) === id && pages.stack().some(({ route }) => `/${route}` === CHAT_PAGE)

/** The positions of the lessons and contacts tabs, which are shown or hidden together. */
const SOCIAL_TABS = [1, 3]

const RETRY_TIME = 1000

const { findAnswer } = late(() => import('./extras'))

async function drawTabs(visible: boolean): Promise<void> {
  await Promise.all(SOCIAL_TABS.map((index) => pages.tabBar.setItem({ index, visible })))
}

async function hasMessenger(): Promise<boolean> {
  return (await plugins.messenger()?.isInstalled())?.installed ?? false
}

function pageList(flat?: false): typeof pagesConfig
function pageList(flat: true): { path: string; title: string }[]
function pageList(flat = false): unknown {
  if (!flat) return pagesConfig
  return routeTable.map(({ path, titleText = '' }) => ({ path: `/${path}`, title: titleText }))
}

async function readCode(): Promise<ScanResult> {
  return media.scanCode().catch((error: { errMsg: string }) => {
    throw error.errMsg.endsWith('cancel') ? '用户取消扫码' : error
  })
}

function withContent(code: ScanResult): ScanResult {
  if (!code.result) throw '二维码内容为空'
  return code
}

export default appService<Omit<PushServices, 'messengerFound'>>({
  data: () => ({ messengerFound: false }),

  watch: {
    // Immediately, so that the tab bar has the right tabs from the first frame on.
    'vuex_user.tabshow': {
      immediate: true,
      handler: (show: unknown) => void drawTabs(!empty(show)).catch(() => undefined),
    },
  },

  created() {
    // Check it in advance, since the sign-in page needs the result synchronously.
    void hasMessenger().then((found) => (this.messengerFound = found))
  },

  methods: {
    getPushid: () => push.clientId(),

    async createPushMessage(options = {}, payload = {}) {
      const notice = { ...options }
      if (!empty(payload)) {
        if (payload.page === CHAT_PAGE) {
          notice.content = this.getMsglistContent(payload.content, Number(payload.msg), payload)
          notice.title = toText(payload.username) || notice.title
          notice.cover = false
        }
        notice.payload = clone(payload)
      }
      const { content } = notice
      if (!content) throw 'content is empty'
      await push.notify({ ...notice, content })
    },

    async scanCode() {
      const code = await readCode()
      vibrate('heavy', true)
      return withContent(code)
    },

    async scan() {
      const code = withContent(await readCode())
      vibrate('heavy', true)
      return { ...code, errMsg: 'ok' }
    },

    getUrl: (text = '') => fullAddress(text),

    async getUrlable(url = '') {
      if (!url) throw 'url is empty'
      return findAnswer(url)
    },

    getSystem(record = {}) {
      const { osName, deviceBrand, deviceModel, appWgtVersion, appVersion } = getSystem()
      return Object.assign(record, {
        os: osName,
        brand: deviceBrand,
        model: deviceModel,
        version: appWgtVersion || appVersion,
        type: state.vuex_device.from,
      })
    },

    async setTabBarItem(show = true, delay = RETRY_TIME) {
      const visible = !empty(show)
      $uStore('vuex_user.tabshow', visible ? 1 : 0)
      try {
        await drawTabs(visible)
      } catch (error) {
        clock.setTimeout(() => events.emit('set-tabbar-item', visible), delay)
        throw error
      }
    },

    _followTabs() {
      const { vuex_user: user, vuex_device: device } = state
      const { uniquecode, guest } = user.userInfo ?? {}
      const isMember = Boolean(uniquecode) && uniquecode !== $base.testnick && Number(guest) !== 1
      const show = isMember && !device.marketing
      if (show === !empty(user.tabshow)) return
      const drawn = this.setTabBarItem(show)
      // If loading failed, the home page tries again.
      drawn.then(() => (show ? this.loginSocket(false) : undefined)).catch(() => undefined)
    },

    getPages: pageList,

    getWeixin() {
      return this.messengerFound
    },
  },
})
