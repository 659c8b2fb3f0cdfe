import { $base } from '@/config/base'
import { pagesConfig, routeTable } from '@/config/routes'
import { getSystem, vibrate } from '@/lib/uniapi'
import { clone, empty, toText } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { events } from '@/runtime/events'
import { media, type ScanResult } from '@/runtime/media'
import { pages } from '@/runtime/pages'
import { plugins } from '@/runtime/plugins'
import { push } from '@/runtime/push'
import { $uStore, state, type Open } from '@/store'
import { appService } from './app'
import { findAnswer, fullAddress } from './web-address'

declare module '@/runtime/events' {
  interface GlobalEvents {
    'set-tabbar-item': [visible: boolean]
  }
}

/** What a notification carries: the page that its tap opens, and that page's fields. */
export interface PushPayload extends Open {
  page?: string
}

interface LocalNotice {
  title?: string
  content?: string
  payload?: PushPayload
  /** False: the notification before stays. */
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
  /** Rejects where no push service knows this device. */
  getPushid(): Promise<string>
  /** Rejects "content is empty" when there is nothing to read. */
  createPushMessage(options?: LocalNotice, payload?: PushPayload): Promise<void>
  scanCode(): Promise<ScanResult>
  /** The same; the screens call this one. */
  scan(): Promise<ScanResult>
  /** A typed web address in its full form; '' for what is none. */
  getUrl(text?: string): string
  /** Resolves when the address answers, however slowly. */
  getUrlable(url?: string): Promise<Response | undefined>
  /** Adds what every sign-in request says about the device. */
  getSystem(record?: Open): SignInFacts
  /** Shows or hides the tabs of the lessons and the contacts. */
  setTabBarItem(show?: unknown, delay?: number): Promise<void>
  /** Brings those tabs in line with who is signed in, and fetches what they show. */
  _followTabs(): void
  /** The page configuration, or with `flat` every page's path and title. */
  getPages: typeof pageList
  messengerFound: boolean
  /** The messaging platform's app is installed. */
  getWeixin(): boolean
}

declare module './app' {
  interface App extends PushServices {}
}

export const CHAT_PAGE = '/pages_index/message/chat'

/** Lessons and contacts: they come and go together. */
const SOCIAL_TABS = [1, 3]

const RETRY_TIME = 1000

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
    // From the first frame on the bar shows the tabs that it will keep.
    'vuex_user.tabshow': {
      immediate: true,
      handler: (show: unknown) => void drawTabs(!empty(show)).catch(() => undefined),
    },
  },

  created() {
    // Asked in advance, since the sign-in page can't wait for the answer.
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
      // After a refusal the home page tries again.
      drawn.then(() => (show ? this.loginSocket(false) : undefined)).catch(() => undefined)
    },

    getPages: pageList,

    getWeixin() {
      return this.messengerFound
    },
  },
})
