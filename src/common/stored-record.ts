/**
 * For editors of stored records. Until the record is loaded, the page shows a loading indicator or offers a retry, so
 * that nobody can save an empty form over it.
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
import { succeeded, type Reply } from '@/lib/http'
import { toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import type { PageEvent } from '@/runtime/pages/types'

type Page = Pick<ComponentPublicInstance, '$' | 'recordState' | 'eventChannel' | '$later' | '$watch'>

/** The last request of each page. An earlier one may be answered later, and is then ignored. */
const latest = new WeakMap<object, Promise<unknown>>()

/** In ms. How long to wait for the opener to hand over the record; it does so as soon as the page is open. */
const HANDOVER_TIME = 2000

export async function readRecord<Row>(
  page: Page,
  request: Promise<Reply<Row>>,
  fill: (record: Row) => void,
): Promise<void> {
  page.recordState = 'loading'
  latest.set(page, request)
  const reply = await request
  if (page.$.isUnmounted || latest.get(page) !== request) return
  if (succeeded(reply) && !empty(reply.data)) {
    fill(reply.data)
    page.recordState = ''
  } else {
    toast(reply.msg)
    page.recordState = 'failed'
  }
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
