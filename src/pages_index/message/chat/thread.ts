/** A conversation on the chat page: its lists, read positions and unsent text. A private chat has its own. */
import { shallowReactive } from 'vue'
import type { App } from '@/app/app'
import { describeMessage } from '@/app/chat-kinds'
import { findGroup } from '@/app/chat-open'
import type { ChatTarget } from '@/app/chat-target'
import { isStudent } from '@/app/contact-book'
import { conversationId, whole, type ChatMessage } from '@/app/conversations'
import { isLater, messageId } from '@/app/message-id'
import { confirm } from '@/common/dialogs'
import { api } from '@/lib/api'
import { succeeded } from '@/lib/http'
import { split, trim, uuid } from '@/lib/str'
import { getServerUnixTime } from '@/lib/time'
import { toast } from '@/lib/uniapi'
import { empty, isRecord, toText } from '@/lib/utils'
import { state, type ChatIdentity, type Open } from '@/store'
import { changeEntry, findEntry, ownCode, removeEntry } from '../conversation'
import type { ComposeMode } from './compose'
import { REVOKE_TIME } from './copies'
import { ALL, History, newestOf, pageSize, UNREAD, type HistorySource } from './history'
import { isMail, isNotice, toItem, UPLOAD_FAILED, type ChatItem, type Content } from './item'
import { interruptedItems, ownItem, pendingItems, type Outgoing } from './outbox'
import { rolesIn, speakerName } from './roles'
import { readPosition, Roster, type Positions } from './roster'

/** Unsent text and its mode. Without the mode, a mail to one child could later be sent to the whole class. */
export type Draft = [] | [text: string, mode: ComposeMode, isLocked: boolean]

export class Thread {
  history: History
  /** The list without a filter, kept while a filter is selected. */
  kept?: History
  readids: Positions = {}
  /** The read position that was sent last. */
  startcid = ''
  unNotice: number
  offline = false
  /** When recalled messages were last removed, in seconds. */
  comparedAt = getServerUnixTime()
  /** The `uuid`s of messages that were stored without the socket, so that no echo has told their ids. */
  posted: string[] = []
  /** Whether the member can see the conversation. */
  isShown = false
  /** The text that is being written. */
  content = ''
  /** The kind of the next message. */
  draweritemflag: ComposeMode = ''
  /** Whether to keep the mode after sending. */
  drawerlock = false

  constructor(
    readonly app: App,
    readonly to: ChatTarget,
  ) {
    const thread = shallowReactive(this)
    this.unNotice = whole(findEntry(to.id)?.notice)
    this.history = new History(thread.source(), this.unNotice ? UNREAD : ALL)
    this.history.restore(pendingItems(app, to))
    void interruptedItems(app, this.mine, to).then((items) =>
      thread.lists.forEach((list) => list.restore(items)),
    )
    return thread
  }

  get draft(): Draft {
    const { content, draweritemflag, drawerlock } = this
    return content.trim() ? [content, draweritemflag, drawerlock] : []
  }

  set draft([text = '', mode = '', isLocked = false]: Draft) {
    this.content = text
    this.setMode(mode, isLocked)
  }

  get lists(): History[] {
    return this.kept ? [this.history, this.kept] : [this.history]
  }

  get roster(): Roster {
    return new Roster(ownCode(), this.to, findGroup(this.to.id), state.vuex_contact.parmem)
  }

  /** What the member can send here. */
  get roles(): ReturnType<typeof rolesIn> {
    return rolesIn(state.vuex_user.userInfo ?? {}, this.to, findGroup(this.to.id))
  }

  get mine(): ChatIdentity {
    const { mine } = state.vuex_chat
    const user = state.vuex_user.userInfo ?? {}
    return { ...mine, username: speakerName(toText(mine.username), user, findGroup(this.to.id)) }
  }

  source(): HistorySource {
    return {
      id: this.to.id,
      request: (params) =>
        api.getChatList<Open[]>({
          mid: ownCode(),
          sid: this.to.id,
          type: this.to.type,
          createtime: state.vuex_user.userInfo?.create_time || undefined,
          limit: pageSize(state.vuex_device.devInfo.windowHeight),
          mems: this.roster.groupCodes.join(),
          ...(params.flag === 'noread' && { notice: this.unNotice }),
          ...params,
        }),
      onNewest: ({ readids }) => {
        for (const [code, cid] of Object.entries(isRecord(readids) ? readids : {})) this.advance(code, cid)
        if (this.isShown) void this.backSetRead()
      },
    }
  }

  /** Loads the newest page of each list, and removes recalled messages. Returns false if one of that has failed. */
  async load(): Promise<boolean> {
    const [isCompared] = await Promise.all([this.removeRevoked(), ...this.lists.map((list) => list.load())])
    return isCompared && !this.lists.some(({ hasFailed }) => hasFailed)
  }

