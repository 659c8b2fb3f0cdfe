/**
 * For lists that refresh when the service reports a change, and that can be opened by the link in a message.
 *
 *   events: {
 *     'server-message'(notice) {
 *       if (notice?.type === 'Repair') refreshOnNotice(this)
 *     },
 *   },
 *
 * After an outage, a page's `qor-paging` refreshes by itself; anything else listens to 'notices-missed'.
 *
 *   if (msgid) this.navIndex = linkedTab(data, '报修已经删除') ?? this.navIndex
 */
import type { ComponentPublicInstance } from 'vue'
import { toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import type { Loose } from '@/store'

type Page = Pick<ComponentPublicInstance, '$later' | 'refreshList'>

/** In ms. After a refresh, all notices within this time are answered by one more refresh at its end. */
const BURST_TIME = 1000

/** Pages that were refreshed less than BURST_TIME ago, each with the refresh to run at the end of that time, if any. */
const bursts = new WeakMap<Page, (() => unknown) | undefined>()

/** Refreshes the list now, but not for each notice of a burst. `refresh` replaces the page's `refreshList`. */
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

/** What a list's reply adds if the request had a `msgid`. */
export interface Linked {
  /** Empty when the linked record no longer exists. */
  msgidable?: unknown
  /** The tab that contains the linked record. */
  msgidstatus?: Loose
}

/** The tab that contains the linked record. If the record is gone, toasts `goneText` and returns undefined. */
export function linkedTab({ msgidable, msgidstatus }: Linked, goneText: string): number | undefined {
  if (!empty(msgidable)) return Number(msgidstatus) || 0
  toast(goneText)
  return undefined
}
