/** One conversation on the chat page: its lists, read positions and unsent text. A private chat has its own. */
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
import { toast } from '@/lib/uniapi'
import { isRecord, toText } from '@/lib/utils'
import { state, type ChatIdentity, type Open } from '@/store'
import { changeEntry, findEntry, ownCode, removeEntry } from '../conversation'
import type { ComposeMode } from './compose'
import { ALL, History, newestOf, pageSize, UNREAD, type HistorySource } from './history'
import { isMail, isNotice, toItem, UPLOAD_FAILED, type ChatItem, type Content } from './item'
import { interruptedItems, ownItem, pendingItems, type Outgoing } from './outbox'
import { rolesIn, speakerName } from './roles'
import { readPosition, Roster, type Positions } from './roster'

/** What was typed and not sent, with its mode: a mail to a child must not go to the whole class later. */
export type Draft = [] | [text: string, mode: ComposeMode, isLocked: boolean]

export class Thread {
  history: History
  /** The unfiltered list, kept while a filter is on. */
  kept?: History
  readids: Positions = {}
  /** The position reported last. */
  startcid = ''
  unNotice: number
  offline = false
  /** Whether the member is looking at it. */
  isShown = false
  /** The text that is being written. */
  content = ''
  /** What the next message goes out as. */
  draweritemflag: ComposeMode = ''
  /** The mode stays after a send. */
  drawerlock = false