  /**
   * Removes messages that were recalled since the last time. The service doesn't say which, so those that are recent
   * enough are looked for, page by page.
   */
  async removeRevoked(): Promise<boolean> {
    const now = getServerUnixTime()
    const since = this.comparedAt - REVOKE_TIME[this.to.type]
    const posted = this.history.contentArr.filter(({ cid, uuid }) => !cid && this.posted.includes(uuid))
    const recent = this.lists.flatMap(({ loaded }) => loaded).filter(({ timestamp }) => timestamp > since)
    const missing = new Set(recent.map(({ cid }) => cid))
    const isBefore = (cid: string) => [...missing].some((other) => isLater(cid, other))
    const { request } = this.source()
    let span: { startid?: string; endid?: string } = {}
    for (let page = 1, hasMore = missing.size + posted.length > 0; hasMore; page++) {
      const reply = await request({ flag: 'all', page, ...span })
      const { chatmore } = reply
      if (!succeeded(reply)) return false
      const items = this.history.itemsOf(reply)
      for (const list of this.lists) list.confirm(items)
      for (const { cid } of items) missing.delete(cid)
      hasMore = items.length > 0 && !empty(chatmore) && isBefore(items[0].cid)
      span = { startid: items[0]?.cid, endid: span.endid ?? items.at(-1)?.cid }
    }
    this.unqueue(recent.filter(({ cid }) => missing.has(cid)))
    for (const list of this.lists) {
      list.removeRevoked(missing)
      // A stored message without an id is in an older page, or was recalled on another device.
      list.remove((item) => !item.cid && posted.includes(item))
    }
    this.comparedAt = now
    return true
  }

  /** Stops waiting for the echoes of recalled messages: after an outage, they would be sent again. */
  unqueue(items: ChatItem[]): void {
    for (const { send, uuid } of items) this.app.$socket.settle({ id: send, toId: this.to.id, uuid })
  }

  breakOff(): void {
    for (const list of this.lists) list.breakOff()
  }

  /** Changes the filter. The list without a filter was kept, others are loaded again. */
  filter(moreindex: number): void {
    const { history } = this
    const unfiltered = history.moreindex === ALL ? history : this.kept
    // All unread messages were shown, so a gap in the kept list doesn't matter.
    if (unfiltered && !unfiltered.isOutdated && !this.hidesUnread) unfiltered.missedAfter = undefined
    this.kept = moreindex === ALL ? undefined : unfiltered
    if (unfiltered) unfiltered.hasUnseen = false
    if (moreindex === ALL && unfiltered) {
      this.history = unfiltered
      void this.backSetRead()
      return
    }
    this.history = this.newList(moreindex)
    void this.history.load()
  }

  /** Creates a list, starting with the messages that are being sent. */
  newList(moreindex: number): History {
    const list = new History(this.source(), moreindex)
    // Messages that were missed during an outage haven't been seen in the previous list either.
    if (moreindex === ALL) list.missedAfter = this.history.missedAfter
    for (const item of this.history.contentArr) if (item.mine && !item.cid) list.append(item)
    return list
  }

  /** The rows of a message. There may be one in each list. */
  rowsOf(cid: unknown): ChatItem[] {
    return this.lists.flatMap((list) => list.find(cid) ?? [])
  }

  append(item: ChatItem): void {
    for (const list of this.lists) list.append(item)
  }

  /** Shows one of the member's own messages. The result can be passed to the outbox. */
  getCurcontent(message: Content, path?: string): Outgoing {
    const { mine, to } = this
    const item = Object.assign(ownItem(mine, to), message, { uuid: uuid(), path })
    this.append(item)
    if (this.offline) toast('用户离线')
    return { item, mine, to }
  }

  /** Adds a message from the socket, if it belongs to this conversation. */
  receive(message: ChatMessage): void {
    if (conversationId(message) !== this.to.id) return
    const item = toItem({ ...message, send: message.id }, this.to.id)
    this.offline = item.system && item.content === 'offline'
    // A line about an earlier refusal has the same uuid as the message.
    const isOwn = ({ uuid, system }: ChatItem) => uuid === item.uuid && !system
    if (item.system) {
      const own = item.mine && item.uuid ? this.history.contentArr.findLast(isOwn) : undefined
      if (own && item.content !== 'offline') own.upload = UPLOAD_FAILED
      return this.append(item)
    }
    item.content = trim(item.content)
    // Each list has its own time labels.
    for (const list of this.lists) list.receive(shallowReactive({ ...item }))
    if (this.isShown && !item.mine) void this.backSetRead()
  }

  advance(code: string, cid: unknown): void {
    const position = messageId(cid)
    if (isLater(position, this.readids[code] ?? '')) this.readids = { ...this.readids, [code]: position }
  }

