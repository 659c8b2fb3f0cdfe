/**
 * For records that two people may have open at the same time. The one who saves second must neither undo the other's
 * changes, nor decide about a text that has changed since it was read.
 *
 * An editor only saves the user's own changes: before sending, `openForm` loads the record again and copies all other
 * fields into the form. If both have changed the same field, lists of files and people are merged; for anything else, a
 * dialog shows both texts and asks which to keep.
 *
 * A decision (a reply, a rating, an approval) is only sent if the record is still as the user has read it:
 *
 *   await sending(this, () => decideOn(row, { newest, factsOf, show }, () => this.$fn.api.addReceipt(sent)))
 */
import { isMissing, succeeded, type Paged, type Reply } from '@/lib/http'
import { plainText } from '@/lib/html/plain'
import { empty, isRecord, toText } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import type { Loose } from '@/store'
import { classChoices, gradeChoices, namesOf, subjectChoices } from './choices'
import { choose, confirm } from './dialogs'
import { sameId } from './list'
import { rowsIn } from './stored'
import { pageOf, unsentOf, type Conflict } from './unsent'

export interface Newest {
  /** Reads the stored record and returns the form's fields filled from it; no data if it can't be found. */
  read: () => Promise<Reply<object>>
  /** Labels of the fields, by path, such as "formData.title". */
  names?: Record<string, string>
  /** How to show a field that isn't stored as people read it. `other` is the other person's version. */
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  texts?: Record<string, (value: any, other: any) => string>
  /** False for automatic saves: if both sides have changed a field, nothing is saved instead of asking. */
  mayAsk?: boolean
}

/** The values of a record that matter for a decision, by label. */
export type Facts = Record<string, Loose | undefined>

/** Doesn't say by whom, as the change may come from the user's own second device. */
const CHANGED = '这里已有别的修改'
/** In ms. */
const FRESH_TIME = 10_000
const SHOWN_LENGTH = 80
/** How many characters of two long texts are shown before their first difference. */
const LEAD = 10

/** Asks a list for its newest rows, past the service's cache. */
export const NEWEST = { page: 1, limit: 10, refresh: 1 }

/** The query for a list around the row with the id `msgid`: the service answers with the tab that contains it. */
export const aroundRow = (msgid?: Loose) => ({ ...NEWEST, limit: 100, msgid })

/** Converts the record in a reply. A failed reply is passed on as it is. */
export async function readRow<Row, Value>(
  request: Promise<Reply<Row>>,
  valueOf: (row: Row) => Value,
): Promise<Reply<Value>> {
  const { data, ...reply } = await request
  return succeeded(reply) && !empty(data) ? { ...reply, data: valueOf(data as Row) } : reply
}

/** Reads a record that only a list provides; no data if it isn't there. */
export async function rowIn<Row extends { id?: Loose }>(
  list: Promise<Reply<Paged<Row>>>,
  id?: Loose,
): Promise<Reply<Row>> {
  const { data, ...reply } = await list
  return { ...reply, data: rowsIn(data?.rows).find((row) => sameId(row.id, id)) }
}

/**
 * Reads a record that only a list provides: `list` gets the query for its rows. The record is among the newest ones as a
 * rule, and all others would take long on a slow line.
 */
export async function findRow<Row extends { id?: Loose }>(
  id: Loose | undefined,
  list: (query: ReturnType<typeof aroundRow>) => Promise<Reply<Paged<Row>>>,
): Promise<Reply<Row>> {
  const query = aroundRow(id)
  const reply = await rowIn(list({ ...query, limit: NEWEST.limit }), id)
  return isMissing(reply) ? rowIn(list(query), id) : reply
}

/**
 * Reads a record while a question about it is open, so that nobody waits for it afterwards. If the question is answered
 * late, the record is read once more.
 */
export function readAhead<Row>(read: () => Promise<Reply<Row>>): () => Promise<Reply<Row>> {
  const reading = read()
  const startedAt = clock.now()
  return () => (clock.now() - startedAt > FRESH_TIME ? read() : reading)
}

/** The choices behind fields that contain ids, by field name, so that a dialog can show their texts. */
const CHOICES: Record<string, typeof gradeChoices | typeof classChoices | undefined> = {
  ...{ grade_id: gradeChoices, gradeid: gradeChoices, gradeids: gradeChoices },
  ...{ subject_id: subjectChoices, subjectid: subjectChoices },
  ...{ classid: classChoices, classids: classChoices },
}

