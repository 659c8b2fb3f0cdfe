/**
 * Finds a new record whose reply got lost, so that it isn't stored twice. If the user has changed the form meanwhile, only
 * they know whether that corrects the record or is about another matter, so they are asked.
 */
import { watch } from 'vue'
import { isMissing, quietly, succeeded, type Reply } from '@/lib/http'
import { getUnix } from '@/lib/time'
import { toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { state, type Loose } from '@/store'
import { choose } from '../dialogs'
import { reportRefusal } from '../failure'
import { sameId } from '../list'
import { hasLeft, refreshOpenLists, type Arrival } from '../sending'
import { rowsIn } from '../stored'
import { pageOf, unsentOf, type Draft } from './draft'
import { storesOn } from './entry'
import { running } from './lock'
import { differsFrom, filledIn, type Lost } from './lost'
import { withTextLooks } from './merge'
import { fieldText } from './others'
import type { AnySpec } from './spec'
import { isBlank, valueOf } from './values'

/** In ms. How much older than its request a record may be. Requests have the service's time, to about a minute. */
const TOLERANCE = 120_000
/** In ms. It doubles with each failure. */
const FIRST_DELAY = 5000
const NOTICE_TIME = 3000
/** How much of a text the question shows. */
const SHOWN_LENGTH = 40
const SENT_BEFORE = '刚才的内容已经提交成功'
const CORRECT = '改成现在的内容'
const ANOTHER = '另外提交一份'

type Form = Parameters<typeof hasLeft>[0] & { isSending: boolean }
type Stored = { id?: Loose; collection_id?: Loose; create_time?: Loose; timestamp?: Loose }

const idOf = (row: Stored) => row.id ?? row.collection_id
const createdAt = (row: Stored) => row.create_time ?? row.timestamp

/** The fields in which a row differs from what was sent. */
export const differing = (row: Stored, draft: Draft, lost: Lost, { fields }: AnySpec) =>
  differsFrom(draft.withoutSecrets(lost), draft.read(fields(row)))

export function isSent(row: Stored, draft: Draft, lost: Lost, spec: AnySpec): boolean {
  if (lost.id !== undefined) return sameId(idOf(row), lost.id)
  const time = createdAt(row)
  if (!empty(time) && getUnix(time) * 1000 < lost.at - TOLERANCE) return false
  return spec.holds && lost.record
    ? spec.holds(withTextLooks(row), withTextLooks(lost.record))
    : !differing(row, draft, lost, spec).length
}

/**
 * Undefined if the record isn't there, a failed reply if nobody can tell. Once found, it is recognised by its id, whatever
 * has become of it.
 */
async function findSent(draft: Draft, spec: AnySpec): Promise<Reply<Stored> | undefined> {
  const { lost } = draft
  const reply = lost && (await spec.list?.())
  if (!reply) return undefined
  const { data: page, ...rest } = reply
  const data = rowsIn<Stored>(page?.rows).find((row) => isSent(row, draft, lost, spec))
  if (!data && !succeeded(reply) && !isMissing(reply)) return rest
  // Nobody has told the list about the record.
  if (data && lost.id === undefined) refreshOpenLists(draft.form)
  lost.id = data && idOf(data)
  draft.store.identify(lost)
  return data && { status: 200, data }
}

/** The latest search for each form's lost record. */
const searches = new Map<string, symbol>()

/** Looks a record up as soon as the line answers, as somebody may change it later. */
export async function lookUpSent(draft: Draft, spec: AnySpec): Promise<Stored | undefined> {
  const search = Symbol()
  searches.set(draft.item, search)
  for (let delay = FIRST_DELAY; ; delay *= 2) {
    const reply = await quietly(() => findSent(draft, spec))
    if (!reply || reply.data) return reply?.data
    await new Promise<void>((resolve) => clock.setTimeout(resolve, delay))
    const isOnline = () => state.vuex_device.netStatus === 2
    if (!isOnline()) await new Promise((resolve) => watch(isOnline, resolve, { once: true }))
    // The form may have been opened or sent again, which begins another search.
    if (searches.get(draft.item) !== search || !draft.store.isOpen) return undefined
  }
}

/**
 * Whoever opens a stored record may change it. If its reply got lost, the form for a new one has to recognise it
 * afterwards, so that it doesn't offer the same text again.
 */
export function rememberSent(form: Form, spec: AnySpec): void {
  const draft = unsentOf(form)
  if (!draft || !spec.list) return
  for (const store of storesOn(pageOf(form)?.route ?? '')) {
    const { lost, against } = store.read() ?? {}
    // Only an editor's entry has `against`.
    if (lost && !against && isSent(spec.row, draft, lost, spec))
      store.identify({ ...lost, id: idOf(spec.row) })
  }
}

/** When the form is opened again: if the record has arrived, the form is empty for another one. */
export async function emptyIfSent(form: Form, spec: AnySpec): Promise<void> {
  const draft = unsentOf(form)
  if (!draft) return
  await running.get(draft.item)
  const row = await lookUpSent(draft, spec)
  if (!row || unsentOf(form) !== draft || form.isSending) return
  // Not everything that was written since is stored, such as an ID number.
  if (draft.isWritten || draft.isCorrected(spec.fields(row))) return
  // Whoever uses the form already may be adding a photo. The next try to send it finds the record, too.
  if (!draft.isTouched) draft.empty()
  toast(SENT_BEFORE, NOTICE_TIME)
}

/** What was sent, for people to read, as it is stored by now. Some lists leave out a part of it. */
function sentText(row: Stored, draft: Draft, { fields, texts }: AnySpec): string {
  const stored = draft.read(fields(row))
  const lines = [...filledIn(draft.lost)].flatMap(([path, text]) => {
    const name = draft.nameOf(path)
    const now = stored.get(path) ?? text
    const value = fieldText(draft, texts, path, valueOf(isBlank(now) ? text : now))
    return name && value ? `${name}：${value.slice(0, SHOWN_LENGTH)}` : []
  })
  return lines.join('\n')
}

/**
 * Looks for the record before the form is sent again. `sent` is what the form would send now, by the button `choice`, and
 * `correct` is called if that is to change the record.
 */
export function arrivalOf(
  form: Form,
  spec: AnySpec,
  sent: unknown,
  choice: number | undefined,
  correct: (row: unknown) => void,
): Arrival<never> {
  const find: Arrival<unknown>['find'] = async () => {
    const draft = unsentOf(form)
    const found = draft && (await findSent(draft, spec))
    if (!draft?.lost || !found) return undefined
    const { data: row, ...reply } = found
    if (!row) {
      reportRefusal(reply)
      return 'unknown'
    }
    // Another button may publish a draft.
    const isSame = draft.lost.choice === choice
    const isChanged = draft.isCorrected(spec.fields(row))
    if (!isChanged && (isSame || !spec.change))
      return { ...found, record: sent, row, msg: '已经提交成功', isFound: true }
    // Somebody may also have corrected the record elsewhere.
    if (isChanged || !isSent(row, draft, { ...draft.lost, id: undefined }, spec)) {
      if (hasLeft(form)) return 'unwanted'
      const answers = spec.change ? [CORRECT, ANOTHER] : [ANOTHER]
      const content = sentText(row, draft, spec)
      const chosen = await choose(answers, { title: SENT_BEFORE, content, cancelText: '返回查看' })
      if (chosen === undefined) return 'unwanted'
      if (answers[chosen] === ANOTHER) {
        draft.lost = undefined
        return undefined
      }
    }
    correct(row)
    return undefined
  }
  // An ID number isn't stored on the phone.
  return { find, record: spec.holds && !spec.secret ? sent : undefined, choice } as Arrival<never>
}
