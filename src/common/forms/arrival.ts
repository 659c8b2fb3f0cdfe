/**
 * Finds a new record whose reply got lost, so that it isn't stored twice. If the user has changed the form meanwhile, only
 * they know whether that corrects the record or is about another matter, so they are asked.
 */
import { isMissing, succeeded, type Reply } from '@/lib/http'
import { getUnix } from '@/lib/time'
import { toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import type { Loose } from '@/store'
import { choose } from '../dialogs'
import { reportRefusal } from '../failure'
import { sameId } from '../list'
import { hasLeft, refreshListAround, type Arrival } from '../sending'
import { rowsIn } from '../stored'
import { pageOf, unsentOf, type Draft } from './draft'
import { storesOn } from './entry'
import { differsFrom, filledIn, type Lost } from './lost'
import { withTextLooks } from './merge'
import { fieldText } from './others'
import type { AnySpec } from './spec'
import { isSameText, textOf, valueOf } from './values'

/** In ms. How much older than its request a record may be. Requests have the service's time, to about a minute. */
const TOLERANCE = 120_000
const NOTICE_TIME = 3000
/** How much of a text the question shows. */
const SHOWN_LENGTH = 40
const SENT_BEFORE = '刚才的内容已经提交成功'
const CORRECT = '改成现在的内容'
const ANOTHER = '另外提交一份'

type Form = Parameters<typeof hasLeft>[0] & { isSending: boolean }
type Stored = { id?: Loose; create_time?: Loose; timestamp?: Loose }

const createdAt = (row: Stored) => row.create_time ?? row.timestamp

/** The fields in which a row differs from what was sent. */
export const differing = (row: Stored, draft: Draft, lost: Lost, { fields }: AnySpec) =>
  differsFrom(draft.withoutSecrets(lost), draft.read(fields(row)))

export function isSent(row: Stored, draft: Draft, lost: Lost, spec: AnySpec): boolean {
  if (lost.id !== undefined) return sameId(row.id, lost.id)
  const time = createdAt(row)
  if (!empty(time) && getUnix(time) * 1000 < lost.at - TOLERANCE) return false
  return spec.holds && lost.record
    ? spec.holds(withTextLooks(row), withTextLooks(lost.record))
    : !differing(row, draft, lost, spec).length
}

/** Undefined if the record isn't there, a failed reply if nobody can tell. */
async function findSent(draft: Draft, spec: AnySpec): Promise<Reply<Stored> | undefined> {
  const { lost } = draft
  const reply = await spec.list?.()
  if (!lost || !reply || isMissing(reply)) return undefined
  const { data: page, ...rest } = reply
  if (!succeeded(rest)) return rest
  const data = rowsIn<Stored>(page?.rows).find((row) => isSent(row, draft, lost, spec))
  return data && { ...rest, data }
}

/**
 * Whoever opens a stored record has seen that it arrived, so the form for the next one doesn't offer it again. After a
 * correction, it wouldn't be recognised there.
 */
export function forgetIfSent(form: Form, spec: AnySpec): void {
  const draft = unsentOf(form)
  if (!draft) return
  const stored = draft.read(spec.fields(spec.row))
  for (const store of storesOn(pageOf(form)?.route ?? '')) {
    const entry = store.read()
    // Only an editor's entry has `against`.
    if (!entry?.lost || entry.lost.id !== undefined || entry.against) continue
    const { at, changes, isWritten, lost } = entry
    // Another form on this page has other fields.
    const isSameForm = Object.keys(changes).every((path) => stored.has(path))
    if (!isSameForm || !isSent(spec.row, draft, lost, spec)) continue
    const sent = new Map(lost.written?.map(([path, text]) => [path, text]))
    const isChanged = Object.entries(changes).some(
      ([path, value]) => !isSameText(textOf(value), sent.get(path)),
    )
    // What was written since may correct this record or be another one: before it is sent, the user is asked.
    if (isWritten || isChanged) store.write({ ...entry, lost: { ...lost, id: spec.row.id } }, true)
    else store.write({ at, changes: {} }, false)
  }
}

/** When the form is opened again: if the record has arrived, the form is empty for another one. */
export async function emptyIfSent(form: Form, spec: AnySpec): Promise<void> {
  const draft = unsentOf(form)
  // Whether a correction has arrived can't be told from the record alone.
  if (!draft?.lost || draft.lost.id !== undefined || form.isSending) return
  // Not everything that was written since is stored: an ID number isn't, nor a file that was still being uploaded.
  if (draft.isWritten) return
  const found = await findSent(draft, spec)
  if (!found?.data || unsentOf(form) !== draft || form.isSending) return
  if (draft.isCorrected(spec.fields(found.data))) return
  draft.empty()
  // Nobody has told the list about the record.
  refreshListAround(form)
  toast(SENT_BEFORE, NOTICE_TIME)
}

/** What was sent, for people to read. Of a correction, nobody knows whether it has arrived: the record tells. */
function sentText(row: Stored, draft: Draft, lost: Lost, { fields, texts }: AnySpec): string {
  const stored = lost.id === undefined ? undefined : draft.read(fields(row))
  const lines = [...filledIn(lost)].flatMap(([path, text]) => {
    const name = draft.nameOf(path)
    const value = fieldText(draft, texts, path, valueOf(stored?.get(path) ?? text))
    return name && value ? `${name}：${value.slice(0, SHOWN_LENGTH)}` : []
  })
  return lines.join('\n')
}

/**
 * Looks for the record before the form is sent again. `sent` is what the form would send now, and `correct` is called if
 * that is to change the record.
 */
export function arrivalOf(
  form: Form,
  spec: AnySpec,
  sent: unknown,
  correct: (row: unknown) => void,
): Arrival<never> {
  const find: Arrival<unknown>['find'] = async () => {
    const draft = unsentOf(form)
    const { lost } = draft ?? {}
    const found = draft && (await findSent(draft, spec))
    if (!lost || !found) return undefined
    const { data: row, ...reply } = found
    if (!row) {
      reportRefusal(reply)
      return 'unknown'
    }
    // The same form may be sent in another way, such as to publish a draft.
    const isSame = lost.record === undefined || JSON.stringify(lost.record) === JSON.stringify(sent)
    const isCorrected = draft.isCorrected(spec.fields(row))
    if (!isCorrected && (!spec.change || (isSame && lost.id === undefined)))
      return { ...found, record: sent, row, msg: '已经提交成功' }
    if (isCorrected) {
      if (hasLeft(form)) return 'unwanted'
      const answers = spec.change ? [CORRECT, ANOTHER] : [ANOTHER]
      const content = sentText(row, draft, lost, spec)
      const chosen = await choose(answers, { title: SENT_BEFORE, content, cancelText: '返回查看' })
      if (chosen === undefined) return 'unwanted'
      if (answers[chosen] === ANOTHER) {
        draft.lost = undefined
        return undefined
      }
    }
    // If the reply to the correction gets lost, too, only the id tells which record it was about.
    draft.lost = { ...lost, id: row.id }
    correct(row)
    return undefined
  }
  // An ID number isn't stored on the phone.
  return { find, record: spec.holds && !spec.secret ? sent : undefined } as Arrival<never>
}
