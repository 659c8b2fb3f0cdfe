/**
 * A decision (a reply, a rating, an approval) is only sent if the record is still as the user has read it. Forms say what
 * it is based on with `facts`; buttons without a form call this:
 *
 *   await sending(this, () => decideOn(row, { newest, factsOf, show }, () => this.$fn.api.addReceipt(sent)))
 */
import { isMissing, succeeded, type Reply } from '@/lib/http'
import { plainText } from '@/lib/html/plain'
import { toText } from '@/lib/utils'
import type { Loose } from '@/store'
import { confirm } from '../dialogs'
import { pageOf, type Draft } from './draft'

/** The values of a record that matter for a decision, by label. */
export type Facts = Record<string, Loose | undefined>

/** Doesn't say by whom, as the change may come from the user's own second device. */
export const CHANGED = '这里已有别的修改'

export const changedFacts = (read: Facts, now: Facts): string[] =>
  Object.entries(now).flatMap(([name, value]) => (toText(value) === toText(read[name]) ? [] : name))

export const changedText = (names: string[]) => `${names.join('、')}有变动，请重新查看`

/** Shows which facts have changed, and asks whether to go on. */
function acceptFacts(changed: string[], now: Facts): Promise<boolean> {
  const texts = changed.map((name) => `${name}：${plainText(now[name]) || '无'}`)
  return confirm(CHANGED, texts.join('\n'), { confirmText: '仍要提交', cancelText: '返回' })
}

interface Decision<Row> {
  /** Reads the record again. */
  newest: () => Promise<Reply<Row>>
  factsOf: (row: Row) => Facts
  /** The record as it will be after the decision: if it already is, an earlier request arrived whose reply got lost. */
  decided?: Row
  /**
   * Shows the newer record, if it differs from what the user has read, or if the decision is refused. From then on it
   * counts as read.
   */
  show: (row: Row) => void
  /** The text that goes along: it may have been written for an earlier version of the record. */
  text?: Pick<Draft, 'answered' | 'form'>
  /** What to say if the record can't be found. By default, the service decides about such a record. */
  missing?: string
}

/**
 * Sends a decision if the record is still as the user has read it. Otherwise a dialog says what has changed and asks
 * whether to send it all the same: `send` gets the newest record. Returns undefined if the user goes back to the form.
 */
export async function decideOn<Row, Data>(
  row: Row,
  { decided, ...decision }: Decision<Row>,
  send: (row: Row) => Promise<Reply<Data> | undefined>,
): Promise<Reply<Data> | undefined> {
  const { newest, factsOf, show, text, missing } = decision
  const read = Object(text?.answered ?? factsOf(row))
  const { data, ...reply } = await newest()
  if (!succeeded(reply) && !isMissing(reply)) return reply
  if (!succeeded(reply) || data === undefined) return missing ? { status: 404, msg: missing } : send(row)
  const now = factsOf(data)
  const others = changedFacts(decided ? factsOf(decided) : read, now)
  const changed = changedFacts(read, now).filter((name) => others.includes(name))
  if (changed.length) {
    // Whoever has left isn't asked.
    if (text && pageOf(text.form)?.isLeft) return undefined
    show(data)
    // From here on, the user has read the newest version.
    if (text) text.answered = now
    return (await acceptFacts(changed, now)) ? decideOn(data, decision, send) : undefined
  }
  const answer = await send(data)
  // Somebody else may have made the same decision.
  if (answer?.status !== undefined && !succeeded(answer)) show(data)
  return answer
}
