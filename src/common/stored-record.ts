/**
 * For pages that show or edit one stored record. Until it is loaded, the page shows a loading indicator, so that nobody
 * can save an empty form over it. After a failure it offers a retry; if there is no such record, only the way back.
 *
 *   <qor-page :record="recordState" @retry="getNotice">
 *
 *   getNotice() {
 *     return readRecord(this, this.$fn.api.getNoticeView<Notice>({ id: this.id }), (notice) => {
 *       this.formData = formOf(notice)
 *       keepUnsent(this, ['formData'], { about: [this.id] })
 *     })
 *   }
 */
import type { ComponentPublicInstance } from 'vue'
import { isMissing, succeeded, type Reply } from '@/lib/http'
import { go, toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import type { PageEvent } from '@/runtime/pages/types'

type Page = Pick<ComponentPublicInstance, '$' | 'recordState' | 'eventChannel' | '$later' | '$watch'>

/** The last request of each page. An earlier one may be answered later, and is then ignored. */
const latest = new WeakMap<object, Promise<unknown>>()

/** In ms. How long to wait for the opener to hand over the record; it does so as soon as the page is open. */
const HANDOVER_TIME = 2000

/** What to show instead of the record after this reply; '' if it contains the record. Toasts the service's message. */
export function stateAfter(reply: Reply<unknown>): Page['recordState'] {
  if (succeeded(reply) && !empty(reply.data)) return ''
  toast(reply.msg)
  return isMissing(reply) ? 'missing' : 'failed'
}

/** Fills the page with the requested record. If one is shown already, it stays until the reply, and after a failure. */
export async function readRecord<Row>(
  page: Page,
  request: Promise<Reply<Row>>,
  fill: (record: Row) => void,
): Promise<void> {
  const isShown = latest.has(page) && !page.recordState
  if (!isShown) page.recordState = 'loading'
  latest.set(page, request)
  const reply = await request
  if (page.$.isUnmounted || latest.get(page) !== request) return
  const state = stateAfter(reply)
  if (!state) fill(reply.data as Row)
  if (!isShown || state !== 'failed') page.recordState = state
}

/** Runs `fn` once the record is loaded. After a reload, a picker's answer may arrive before the record. */
export function whenRead(page: Page, fn: () => void): void {
  if (!page.recordState) return fn()
  const stop = page.$watch('recordState', (state: Page['recordState']) => {
    if (state) return
    stop()
    fn()
  })
}

/** Fills the page with the record that the opener hands over. Without one, it says so and offers the way back. */
export function takeRecord<Row>(page: Page, event: PageEvent, fill: (record: Row) => void): void {
  page.recordState = 'loading'
  page.eventChannel.on(event, (record?: Row) => {
    if (record === undefined || empty(record)) return
    fill(record)
    page.recordState = ''
  })
  page.$later(() => {
    if (page.recordState) page.recordState = 'missing'
  }, HANDOVER_TIME)
}

/** Closes a page that was opened without saying which record to show. The page below says why. */
export function leaveEmpty(page: Page, reason = '没有找到这条记录'): void {
  go.call(page, 'back', { success: () => toast(reason) })
}
