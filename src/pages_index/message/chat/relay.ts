/** The list of messages to forward: messages are copied or selected, then sent to the current conversation. */
import { shallowReactive } from 'vue'
import { confirm } from '@/common/dialogs'
import { toggled } from '@/common/list'
import { clipboard, toast } from '@/lib/uniapi'
import { clock, type Timer } from '@/runtime/clock'
import { $uStore, state } from '@/store'
import type { Chat } from './chat'
import { inMode } from './compose'
import { copyOf, isSameCopy, MOST_COPIES, readCopy, withCopy, type CopyItem } from './copies'
import type { ChatItem } from './item'
import { chatSend } from './outbox'

const RELAY_PAUSE = 500

function store(list: CopyItem[], done: string): void {
  $uStore('vuex_copy', list.slice(0, MOST_COPIES))
  toast(list.length > MOST_COPIES ? '转发数已20个' : done)
}

export class Relay {
  isOpen = false
  /** Whether messages are being selected for the list. `mutiArr` contains their ids. */
  mutiFlag = false
  mutiArr: string[] = []
  /** The messages selected for sending. */
  relayArr: CopyItem[] = []
  /** How many of them were sent. */
  relayIndex = 0
  /** The timer for sending the next one. */
  next?: Timer

  constructor(readonly chat: Chat) {
    return shallowReactive(this)
  }

  get copies(): CopyItem[] {
    return state.vuex_copy.map(readCopy)
  }

  async copy(item: ChatItem): Promise<void> {
    const entry = copyOf(item, this.chat.app.getMedia(item))
    const written = await clipboard(entry.text).catch(() => undefined)
    if (written === undefined) return toast('复制失败')
    store(withCopy(this.copies, entry), '复制成功')
  }

  startPicking(): void {
    const listed = this.copies.flatMap(({ cid }) => cid ?? [])
    this.mutiFlag = true
    this.mutiArr = listed.filter((cid) => this.chat.history.find(cid))
  }

  pick({ cid }: ChatItem): void {
    this.mutiArr = toggled(this.mutiArr, cid)
  }

  endPicking(): void {
    this.mutiFlag = false
    this.mutiArr = []
  }

  addPicked(): void {
    if (!this.mutiArr.length) return toast('请先选择消息')
    const { app, contentArr } = this.chat
    const picked = contentArr.filter(({ cid }) => this.mutiArr.includes(cid))
    const entries = picked.map((item) => ({ ...copyOf(item, app.getMedia(item)), cid: item.cid }))
    this.endPicking()
    store(entries.reduce(withCopy, this.copies), '成功加入转发列表')
  }

  remove(entry: CopyItem): void {
    if (this.next) return
    const others = (list: CopyItem[]) => list.filter((other) => !isSameCopy(other, entry))
    this.relayArr = others(this.relayArr)
    store(others(this.copies), '删除转发内容')
    if (!this.copies.length) this.isOpen = false
  }

  clear(): void {
    store([], '清空转发列表')
    this.end()
  }

  /** Selects a message. Not possible while sending, or messages could be left out or sent twice. */
  choose(entry: CopyItem): void {
    if (this.next) return
    const others = this.relayArr.filter((other) => !isSameCopy(other, entry))
    this.relayArr = others.length < this.relayArr.length ? others : [...others, entry]
  }

  /** Sends the selected messages or, after asking, all of them. */
  async send(): Promise<void> {
    if (this.next) return
    if (!this.relayArr.length) {
      if (!(await confirm('全部转发吗？')) || this.chat.isClosed) return this.end()
      // The newest is at the top, but the oldest has to be sent first.
      this.relayArr = this.copies.reverse()
    }
    this.sendNext()
  }

  private sendNext(): void {
    const { app, thread } = this.chat
    const entry = this.relayArr.at(this.relayIndex)
    if (!entry) {
      this.end()
      return toast('转发完成')
    }
    chatSend(app, thread.getCurcontent(inMode(entry, thread.draweritemflag)))
    this.relayIndex += 1
    this.next = clock.setTimeout(() => this.sendNext(), RELAY_PAUSE)
  }

  /** Leaving the conversation stops sending, so ask first. */
  async mayLeave(): Promise<boolean> {
    return !this.next || confirm('转发未完成,确定要退出?')
  }

  /** Closes the list, and stops sending. */
  end(): void {
    clock.clearTimeout(this.next)
    this.next = undefined
    this.relayArr = []
    this.relayIndex = 0
    this.isOpen = false
  }
}
