/** The rows of a conversation with a filter. The next page of older rows is loaded in advance. */
import { shallowReactive } from 'vue'
import { rows } from '@/app/contact-book'
import { whole } from '@/app/conversations'
import { compareIds, isLater, messageId } from '@/app/message-id'
import { succeeded, type Reply } from '@/lib/http'
import { split } from '@/lib/str'
import { toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import type { Open } from '@/store'
import { isClassChat, ownCode } from '../conversation'
import { isMail, toItem, type ChatItem } from './item'

const FILTERS = [
  ['全部', 'all'],
  ['留言', 'email'],
  ['通知', 'notice'],
  ['未读', 'noread'],
  ['语音', 'voice'],
  ['音频', 'audio'],
  ['视频', 'video'],
  ['图片', 'image'],
  ['文件', 'file'],
].map(([text, flag], value) => ({ text, flag, value }))

export const ALL = 0
export const UNREAD = 3

export function filtersFor({ id, type }: { id: string; type: string }) {
  return FILTERS.filter(({ flag }) =>
    flag === 'email' ? isClassChat(id) : flag !== 'notice' || type === 'group',
  )
}

export const pageSize = (windowHeight: unknown) => (Number(windowHeight) > 1600 ? 20 : 15)

/** In seconds. The minimum time between two time labels. */
const HISTORY_GAP = 6 * 60
const NEW_GAP = 10 * 60

export type HistoryReply = Reply<Open[]> & { readids?: unknown; chatmore?: unknown; newnum?: unknown }

export interface HistorySource {
  id: string
  request(params: { flag: string; page: number; startid?: string; endid?: string }): Promise<HistoryReply>
  /** Called when the newest page was loaded. */
  onNewest(reply: HistoryReply): void
}

/** The id of the last row that the service has confirmed; '' if there is none. */
export const newestOf = (items: ChatItem[]) => items.findLast(({ cid }) => cid)?.cid ?? ''

function historyItem(row: Open, id: string): ChatItem {
  const item = toItem(row, id)
  item.content = item.content.replace(/<br>|&nbsp;/gi, '')
  if (!item.mine && item.reader)
    item.read = isMail(item) ? item.reader.includes('stu') : split(item.reader).includes(ownCode())
  return shallowReactive(item)
}

/** Labels the first message with its time, and each that was sent long enough after the last label, or before it. */
function labelTimes(items: ChatItem[]): void {
  let labelled = -Infinity
  for (const item of items) {
    item.timeshow = !item.system && Math.abs(item.timestamp - labelled) >= HISTORY_GAP
    if (item.timeshow) labelled = item.timestamp
  }
}

let lastOrdinal = 0

/** A unique id for a row. It counts across all lists, since two of them may contain the same row. */
const getScrollid = (page: number) => `chat-${page}-${++lastOrdinal}`

export class History {
  /** The rows, oldest first. Every change makes a new array. */
  contentArr: ChatItem[] = []
  page = 1
  /** Whether there are older rows. */
  moredata = false
  /** Whether the first page was loaded. */
  inited = false
  /** Whether the last request for the newest page has failed. */
  hasFailed = false
  /** Whether the newest page has to be loaded: at the start, and after each outage. */
  isOutdated = true
  /** The last row before an outage, as long as rows after it may be missing. */
  missedAfter?: string
  /** Whether rows have arrived while the list wasn't visible. */
  hasUnseen = false
  /** How many messages were new when the chat was opened. */
  newnum = 0
  /** Those of the new messages that were in the first page. */
  newItems: ChatItem[] = []
  /** Whether the list was scrolled to the first new message. */
  newFlag = false
  /** The row to scroll to. Each time it is a new object, so that the same row can be requested again. */
  anchor = { idcontent: '' }
  nextres?: HistoryReply
  isFetching = false
  /** Increased when the list starts again, so that earlier replies are ignored. */
  round = 0

  constructor(
    readonly source: HistorySource,
    readonly moreindex: number,
  ) {
    return shallowReactive(this)
  }

  get moreflag(): string {
    return FILTERS[this.moreindex].flag
  }

  find(cid: unknown): ChatItem | undefined {
    const id = messageId(cid)
    return id ? this.contentArr.findLast((item) => item.cid === id) : undefined
  }

  /** Whether the row is in the list. For new messages it is faster than `find`, as it stops at the first older row. */
  holds(id: string): boolean {
    const isHere = ({ cid, mine }: ChatItem) => cid === id || (cid !== '' && !mine && isLater(id, cid))
    return id !== '' && this.contentArr.findLast(isHere)?.cid === id
  }

  scrollBottom(item = this.contentArr.at(-1)): void {
    this.anchor = { idcontent: item?.scrollid ?? '' }
  }

  /** Scrolls to the first new message and marks it, or to the button for loading the remaining ones. */
  showNew(): void {
    if (!this.contentArr.length) return
    this.newFlag = !this.moredata || this.contentArr.filter(({ mine }) => !mine).length >= this.newnum
    this.newnum = 0
    this.scrollBottom(this.contentArr[0])
  }

  getLastShowtime(timestamp: number): boolean {
    const labelled = this.contentArr.findLast(({ timeshow }) => timeshow)
    return !labelled || timestamp - labelled.timestamp >= NEW_GAP
  }

  append(item: ChatItem): void {
    if (!item.scrollid) {
      item.scrollid = getScrollid(1)
      item.timeshow = !item.system && this.getLastShowtime(item.timestamp)
    }
    this.contentArr = this.contentArr.concat(item)
    this.scrollBottom(item)
  }

  remove(goes: (item: ChatItem) => boolean): void {
    if (!this.contentArr.some(goes)) return
    this.contentArr = this.contentArr.filter((item) => !goes(item))
    labelTimes(this.contentArr)
  }

  /** The rows that the service has confirmed. */
  get confirmed(): ChatItem[] {
    return this.contentArr.filter(({ cid }) => cid)
  }

  /** All rows of the service, including those loaded in advance. */
  get loaded(): ChatItem[] {
    return this.itemsOf(this.nextres).concat(this.confirmed)
  }

  removeRevoked(revoked: Set<string>): void {
    const isRevoked = ({ cid }: ChatItem) => revoked.has(cid)
    const unseen = this.newItems.filter((item) => !isRevoked(item))
    this.newnum = Math.max(0, this.newnum - (this.newItems.length - unseen.length))
    this.newItems = unseen
    // It will be loaded again when it is needed.
    if (this.itemsOf(this.nextres).some(isRevoked)) this.nextres = undefined
    this.remove(isRevoked)
  }

  /** Called when the connection is lost: from now on, messages may be missed. */
  breakOff(): void {
    if (this.inited) this.missedAfter ??= newestOf(this.contentArr)
    this.isOutdated = true
  }

  /** Loads the newest page, at the start or after an outage. */
  async load(): Promise<void> {
    const { round, confirmed: before, inited } = this
    const reply = await this.source.request({ flag: this.moreflag, page: 1 })
    if (round !== this.round) return
    const { chatmore, newnum } = reply
    if (!succeeded(reply)) {
      if (!inited && !this.hasFailed) toast(reply.msg)
      this.hasFailed = true
      return
    }
    const items = this.itemsOf(reply)
    const end = this.missedAfter ?? newestOf(before)
    const joinsUp = inited && (empty(chatmore) || (items.length > 0 && !isLater(items[0].cid, end)))
    Object.assign(this, { inited: true, hasFailed: false, isOutdated: false })
    if (joinsUp) this.takeMissed(items, empty(chatmore))
    else {
      this.newnum = whole(newnum)
      this.newItems = this.newnum ? items.filter(({ mine }) => !mine).slice(-this.newnum) : []
      if (inited) this.missedAfter = end
      this.takeFirstPage(reply, items, before)
    }
    this.source.onNewest(reply)
    if (!joinsUp) await this.fetchAhead(2)
  }

  /** Shows the older rows that were loaded in advance, and loads the next ones. Does nothing while they are loading. */
  async pull(): Promise<void> {
    if (!this.moredata) return
    this.page += 1
    if (!this.nextres && !this.isFetching) toast((await this.fetchAhead(this.page))?.msg)
    const reply = this.nextres
    if (!reply) return
    this.nextres = undefined
    this.putInFront(reply, this.itemsOf(reply))
    await this.fetchAhead(this.page + 1)
  }

  /** Loads a page in advance. If that fails, the reply is returned. */
  async fetchAhead(page: number): Promise<HistoryReply | undefined> {
    if (!this.moredata) return undefined
    const { round } = this
    const { confirmed } = this
    const span = { startid: confirmed[0]?.cid, endid: confirmed.at(-1)?.cid }
    this.isFetching = true
    const reply = await this.source.request({ flag: this.moreflag, page, ...span })
    if (round !== this.round) return undefined
    this.isFetching = false
    if (!succeeded(reply)) return reply
    this.nextres = reply
    return undefined
  }

  itemsOf(reply?: HistoryReply): ChatItem[] {
    return rows(reply?.data).map((row) => historyItem(row, this.source.id))
  }

  /** The rows that aren't shown yet. The member's own rows that were waiting for a confirmation are updated. */
  unknownOf(items: ChatItem[]): ChatItem[] {
    const shown = new Set(this.contentArr.map(({ cid }) => cid))
    const waiting = this.contentArr.filter(({ cid, uuid, system }) => !cid && uuid && !system)
    return items.filter((item) => {
      const own = item.mine && waiting.find(({ uuid }) => uuid === item.uuid)
      if (own) own.cid = item.cid
      return !own && !(item.cid && shown.has(item.cid))
    })
  }

  putInFront(reply: HistoryReply, items: ChatItem[]): void {
    const older = this.unknownOf(items)
    this.moredata = items.length > 0 && !empty(reply.chatmore)
    if (!this.moredata || !isLater(items[0].cid, this.missedAfter ?? '')) this.missedAfter = undefined
    labelTimes(older)
    for (const item of older) item.scrollid = getScrollid(this.page)
    this.contentArr = older.concat(this.contentArr)
  }

  /** Replaces the list, at the start or if more than a page was missed: keeping the old rows would leave a gap. */
  takeFirstPage(reply: HistoryReply, items: ChatItem[], before: ChatItem[]): void {
    const outdated = new Set(before)
    this.remove((item) => outdated.has(item))
    this.hasUnseen = true
    Object.assign(this, { round: this.round + 1, page: 1, nextres: undefined, isFetching: false })
    this.putInFront(reply, items)
    this.scrollBottom()
  }

  /** Adds missed rows. `isWhole` means that there are no older ones with this filter. */
  takeMissed(items: ChatItem[], isWhole: boolean): void {
    // If messages were recalled, the page contains rows that are older than the list. They are loaded when the user
    // pulls it down.
    const oldest = this.contentArr.find(({ cid }) => cid)?.cid ?? ''
    const missed = this.unknownOf(items).filter(({ cid }) => isLater(cid, oldest))
    if (isWhole) this.moredata = false
    this.missedAfter = undefined
    for (const { cid, reader, readernum } of items.filter(({ reader }) => reader)) {
      Object.assign(this.find(cid) ?? {}, { reader, readernum })
    }
    if (!missed.length) return
    this.hasUnseen ||= missed.some(({ mine }) => !mine)
    for (const item of missed) item.scrollid = getScrollid(1)
    const stored = this.confirmed.concat(missed).sort((a, b) => compareIds(a.cid, b.cid))
    this.contentArr = stored.concat(this.contentArr.filter(({ cid }) => !cid))
    labelTimes(this.contentArr)
    this.scrollBottom()
  }

  /** Removes everything that the service has stored. */
  clear(): void {
    this.remove(({ cid, system }) => cid !== '' || system)
    Object.assign(this, {
      round: this.round + 1,
      moredata: false,
      nextres: undefined,
      newnum: 0,
      inited: true,
      isOutdated: false,
      missedAfter: undefined,
    })
  }
}
