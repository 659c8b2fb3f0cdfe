/** The state of a chat page: its conversation, and the group behind it if a private chat was opened from there. */
import { nextTick, shallowReactive, toRaw } from 'vue'
import type { App } from '@/app/app'
import type { ChatTarget } from '@/app/chat-target'
import { empty } from '@/lib/utils'
import { clock, type Timer } from '@/runtime/clock'
import { events } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import { $uStore, state, type Open } from '@/store'
import type { History } from './history'
import type { ChatItem } from './item'
import { Thread } from './thread'

declare module '@/runtime/events' {
  interface GlobalEvents {
    /** A chat page is covered or closed. */
    'chat-hidden': [threads: Thread[]]
  }
}

/**
 * In ms. How long the return to a group waits for the read position to be sent. After that, the request continues in the
 * background.
 */
const REPORT_PATIENCE = 300
/** In ms. The delay doubles with each failure. */
const FIRST_RETRY_TIME = 5000
const LONGEST_RETRY_TIME = 120_000

export class Chat {
  thread: Thread
  /** The conversation that isn't shown: the private chat, or the group from which it was opened. */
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

  /** Tells the App which chat is open. To be called again when another chat page that covered this one has closed. */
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
    events.emit('chat-hidden', this.threads)
  }

  /** Takes over the unsent text from another page with the same conversation: it may have been sent there. */
  takeDrafts(threads: Thread[]): void {
    for (const thread of this.threads) {
      const other = threads.find(({ to }) => to.id === thread.to.id)
      if (!other) continue
      thread.content = other.content
      thread.setMode(other.draweritemflag, other.drawerlock)
    }
  }

  close(): void {
    this.isClosed = true
    clock.clearTimeout(this.nextTry)
    if (this.isVisible) {
      this.hide()
      void this.thread.backSetRead()
    }
    // If another chat was opened from here, its data is already stored.
    if (toRaw(state.vuex_chat.to) === toRaw(this.thread.to)) $uStore('vuex_chat.to', {})
  }

  /** Loads the newest messages, when the page opens and after an outage. Retries on a bad network. */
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
      // If the network is down, its return calls this, too.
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
    // If the answer only contains other members, it belongs to another request.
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
    if (thread.history.inited) void nextTick(feedback.loading({ title: '消息加载中...', mask: true }))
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
