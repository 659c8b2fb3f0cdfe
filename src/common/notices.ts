/**
 * Lists that follow the service's notices and open from a message's link.
 *
 *   events: {
 *     'server-message'(notice) {
 *       if (notice?.type === 'Repair') refreshOnNotice(this)
 *     },
 *   },
 *
 * After an outage such a page's `qor-paging` is refreshed by itself; anything else answers 'notices-missed'.
 *
 *   if (msgid) this.navIndex = linkedTab(data, '报修已经删除') ?? this.navIndex
 */
import type { ComponentPublicInstance } from 'vue'
import { toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import type { Loose } from '@/store'

type Page = Pick<ComponentPublicInstance, '$later' | 'refreshList'>

/** Notices within so many ms of a refresh share the next one. */
const BURST_TIME = 1000

/** The pages that have just refreshed, each with the refresh that it still owes. */
const bursts = new WeakMap<Page, (() => unknown) | undefined>()

/** Refreshes now, and once more after a burst. Pass `refresh` to do something other than `refreshList`. */
export function refreshOnNotice(page: Page, refresh: () => unknown = () => page.refreshList()): void {
  if (bursts.has(page)) return void bursts.set(page, refresh)
  bursts.set(page, undefined)
  page.$later(() => {
    const owed = bursts.get(page)
    bursts.delete(page)
    if (owed) refreshOnNotice(page, owed)
  }, BURST_TIME)
  refresh()
}

/** What a list's reply adds when the request carried a `msgid`. */
export interface Linked {
  /** Empty when the linked record no longer exists. */
  msgidable?: unknown
  /** The tab that holds it. */
  msgidstatus?: Loose
}

/** The tab of the linked record. When the record is gone, `goneText` is toasted and there is none. */
export function linkedTab({ msgidable, msgidstatus }: Linked, goneText: string): number | undefined {
  if (!empty(msgidable)) return Number(msgidstatus) || 0
  toast(goneText)
  return undefined
}