function wordsOf(value: unknown): string {
  if (typeof value === 'boolean') return value ? '是' : '否'
  if (Array.isArray(value)) return value.map(wordsOf).filter(Boolean).join('、')
  if (isRecord(value)) return plainText(value.name ?? value.title ?? value.text ?? value.key)
  return plainText(value)
}

/** A field's value as people read it. `other` is the one with which it is compared. */
export function fieldText(texts: Newest['texts'], path: string, value: unknown, other = value): string {
  const choices = CHOICES[path.slice(path.indexOf('.') + 1)]
  const textOf = texts?.[path] ?? (choices ? () => namesOf(choices(), value) : wordsOf)
  return textOf(value, other)
}

/** Shortens two long texts to the part in which they differ. */
function excerptsOf(texts: string[]): string[] {
  const [one, other] = texts
  let same = 0
  while (same < one.length && one[same] === other[same]) same++
  let start = texts.some(({ length }) => length > SHOWN_LENGTH) ? Math.max(same - LEAD, 0) : 0
  // Half a time or number would read as another one.
  while (start && /[\d:.-]/.test(one[start - 1])) start--
  return texts.map((text) => {
    const end = start + SHOWN_LENGTH
    return (start ? '…' : '') + (text.slice(start, end) || '无') + (text.length > end ? '…' : '')
  })
}

/** How a dialog shows a field with the address of a picture. */
export const pictureText = (url: string) => url && '一张图片'

/** Takes others' changes over into the form. Returns undefined if the form may be sent, else the reason why not. */
export async function takeNewest(
  form: Parameters<typeof pageOf>[0],
  { read, names = {}, texts = {}, mayAsk = true }: Newest,
): Promise<Reply<never> | 'unwanted' | undefined> {
  // Whoever has sent a form may leave it before the reply.
  const unsent = unsentOf(form)
  const { data: newest, ...reply } = await read()
  // If the service has answered that there is no such record, it decides about the change itself.
  if (!succeeded(reply) && !isMissing(reply)) return reply
  if (!newest) return undefined
  const bothTexts = (both: Conflict) => {
    const { path } = both
    const [own, stored] = excerptsOf([
      fieldText(texts, path, both.own, both.stored),
      fieldText(texts, path, both.stored, both.own),
    ])
    return `${names[path] ?? unsent?.nameOf(path) ?? '内容'}\n我的：${own}\n已保存：${stored}`
  }
  const ask = async (both: Conflict[]) => {
    if (!mayAsk || pageOf(form)?.isLeft) return false
    const content = both.map(bothTexts).join('\n\n')
    const chosen = await choose(['用我的', '用已保存的'], {
      title: CHANGED,
      content,
      cancelText: '返回查看',
    })
    return chosen === undefined ? undefined : (['own', 'stored'] as const)[chosen]
  }
  const isReady = (await (unsentOf(form) ?? unsent)?.update(newest, ask)) ?? true
  return isReady ? undefined : 'unwanted'
}

export const changedFacts = (read: Facts, now: Facts): string[] =>
  Object.entries(now).flatMap(([name, value]) => (toText(value) === toText(read[name]) ? [] : name))

export const changedText = (names: string[]) => `${names.join('、')}有变动，请重新查看`

/** Shows which facts have changed, and asks whether to go on. */
export function acceptFacts(changed: string[], now: Facts): Promise<boolean> {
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
  /** The form with a text that goes along. It may have been written for an earlier version of the record. */
  form?: object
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
  const { newest, factsOf, show, form, missing } = decision
  const unsent = form && unsentOf(form)
  const read = Object(unsent?.answered ?? factsOf(row))
  const { data, ...reply } = await newest()
  if (!succeeded(reply) && !isMissing(reply)) return reply
  if (!succeeded(reply) || data === undefined) return missing ? { status: 404, msg: missing } : send(row)
  const now = factsOf(data)
  const others = changedFacts(decided ? factsOf(decided) : read, now)
  const changed = changedFacts(read, now).filter((name) => others.includes(name))
  if (changed.length) {
    show(data)
    // From here on, the user has read the newest version.
    if (unsent) unsent.answered = now
    return (await acceptFacts(changed, now)) ? decideOn(data, decision, send) : undefined
  }
  const answer = await send(data)
  // Somebody else may have made the same decision.
  if (answer?.status !== undefined && !succeeded(answer)) show(data)
  return answer
}
