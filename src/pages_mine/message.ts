import { sort, unique } from '@/lib/arr'
import { split } from '@/lib/str'
import { empty, toText } from '@/lib/utils'
import type { Loose, NoticeLists, Open } from '@/store'

/** A system message from the service. `url` and `query` are those of the page that it opens. */
export type ReceivedNotice = {
  id: Loose
  title?: string
  content?: string
  url?: string
  query?: string
  /** The code of the receiver: a member or a group. */
  receive?: string
  /** The codes of members who have read it, as a comma list. An entry may have a suffix after "|". */
  reader?: string
  timestamp?: number
}

export type NoticeItem = ReceivedNotice & {
  title: string
  /** 1 if the member hasn't read it. */
  noread: 0 | 1
}

export const PENDING = 0
export const HANDLED = 1

const UNTITLED = '新消息提醒'

function hasRead(reader: unknown, code: string): boolean {
  return split(toText(reader)).some((entry) => entry.split('|')[0] === code)
}

/** Prepares a page of messages for the member: unread ones first, then from newest to oldest. */
export function arranged(received: ReceivedNotice[], code: string): NoticeItem[] {
  const items = unique(received, 'id').map((notice): NoticeItem => ({
    ...notice,
    title: notice.title && !empty(notice.title) ? notice.title : UNTITLED,
    noread: hasRead(notice.reader, code) ? 0 : 1,
  }))
  return sort(items, 'noread,timestamp', 'desc,desc')
}

/** The address of the page that a message opens; '' if there is none. */
export function addressOf({ url = '', query = '' }: ReceivedNotice): string {
  const rest = toText(query).replace(/^\?/, '')
  return url && rest ? `${url}?${rest}` : url
}

/** Adds a loaded page to the stored lists. Only the list of pending messages has a total. */
export function withPage(
  lists: NoticeLists,
  tab: number,
  page: number,
  rows: NoticeItem[],
  total: number,
): NoticeLists {
  const joined = (held: Open[] = []) => (page > 1 ? unique([...held, ...rows], 'id') : rows)
  if (tab === HANDLED) return { ...lists, deal: joined(lists.deal) }
  return { ...lists, no: joined(lists.no), nototal: total }
}

/** Removes these messages from the stored lists. */
export function withoutPending(lists: NoticeLists, ids: Loose[]): NoticeLists {
  const gone = new Set(ids.map(String))
  const no = (lists.no ?? []).filter(({ id }) => !gone.has(String(id)))
  return { ...lists, no, nototal: Math.max((lists.nototal ?? 0) - gone.size, 0) }
}
