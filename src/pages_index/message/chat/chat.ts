/** What a chat page shows: one conversation, and the one behind it while a private chat is open from a group. */
import { nextTick, shallowReactive, toRaw } from 'vue'
import type { App } from '@/app/app'
import type { ChatTarget } from '@/app/chat-target'
import { loading } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import { clock, type Timer } from '@/runtime/clock'
import { feedback } from '@/runtime/feedback'
import { $uStore, state, type Open } from '@/store'
import type { History } from './history'
import type { ChatItem } from './item'
import { Thread } from './thread'

/** How long leaving waits for the read report; on a slow network the request goes on by itself. */
const REPORT_PATIENCE = 300
/** In ms; doubles with each failure. */
const FIRST_RETRY_TIME = 5000
const LONGEST_RETRY_TIME = 120_000

export class Chat {
  thread: Thread
  /** The private chat while its group is shown, or the group while the private chat is. */
  toArr?: Thread
  isVisible = false
  isClosed = false
  awaitsPresence = true
  retryTime = FIRST_RETRY_TIME
  nextTry?: Timer

  constructor(
    readonly app: App,
    to: ChatTarget,
  ) {
    this.thread = new Thread(app, to)
    return shallowReactive(this)
  }

  get history(): History {
    return this.thread.history
  }

  get contentArr(): ChatItem[] {
    return this.history.contentArr
  }

  get threads(): Thread[] {
    return this.thread.to.id ? [this.thread, ...(this.toArr ? [this.toArr] : [])] : []
  }

  get getGroupPrivate(): boolean {
    return this.toArr?.to.type === 'group'
  }

  /** Makes the shown conversation the App's open one, also after another chat page lay above this one. */
  present(): void {
    if (!this.thread.to.id) return
    this.thread.isShown = this.isVisible
    $uStore('vuex_chat.to', this.thread.to)
    void this.thread.backSetRead()
  }

  show(): void {
    this.isVisible = true
    this.present()
  }

  hide(): void {
    this.isVisible = false
    this.thread.isShown = false
  }

  close(): void {
    this.isClosed = true
    clock.clearTimeout(this.nextTry)
    this.thread.isShown = false
    if (this.isVisible) void this.thread.backSetRead()
    // Whoever opens the next chat has stored its target already.
    if (toRaw(state.vuex_chat.to) === toRaw(this.thread.to)) $uStore('vuex_chat.to', {})
  }

  /** Fetches the newest messages: on opening, and after a break. On a bad line that takes several tries. */
  async catchUp(threads = this.threads): Promise<void> {
    clock.clearTimeout(this.nextTry)
    const results = await Promise.all(threads.map((thread) => thread.load()))
    clock.clearTimeout(this.nextTry)
    if (this.isClosed) return
    if (!results.includes(false)) {
      this.retryTime = FIRST_RETRY_TIME
      return
    }
    this.nextTry = clock.setTimeout(() => {
      // The return of the network leads here, too.
      if (state.vuex_device.netStatus === 2) void this.catchUp()
    }, this.retryTime)
    this.retryTime = Math.min(2 * this.retryTime, LONGEST_RETRY_TIME)
  }

  breakOff(): void {
    for (const thread of this.threads) thread.breakOff()
  }

  clear(id: string): void {
    for (const { to, lists } of this.threads) if (to.id === id) for (const list of lists) list.clear()
  }

  takePresence(presence: Open): void {
    const { to } = this.thread
    // An answer that names only others is to somebody else's question.
    const isForOthers = Object.keys(presence).length > 0 && !(to.id in presence)
    if (!this.awaitsPresence || to.type !== 'friend' || isForOthers) return
    this.awaitsPresence = false
    this.thread.offline = empty(presence[to.id])
  }

  openPrivate({ send: id, username, avatar }: Pick<ChatItem, 'send' | 'username' | 'avatar'>): void {
    if (this.thread.to.type !== 'group' || !id) return
    if (this.toArr?.to.id === id) return this.change(this.toArr)
    const thread = new Thread(this.app, { id, type: 'friend', username, avatar })
    this.change(thread)
    void this.catchUp([thread])
  }

  async backToGroup(): Promise<void> {
    await this.reportRead()
    if (this.toArr && this.getGroupPrivate) this.change(this.toArr)
  }

  private change(thread: Thread): void {
    if (thread.history.inited) {
      void loading('消息加载中...')
      void nextTick(feedback.hideLoading)
    }
    this.thread.isShown = false
    this.toArr = this.thread
    this.thread = thread
    this.present()
  }

  reportRead(): Promise<unknown> {
    const patience = new Promise<void>((resolve) => clock.setTimeout(resolve, REPORT_PATIENCE))
    return Promise.race([this.thread.backSetRead(), patience])
  }
}
