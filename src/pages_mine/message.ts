import { sort, unique } from '@/lib/arr'
import { split } from '@/lib/str'
import { empty, toText } from '@/lib/utils'
import type { Loose, NoticeLists, Open } from '@/store'

/** A system message as the service sends it; `url` and `query` lead to the page where the matter is handled. */
export type ReceivedNotice = {
  id: Loose
  title?: string
  content?: string
  url?: string
  query?: string
  /** Code of whom it is addressed to: the member or a group. */
  receive?: string
  /** Codes of those who have read it, each perhaps with "|" and more. */
  reader?: string
  timestamp?: number
}

export type NoticeItem = ReceivedNotice & {
  title: string
  /** 1: the member hasn't read it. */
  noread: 0 | 1
}

export const PENDING = 0
export const HANDLED = 1

const UNTITLED = '新消息提醒'

function hasRead(reader: unknown, code: string): boolean {
  return split(toText(reader)).some((entry) => entry.split('|')[0] === code)
}

/** One page of messages as the member sees them: unread first, then the newest. */
export function arranged(received: ReceivedNotice[], code: string): NoticeItem[] {
  const items = unique(received, 'id').map((notice): NoticeItem => ({
    ...notice,
    title: notice.title && !empty(notice.title) ? notice.title : UNTITLED,
    noread: hasRead(notice.reader, code) ? 0 : 1,
  }))
  return sort(items, 'noread,timestamp', 'desc,desc')
}

/** Where a message leads; '' when it leads nowhere. */
export function addressOf({ url = '', query = '' }: ReceivedNotice): string {
  const rest = toText(query).replace(/^\?/, '')
  return url && rest ? `${url}?${rest}` : url
}

/** The store's lists once a page of a tab was loaded; only the pending ones are counted. */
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

/** The store's lists once pending messages were dealt with. */
export function withoutPending(lists: NoticeLists, ids: Loose[]): NoticeLists {
  const gone = new Set(ids.map(String))
  const no = (lists.no ?? []).filter(({ id }) => !gone.has(String(id)))
  return { ...lists, no, nototal: Math.max((lists.nototal ?? 0) - gone.size, 0) }
}
