// Shared by the forms for refunds, and for payments in cash.
import { recentRecord, standsAsSent, type Arrival } from '@/common/arrival'
import { confirm } from '@/common/dialogs'
import { sameId } from '@/common/list'
import { readRow } from '@/common/newest'
import { canSend, saveRecord } from '@/common/sending'
import { stateAfter } from '@/common/stored-record'
import type { Reply } from '@/lib/http'
import type { Loose } from '@/store'
import { toYuan } from './money'
import { readCollection, TYPE, type Bill } from './record'

type Page = Parameters<typeof saveRecord>[0]
type BillKey = Record<'collection_id' | 'classid' | 'id', Loose>

export const isFree = (page: Page): boolean => canSend(page, { busy: '请勿重复提交!' })

/**
 * What the family has to pay now, as its order or the price may have changed since the page was opened; '' if it chooses
 * the amount itself. Undefined after a failure, which is reported.
 */
export async function amountNow(page: Page, { id, ...collection }: BillKey): Promise<string | undefined> {
  page.isSending = true
  const reply = await readCollection(collection)
  page.isSending = false
  if (stateAfter(reply) || !reply.data) return undefined
  const { type, mems = [] } = reply.data
  const bill = mems.find((row) => sameId(row.id, id))
  return bill && type !== TYPE.free ? `￥${toYuan(bill.pay_amount)}` : ''
}

/** For changes whose reply got lost: the bill shows whether they were made. */
export const settled = (
  { id, ...collection }: BillKey,
  isSettled: (bill: Bill) => boolean,
): Arrival<unknown> =>
  recentRecord({
    list: () => readRow(readCollection(collection), ({ mems = [] }) => ({ rows: mems, total: mems.length })),
    isSame: (bill) => sameId(bill.id, id) && isSettled(bill),
    // The same money must not be booked twice.
    correct: () => standsAsSent(),
  })

/** Asks for confirmation with the button's text, sends the request, and closes the page if it was successful. */
export async function confirmAndSend(
  page: Page,
  busyText: string,
  request: () => Promise<Reply>,
  arrived: Arrival<unknown>,
  amount = '',
): Promise<void> {
  if (!(await confirm(page.btnText, amount))) return
  await saveRecord(page, request, { btnText: busyText, loading: busyText, arrived, needsData: true })
}
