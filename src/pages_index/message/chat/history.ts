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
import { isMail, isSending, toItem, type ChatItem } from './item'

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

/** For sorting: later than every id. */
const AT_THE_END = '9'.repeat(99)

/**
 * Sorts rows as the service does. Those without an id stay below the row before them. At the top, where the chat was
 * opened with them, their time decides. Messages that are being sent are at the end.
 */
function inOrder(rows: ChatItem[]): ChatItem[] {
  const top = rows.findIndex(({ cid }) => cid)
  const stored = rows.filter(({ cid }) => cid).sort((a, b) => compareIds(a.cid, b.cid))
  let place = AT_THE_END
  const placed = rows.map((item, index) => {
    const isNext = ({ timestamp }: ChatItem) => timestamp > item.timestamp
    if (item.cid) place = item.cid
    else if (index < top && !item.system) place = stored.find(isNext)?.cid ?? AT_THE_END
    return { item, place: isSending(item) ? AT_THE_END : place }
  })
  return placed.sort((a, b) => compareIds(a.place, b.place)).map(({ item }) => item)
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
  /** The id of the oldest row that was loaded, if there are older ones; otherwise ''. */
  startid = ''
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

  /** Whether there are older rows. */
  get moredata(): boolean {
    return this.startid !== ''
  }

  find(cid: unknown): ChatItem | undefined {
    const id = messageId(cid)
    return id ? this.contentArr.findLast((item) => item.cid === id) : undefined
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

  /** Adds a row at the end, or moves it there. */
  append(item: ChatItem): void {
    if (!item.scrollid) {
      item.scrollid = getScrollid(1)
      item.timeshow = !item.system && this.getLastShowtime(item.timestamp)
    }
    this.contentArr = this.contentArr.filter((other) => other !== item).concat(item)
    this.scrollBottom(item)
  }

  /** Adds messages that were written before the chat was opened, each where its time puts it. */
  restore(items: ChatItem[]): void {
    for (const item of items) {
      item.scrollid ||= getScrollid(1)
      const next = this.contentArr.findIndex(({ timestamp }) => timestamp > item.timestamp)
      this.contentArr = this.contentArr.toSpliced(next < 0 ? this.contentArr.length : next, 0, item)
    }
    labelTimes(this.contentArr)
  }

  /** Adds a message that has just arrived. */
  receive(item: ChatItem): void {
    if (!this.take([item]).length) return
    if (item === this.contentArr.at(-1)) item.timeshow = this.getLastShowtime(item.timestamp)
    else labelTimes(this.contentArr)
    this.scrollBottom()
  }

  /** Finds the row of a message that the service doesn't seem to have stored yet. */
  unconfirmed({ mine, uuid }: ChatItem): ChatItem | undefined {
    if (!mine || !uuid) return undefined
    return this.contentArr.findLast((item) => item.uuid === uuid && !item.cid && !item.system)
  }

  /** Gives messages that were being sent the ids and places that they have in the service. */
  confirm(items: ChatItem[]): void {
    this.take(items.filter((item) => this.unconfirmed(item)))
  }

  /**
   * Puts rows of the service where they belong, in whatever way and however late they came, and returns the new ones.
   * Rows that are older than the loaded ones are left out, as others would be missing in between.
   */
  take(items: ChatItem[], page = 1): ChatItem[] {
    if (!items.length) return []
    for (const item of items) {
      const own = this.unconfirmed(item)
      // It may have waited for hours.
      if (own) Object.assign(own, { cid: item.cid, timestamp: item.timestamp, upload: undefined })
    }
    // What is above the last older row doesn't change.
    const isOlder = ({ cid }: ChatItem) => cid !== '' && isLater(items[0].cid, cid)
    const place = Math.max(0, this.contentArr.findLastIndex(isOlder))
    const before = this.contentArr.slice(place)
    const ids = new Set<string>()
    const rows = before.concat(items).filter(({ cid }) => {
      const isKnown = ids.has(cid)
      ids.add(cid)
      return !cid || !(isKnown || isLater(this.startid, cid))
    })
    const after = inOrder(rows)
    // Each new array closes the drawer below the list.
    if (after.length !== before.length || after.some((item, index) => item !== before[index]))
      this.contentArr = this.contentArr.slice(0, place).concat(after)
    const added = items.filter((item) => after.includes(item))
    for (const item of added) item.scrollid = getScrollid(page)
    return added
  }

  remove(goes: (item: ChatItem) => boolean): void {
    if (!this.contentArr.some(goes)) return
    this.contentArr = this.contentArr.filter((item) => !goes(item))
    labelTimes(this.contentArr)
  }

  /** All rows of the service, including those loaded in advance. */
  get loaded(): ChatItem[] {
    return this.itemsOf(this.nextres).concat(this.contentArr.filter(({ cid }) => cid))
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
    const { round, inited } = this
    const newest = newestOf(this.contentArr)
    const reply = await this.source.request({ flag: this.moreflag, page: 1 })
    // The list has started again meanwhile, perhaps with a page that was older than this one.
    if (round !== this.round) return this.load()
    const { chatmore, newnum } = reply
    if (!succeeded(reply)) {
      if (!inited && !this.hasFailed) toast(reply.msg)
      this.hasFailed = true
      return
    }
    const items = this.itemsOf(reply)
    const end = this.missedAfter ?? newest
    const joinsUp = inited && (empty(chatmore) || (items.length > 0 && !isLater(items[0].cid, end)))
    Object.assign(this, { inited: true, hasFailed: false, isOutdated: false })
    if (joinsUp) this.takeMissed(items, empty(chatmore))
    else {
      this.newnum = whole(newnum)
      this.newItems = this.newnum ? items.filter(({ mine }) => !mine).slice(-this.newnum) : []
      if (inited) this.missedAfter = end
      this.takeFirstPage(reply, items)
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
    labelTimes(this.takePage(reply, this.itemsOf(reply)))
    await this.fetchAhead(this.page + 1)
  }

  /** Loads a page in advance. If that fails, the reply is returned. */
  async fetchAhead(page: number): Promise<HistoryReply | undefined> {
    if (!this.moredata) return undefined
    const { round, startid } = this
    this.isFetching = true
    const span = { startid, endid: newestOf(this.contentArr) }
    const reply = await this.source.request({ flag: this.moreflag, page, ...span })
    if (round !== this.round) return undefined
    this.isFetching = false
    if (!succeeded(reply)) return reply
    this.nextres = reply
    this.confirm(this.itemsOf(reply))
    return undefined
  }

  itemsOf(reply?: HistoryReply): ChatItem[] {
    return rows(reply?.data).map((row) => historyItem(row, this.source.id))
  }

  /** Adds a page, and removes what is older, as rows would be missing in between. Returns the new rows. */
  takePage({ chatmore }: HistoryReply, items: ChatItem[]): ChatItem[] {
    this.startid = items.length && !empty(chatmore) ? items[0].cid : ''
    if (!isLater(this.startid, this.missedAfter ?? '')) this.missedAfter = undefined
    this.contentArr = this.contentArr.filter(({ cid }) => !cid || !isLater(this.startid, cid))
    return this.take(items, this.page)
  }

  /** Starts again with the newest page, at the start or if more than a page was missed. */
  takeFirstPage(reply: HistoryReply, items: ChatItem[]): void {
    this.hasUnseen = true
    Object.assign(this, { round: this.round + 1, page: 1, nextres: undefined, isFetching: false })
    this.takePage(reply, items)
    labelTimes(this.contentArr)
    this.scrollBottom()
  }

  /** Adds missed rows. `isWhole` means that there are no older ones with this filter. */
  takeMissed(items: ChatItem[], isWhole: boolean): void {
    if (isWhole) this.startid = ''
    this.missedAfter = undefined
    const missed = this.take(items)
    for (const { cid, reader, readernum } of items.filter(({ reader }) => reader)) {
      Object.assign(this.find(cid) ?? {}, { reader, readernum })
    }
    if (!missed.length) return
    this.hasUnseen ||= missed.some(({ mine }) => !mine)
    labelTimes(this.contentArr)
    this.scrollBottom()
  }

  /** Removes everything that the service has stored. */
  clear(): void {
    this.remove(({ cid, system }) => cid !== '' || system)
    Object.assign(this, {
      round: this.round + 1,
      startid: '',
      nextres: undefined,
      newnum: 0,
      inited: true,
      isOutdated: false,
      missedAfter: undefined,
    })
  }
}
