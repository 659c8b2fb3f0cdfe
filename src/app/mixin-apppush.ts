import type { pagesConfig } from '@/config/routes'
import type { ScanResult } from '@/runtime/media'
import type { NetReply } from '@/runtime/net'
import type { Open } from '@/store'

/** What a notification carries: the page that its tap opens, and that page's fields. */
export interface PushPayload extends Open {
  page?: string
}

export interface LocalNotice extends Open {
  title?: string
  content?: string
  payload?: PushPayload
  /** False: the notification before stays. */
  cover?: boolean
}

/** What every sign-in request says about the device. */
export interface SignInFacts extends Open {
  os: string
  brand: string
  model: string
  version: string
  type: string
}

export interface PushServices {
  /** Rejects where no push service knows this device. */
  getPushid(): Promise<string>
  /** Rejects "content is empty" when there is nothing to read. */
  createPushMessage(options?: LocalNotice, payload?: PushPayload): Promise<void>
  scanCode(): Promise<ScanResult>
  scan(): Promise<ScanResult>
  /** A typed web address in its full form; '' for what is none. */
  getUrl(text?: string): string
  /** Resolves when the address answers, however slowly. */
  getUrlable(url?: string): Promise<NetReply | undefined>
  getSystem<T extends object>(record?: T): T & SignInFacts
  /** Shows or hides the tabs of the lessons and the contacts. */
  setTabBarItem(show?: unknown, delay?: number): Promise<void>
  /** Whether those two tabs take badges. */
  getTabshow(): boolean
  getPages(flat?: false): typeof pagesConfig
  getPages(flat: true): { path: string; title: string }[]
  /** The messaging platform's app is installed. */
  getWeixin(): boolean
}

declare module './app' {
  interface App extends PushServices {}
}
