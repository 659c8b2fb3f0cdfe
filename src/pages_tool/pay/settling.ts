// Shared by the forms for refunds, and for payments in cash.
import { recentRecord, standsAsSent, type Arrival } from '@/common/arrival'
import { confirm } from '@/common/dialogs'
import { sameId } from '@/common/list'
import { readRow } from '@/common/newest'
import { canSend, saveRecord } from '@/common/sending'
import type { Reply } from '@/lib/http'
import type { Loose } from '@/store'
import { readCollection, type Bill } from './record'

type Page = Parameters<typeof saveRecord>[0]

export const isFree = (page: Page): boolean => canSend(page, { busy: '请勿重复提交!' })

/** For changes whose reply got lost: the bill shows whether they were made. */
export const settled = (
  { id, ...collection }: Record<'collection_id' | 'classid' | 'id', Loose>,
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
): Promise<void> {
  if (!(await confirm(page.btnText))) return
  await saveRecord(page, request, { btnText: busyText, loading: busyText, arrived, needsData: true })
}
