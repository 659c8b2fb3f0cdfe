/**
 * Finds out whether a record was stored although the reply got lost, so that it isn't stored twice. For `arrived` of
 * `sending`:
 *
 *   arrived: recentRecord({
 *     list: () => this.$fn.api.getRepairIndex<Paged<Repair>>(NEWEST),
 *     time: ({ create_time }) => create_time,
 *     isOwn: ({ mem_id }) => sameId(mem_id, this.vuex_user.userInfo?.mem_id),
 *     isSame: ({ location }) => location === record.location,
 *   })
 */
import { isMissing, succeeded, type Paged, type Reply } from '@/lib/http'
import { getUnix } from '@/lib/time'
import { modal } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import type { Loose, Open } from '@/store'
import { confirm } from './dialogs'
import { reportRefusal } from './failure'
import { rowsIn } from './stored'

/**
 * Looks for the record. Returns the reply that was lost, or undefined if the record doesn't exist. 'unknown' means that
 * the service didn't answer this time either, 'unwanted' that a similar record exists and the user doesn't want a
 * second one.
 */
export interface Arrival<Data> {
  /**
   * `isCorrected`: the user has changed the form since the request was sent. `mayAsk`: whether the user is still on the
   * page, and can answer a question.
   */
  (
    since: number,
    record?: unknown,
    isCorrected?: boolean,
    mayAsk?: () => boolean,
  ): Promise<Reply<Data> | 'unknown' | 'unwanted' | undefined>
  /** What the request contains; stored while its reply is missing, to recognise the record later. */
  record?: unknown
}

/** Asks a list for its newest rows, past the service's cache. */
export const NEWEST = { page: 1, limit: 10, refresh: 1 }

interface Lookup<Row, Sent> {
  /** The newest records, with the member's own among them. */
  list: () => Promise<Reply<Paged<Row>>>
  /** When a record was created. */
  time?: (row: Row) => Loose | undefined
  /** The form's values. Lists without creation times need them to find a record that was corrected since. */
  record?: Sent
  /** Needed if the list also holds other people's records. */
  isOwn?: (row: Row) => boolean
  /** Whether a row matches `record`. Called with the form's current values, and with those that were sent. */
  isSame: (row: Row, record: Sent) => boolean
  /**
   * For records of which there can be only one. Updates the stored record with the user's corrections, or tells the
   * user that it stays as it was sent (`standsAsSent`). If it returns nothing, the user is asked whether to submit a
   * second one.
   */
  correct?: (row: Row) => Promise<Reply<unknown>> | undefined
}

/** In ms. The phone's clock and the service's differ, and some creation times are only precise to the minute. */
const TOLERANCE = 120_000
/** In ms. An identical record may be this much older than the request, in case the phone's clock is wrong. */
const SAME_TOLERANCE = 3_600_000

/** For `correct`, if the service can't update such a record. `stored` is a sentence about what was submitted. */
export async function standsAsSent(stored = ''): Promise<Reply<unknown>> {
  await modal('刚才的内容已经提交成功', `${stored}现在的修改没有提交`, { showCancel: false })
  return { status: 200 }
}

/** `answerOf` turns the record into what the lost reply would have held, if that isn't the record itself. */
export function recentRecord<Row, Sent = unknown>(lookup: Lookup<Row, Sent>): Arrival<Row & Open>
export function recentRecord<Row, Data, Sent = unknown>(
  lookup: Lookup<Row, Sent>,
  answerOf: (row: Row) => Data,
): Arrival<Data>
export function recentRecord<Row, Sent>(
  { list, time = () => undefined, isOwn = () => true, isSame, record, correct }: Lookup<Row, Sent>,
  answerOf: (row: Row) => unknown = (row) => row,
): Arrival<unknown> {
  const find: Arrival<unknown> = async (since, lost, isCorrected, mayAsk = () => true) => {
    const reply = await list()
    // Some services refuse to answer with an empty list.
    if (!succeeded(reply) && !isMissing(reply)) {
      reportRefusal(reply)
      return 'unknown'
    }
    const rows = rowsIn(reply.data?.rows).filter(isOwn)
    const isSince = (row: Row, moment: number) => getUnix(time(row)) * 1000 >= moment
    // A stored `record` is JSON, so its type has to be restored.
    const holds = (row: Row, values: unknown) => isSame(row, values as Sent)
    const isRecent = (row: Row) => empty(time(row)) || isSince(row, since - SAME_TOLERANCE)
    // `isSame` may compare only identifying fields, so a corrected form must not count as identical.
    const same = !isCorrected && rows.find((row) => holds(row, record) && isRecent(row))
    if (same) return { status: 200, msg: '已经提交成功', data: answerOf(same) }
    const isKnown = (row: Row) =>
      (holds(row, record) || (lost !== undefined && holds(row, lost))) && isRecent(row)
    // Without what was sent, only the time can tell.
    const isFormer = (row: Row) =>
      correct || lost !== undefined || empty(time(row)) ? isKnown(row) : isSince(row, since - TOLERANCE)
    const former = rows.find(isFormer)
    if (!former) return undefined
    if (!mayAsk()) return 'unwanted'
    const correction = await correct?.(former)
    if (correction) return { ...correction, data: answerOf(former) }
    const question = '现在的内容与它不同，要另外再提交一份吗？'
    const wantsAnother = await confirm('刚才的内容已经提交成功', question, { confirmText: '再提交' })
    return wantsAnother ? undefined : 'unwanted'
  }
  return Object.assign(find, { record })
}
