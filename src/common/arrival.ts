/**
 * Looks for a record whose request had no answer, so that nothing is filed twice. For `arrived` of `sending`:
 *
 *   arrived: recentRecord({
 *     list: () => this.$fn.api.getRepairIndex<Paged<Repair>>(NEWEST),
 *     time: ({ create_time }) => create_time,
 *     isOwn: ({ mem_id }) => sameId(mem_id, this.vuex_user.userInfo?.mem_id),
 *     isSame: ({ location }) => location === record.location,
 *   })
 */
import { succeeded, type Paged, type Reply } from '@/lib/http'
import { getUnix } from '@/lib/time'
import { modal } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import type { Loose, Open } from '@/store'
import { confirm } from './dialogs'
import { reportRefusal } from './failure'
import { rowsIn } from './stored'

/**
 * The answer that was lost. Nothing: the record isn't there. 'unknown': the service doesn't answer. 'unwanted': another
 * one is there, and the person doesn't want a second.
 */
export interface Arrival<Data> {
  /** `isCorrected`: the form holds something else by now than what was sent. */
  (
    since: number,
    record?: unknown,
    isCorrected?: boolean,
  ): Promise<Reply<Data> | 'unknown' | 'unwanted' | undefined>
  /** What the request holds; kept when its answer is lost. */
  record?: unknown
}

/** Asks a list for its newest rows, past the service's cache. */
export const NEWEST = { page: 1, limit: 10, refresh: 1 }

interface Lookup<Row, Sent> {
  /** The newest records, with the member's own among them. */
  list: () => Promise<Reply<Paged<Row>>>
  /** When a record was made. */
  time?: (row: Row) => Loose | undefined
  /** For a list that tells no times: the form's values, by which the record is found after they were corrected, too. */
  record?: Sent
  /** For a list that also holds other people's. */
  isOwn?: (row: Row) => boolean
  /** It holds what the form holds now, or what `record` held when the answer was lost. */
  isSame: (row: Row, record: Sent) => boolean
  /**
   * For what there can be only once. Brings the person's corrections into the record that has arrived, or says that it
   * stands (`standsAsSent`). Nothing: the person is asked about a second one.
   */
  correct?: (row: Row) => Promise<Reply<unknown>> | undefined
}

/** In ms. The phone's clock and the service's differ, and some records name only their minute. */
const TOLERANCE = 120_000
/** The same record within an hour is no other one, even if the phone's clock is badly set. */
const SAME_TOLERANCE = 3_600_000

/** For `correct`, where the service changes no such record. `stored` tells what it holds. */
export async function standsAsSent(stored = ''): Promise<Reply<unknown>> {
  await modal('刚才的内容已经提交成功', `${stored}现在的修改没有提交`, { showCancel: false })
  return { status: 200 }
}

/** `answerOf` makes of the record what the request itself would have answered, where that is something else. */
export function recentRecord<Row, Sent = unknown>(lookup: Lookup<Row, Sent>): Arrival<Row & Open>
export function recentRecord<Row, Data, Sent = unknown>(
  lookup: Lookup<Row, Sent>,
  answerOf: (row: Row) => Data,
): Arrival<Data>
export function recentRecord<Row, Sent>(
  { list, time = () => undefined, isOwn = () => true, isSame, record, correct }: Lookup<Row, Sent>,
  answerOf: (row: Row) => unknown = (row) => row,
): Arrival<unknown> {
  const find: Arrival<unknown> = async (since, lost, isCorrected) => {
    const reply = await list()
    if (!succeeded(reply)) {
      reportRefusal(reply)
      return 'unknown'
    }
    const rows = rowsIn(reply.data?.rows).filter(isOwn)
    const isSince = (row: Row, moment: number) => getUnix(time(row)) * 1000 >= moment
    // What was stored has the form of `record`.
    const holds = (row: Row, values: unknown) => isSame(row, values as Sent)
    const isRecent = (row: Row) => empty(time(row)) || isSince(row, since - SAME_TOLERANCE)
    // `isSame` may compare only what tells the record from others.
    const same = !isCorrected && rows.find((row) => holds(row, record) && isRecent(row))
    if (same) return { status: 200, msg: '已经提交成功', data: answerOf(same) }
    const isKnown = (row: Row) =>
      (holds(row, record) || (lost !== undefined && holds(row, lost))) && isRecent(row)
    const isFormer = (row: Row) =>
      correct || empty(time(row)) ? isKnown(row) : isSince(row, since - TOLERANCE)
    const former = rows.find(isFormer)
    if (!former) return undefined
    const correction = await correct?.(former)
    if (correction) return { ...correction, data: answerOf(former) }
    const question = '现在的内容与它不同，要另外再提交一份吗？'
    const wantsAnother = await confirm('刚才的内容已经提交成功', question, { confirmText: '再提交' })
    return wantsAnother ? undefined : 'unwanted'
  }
  return Object.assign(find, { record })
}