  /** Updates who has read messages up to a certain one, or has signed it. */
  chatNotice({ id, mid, cid, readernum }: Open): void {
    const code = toText(mid)
    const rows = this.rowsOf(cid)
    if (toText(this.to.type === 'group' ? id : mid) !== this.to.id || !rows.length) return
    for (const item of rows) {
      const isSigned = isNotice(item) && readernum !== undefined
      if (isSigned) item.readernum = whole(readernum)
      if (isSigned || (isMail(item) && isStudent(code)))
        item.reader = [...new Set([code, ...split(item.reader)])].join()
    }
    this.advance(code, cid)
  }

  /** Whether there may be unread messages that weren't shown yet. Sending a read position would mark them as read. */
  get hidesUnread(): boolean {
    const { history, kept } = this
    const isPartial = history.moreindex !== ALL && history.moreindex !== UNREAD
    const list = isPartial ? kept : history
    if (!list || list.isOutdated || list.missedAfter !== undefined) return true
    return isPartial ? list.hasUnseen : history.moreindex === UNREAD && history.moredata
  }

  /** Sends the position up to which the member has read, unless the service already has it. */
  async backSetRead(): Promise<void> {
    const { startcid, to, history } = this
    const cid = readPosition(history.contentArr)
    if (this.hidesUnread) return
    if (isLater(cid, startcid)) {
      this.startcid = cid
      const reply = await api.setChatRead({ mid: ownCode(), sid: to.id, cid })
      if (!succeeded(reply)) {
        if (this.startcid === cid) this.startcid = startcid
        return
      }
    }
    if (this.startcid === cid) this.lowerCounter()
  }

  /** Updates the number of unread messages. Also needed after the list was reloaded, as its data may be older. */
  lowerCounter(): void {
    const { cid, num, notice, email } = findEntry(this.to.id) ?? {}
    const waiting = whole(notice) + whole(email)
    // If a newer message has arrived meanwhile, it may be unread.
    if (whole(num) > waiting && !isLater(messageId(cid), newestOf(this.history.contentArr)))
      changeEntry(this.app, this.to.id, () => ({ num: waiting }))
  }

  /** Marks a message as signed, confirmed or played, and updates the conversation's counters. */
  setMsgListRead(item: ChatItem): void {
    if (item.read) return
    for (const row of [item, ...this.rowsOf(item.cid)]) row.read = true
    if (!isNotice(item) && !isMail(item)) return
    const counter = isNotice(item) ? 'notice' : 'email'
    const lower = (count: unknown) => Math.max(0, whole(count) - 1)
    changeEntry(this.app, this.to.id, (entry) => ({
      num: lower(entry.num),
      [counter]: lower(entry[counter]),
    }))
  }

  /**
   * Called when the list of conversations has changed. Without unsigned notices, shows the whole conversation again
   * rather than just unread messages. They may also have been recalled, or signed on another device.
   */
  followNotices(): void {
    const before = this.unNotice
    this.unNotice = whole(findEntry(this.to.id)?.notice)
    if (!before || this.unNotice) return
    for (const item of this.lists.flatMap(({ contentArr }) => contentArr))
      if (isNotice(item)) item.read = true
    if (this.history.moreindex === UNREAD) this.filter(ALL)
  }

  /** Recalls a message. It asks first, as "撤回" is next to "复制", and signatures would be lost. */
  async revoke(item: ChatItem): Promise<void> {
    const signed = isNotice(item) ? this.roster.getReadernums(item) : 0
    if (signed && !(await confirm('确认撤回吗？', `已有${signed}人签收，撤回后通知和签收记录都会消失`)))
      return
    const { cid } = item
    this.unqueue([item])
    const reply = await api.setChatDel({ mid: ownCode(), sid: this.to.id, cid, type: 'msg' })
    if (!succeeded(reply)) return toast(reply.msg)
    for (const list of this.lists) list.remove((item) => item.cid === cid)
    this.showLastInList()
    toast('撤回成功')
  }

  /** Updates the last message in the list of conversations. With a filter it isn't known, so the list is reloaded. */
  showLastInList(): void {
    const whole = this.lists.find(({ moreindex }) => moreindex === ALL)
    const last = whole?.contentArr.findLast(({ cid }) => cid)
    if (last) {
      const { content, msg, timestamp, send } = last
      const { label } = describeMessage(content, msg, last)
      changeEntry(this.app, this.to.id, () => ({ content: label, msg, timestamp, send }))
    } else if (whole && !whole.moredata) removeEntry(this.app, this.to.id)
    else void this.app.getMsgList()
  }

  /** Leaves the notice mode after sending, unless it is locked. */
  endNotice(): void {
    if (this.draweritemflag === 'notice' && !this.drawerlock) this.draweritemflag = ''
  }

  setMode(mode: ComposeMode, isLocked = false): void {
    this.draweritemflag = mode
    this.drawerlock = isLocked
  }
}
