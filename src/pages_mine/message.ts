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
  /** Comma list of the readers' codes; an entry may have a suffix after "|". */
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

/** The route with its query that a message links to; '' without a link. */
export function addressOf({ url = '', query = '' }: ReceivedNotice): string {
  const rest = toText(query).replace(/^\?/, '')
  return url && rest ? `${url}?${rest}` : url
}

/** The stored lists with a loaded page added. Only the pending tab keeps a total. */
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

/** The stored lists without these pending messages. */
export function withoutPending(lists: NoticeLists, ids: Loose[]): NoticeLists {
  const gone = new Set(ids.map(String))
  const no = (lists.no ?? []).filter(({ id }) => !gone.has(String(id)))
  return { ...lists, no, nototal: Math.max((lists.nototal ?? 0) - gone.size, 0) }
}