  constructor(
    readonly app: App,
    readonly to: ChatTarget,
  ) {
    const thread = shallowReactive(this)
    this.unNotice = whole(findEntry(to.id)?.notice)
    this.history = new History(thread.source(), this.unNotice ? UNREAD : ALL)
    for (const item of pendingItems(app, to)) this.history.append(item)
    void interruptedItems(app, this.mine, to).then((items) => items.forEach((item) => thread.append(item)))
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

  /** What the member may post here. */
  get roles(): ReturnType<typeof rolesIn> {
    return rolesIn(state.vuex_user.userInfo ?? {}, this.to, findGroup(this.to.id))
  }

  get mine(): ChatIdentity {
    const user = state.vuex_user.userInfo ?? {}
    // After a reload the identity comes a moment later than the page.
    const mine = {
      id: ownCode(),
      username: user.name,
      avatar: user.avatar,
      mine: true,
      ...state.vuex_chat.mine,
    }
    return {
      ...mine,
      username: speakerName(toText(mine.username), user, this.to.id, state.vuex_contact.stumem),
    }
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

  /** Fetches the newest page of each list. False if one didn't come. */
  async load(): Promise<boolean> {
    const { history } = this
    const before = history.confirmed
    // Only the unfiltered list tells a revoked message from one that was read.
    if (history.inited && history.moreindex !== ALL) this.kept ??= this.newList(ALL)
    await Promise.all(this.lists.map((list) => list.load()))
    if (this.kept && !this.kept.hasFailed)
      history.removeRevoked(before, this.kept.confirmed, !this.kept.moredata)
    return !this.lists.some(({ hasFailed }) => hasFailed)
  }

  breakOff(): void {
    for (const list of this.lists) list.breakOff()
  }

  /** Returns to the kept list without a request; any other filter is loaded again. */
  filter(moreindex: number): void {
    const { history } = this
    const unfiltered = history.moreindex === ALL ? history : this.kept
    // Everything unread has been shown, so a gap in the kept list hides nothing.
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

  /** Begins with the messages that are on their way. */
  newList(moreindex: number): History {
    const list = new History(this.source(), moreindex)
    // What an outage kept away hasn't been seen in the list before, either.
    if (moreindex === ALL) list.missedAfter = this.history.missedAfter
    for (const item of this.history.contentArr) if (item.mine && !item.cid) list.append(item)
    return list
  }

  /** The rows of a message: each list may have its own. */
  rowsOf(cid: unknown): ChatItem[] {
    return this.lists.flatMap((list) => list.find(cid) ?? [])
  }

  append(item: ChatItem): void {
    for (const list of this.lists) list.append(item)
  }

  /** Shows an own message; the result is what the outbox sends. */
  getCurcontent(message: Content, path?: string): Outgoing {
    const { mine, to } = this
    const item = Object.assign(ownItem(mine, to), message, { uuid: uuid(), path })
    this.append(item)
    if (this.offline) toast('用户离线')
    return { item, mine, to }
  }

  /** Takes in a live message, if it belongs here. */
  receive(message: ChatMessage): void {
    if (conversationId(message) !== this.to.id) return
    const item = shallowReactive(toItem({ ...message, send: message.id }, this.to.id))
    this.offline = item.system && item.content === 'offline'
    // The line about an earlier refusal has the message's uuid, too.
    const isOwn = ({ uuid, system }: ChatItem) => uuid === item.uuid && !system
    const own = item.mine && item.uuid ? this.history.contentArr.findLast(isOwn) : undefined
    if (item.system) {
      if (own && item.content !== 'offline') own.upload = UPLOAD_FAILED
      return this.append(item)
    }
    if (own) own.cid = item.cid
    item.content = trim(item.content)
    for (const list of this.lists) if (!list.holds(item.cid) && !own) list.append(item)
    if (this.isShown && !item.mine) void this.backSetRead()
  }

  advance(code: string, cid: unknown): void {
    const position = messageId(cid)
    if (isLater(position, this.readids[code] ?? '')) this.readids = { ...this.readids, [code]: position }
  }

  /** Takes in that somebody read up to a message, or signed it. */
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

  /** There may be unread messages that the member hasn't been shown yet: a read position would cover them, too. */
  get hidesUnread(): boolean {
    const { history, kept } = this
    const isPartial = history.moreindex !== ALL && history.moreindex !== UNREAD
    const list = isPartial ? kept : history
    if (!list || list.isOutdated || list.missedAfter !== undefined) return true
    return isPartial ? list.hasUnseen : history.moreindex === UNREAD && history.moredata
  }

  /** Reports how far the member has read, unless the service knows that already. */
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

  /** Also after a fetch of the list, which may have been written before the report. */
  lowerCounter(): void {
    const { cid, num, notice, email } = findEntry(this.to.id) ?? {}
    const waiting = whole(notice) + whole(email)
    // A message that came meanwhile may still be unread.
    if (whole(num) > waiting && !isLater(messageId(cid), newestOf(this.history.contentArr)))
      changeEntry(this.app, this.to.id, () => ({ num: waiting }))
  }

  /** Marks a message that was signed, confirmed or played, and lowers the conversation's counters. */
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
    if (counter === 'notice' && this.unNotice && !findEntry(this.to.id)?.notice) this.showAllSigned()
  }

  /** With every notice signed, the whole history takes the place of the unread messages. */
  showAllSigned(): void {
    this.unNotice = 0
    for (const item of this.lists.flatMap(({ contentArr }) => contentArr))
      if (isNotice(item)) item.read = true
    if (this.history.moreindex === UNREAD) this.filter(ALL)
  }

  /** "撤回" stands beside "复制", so a notice that others have signed isn't lost by one tap. */
  async revoke(item: ChatItem): Promise<void> {
    const signed = isNotice(item) ? this.roster.getReadernums(item) : 0
    if (signed && !(await confirm('确认撤回吗？', `已有${signed}人签收，撤回后通知和签收记录都会消失`)))
      return
    const { cid } = item
    const reply = await api.setChatDel({ mid: ownCode(), sid: this.to.id, cid, type: 'msg' })
    if (!succeeded(reply)) return toast(reply.msg)
    for (const list of this.lists) list.remove((item) => item.cid === cid)
    this.showLastInList()
    toast('撤回成功')
  }

  /** Only the unfiltered list knows the last message; without it the service is asked. */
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

  /** After a send; a locked notice mode stays. */
  endNotice(): void {
    if (this.draweritemflag === 'notice' && !this.drawerlock) this.draweritemflag = ''
  }

  setMode(mode: ComposeMode, isLocked = false): void {
    this.draweritemflag = mode
    this.drawerlock = isLocked
  }
}
