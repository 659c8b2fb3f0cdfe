/**
 * A form says once what it is; nothing that is typed into it gets lost, overwritten or sent twice.
 *
 *   openForm(this, {
 *     about: [id],
 *     fields: (row?: Repair) => ({ formData: formOf(row), annexList: filesOf(row) }),
 *     read: id ? () => api.getRepair({ id }) : undefined,
 *     record: ({ formData, annexList }) => ({ ...formData, img: textOf(annexList) }),
 *     add: api.addRepair,
 *     list: () => api.getRepairs({ ...NEWEST, memid }),
 *     change: (record) => api.modRepair({ ...record, id }),
 *   })
 *
 *   saveForm(this, { event: 'repairAdd' })   a page: sends, tells the opener, closes the page
 *   sendForm(this, { notice: '回复成功' })     a panel, which it closes, or a part of a page
 *
 * What follows from it; types ask for the lines that it takes:
 *
 *   - Unsent text is there again when the form is opened the next time, with a line that says so. `about` keeps the text
 *     for one record out of the others. Panels add a word of their own, such as ['reply', id].
 *   - The form is locked while it is being sent. Whoever leaves meanwhile is told how it ended.
 *   - Of a stored record, only what the user has changed is changed. Where somebody else has changed the same field, or
 *     what a decision is based on (`facts`), the user is asked first.
 *   - If the reply to a new record gets lost, it isn't stored twice: the next try finds it in `list`. That holds
 *     only the member's own records, or a colleague's with the same text would pass for the new one.
 *
 * For that, `fields` has to return the same values for a stored record as the user has filled in. It only computes, as it
 * also gets other versions of the record. They are merged field by field: values that only make sense together, such as a
 * length and its unit, are one field.
 */
import type { ComponentPublicInstance } from 'vue'
import { succeeded, type Paged, type Reply } from '@/lib/http'
import { toast } from '@/lib/uniapi'
import { empty, parse } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { pages } from '@/runtime/pages'
import type { PageEvent } from '@/runtime/pages/types'
import type { Loose } from '@/store'
import { confirm } from './dialogs'
import { arrivalOf, checkArrival, emptyIfSent } from './forms/arrival'
import { looksSame } from './merge'
import { acceptFacts, changedFacts, readAhead, type Facts, type Newest } from './newest'
import { act, canSend, closePage, hasLeft, tell, type ActOptions } from './sending'
import { readRecord } from './stored-record'
import { keepUnsent, unsentOf, type KeepOptions } from './unsent'

type Rare = Pick<
  KeepOptions,
  'hidden' | 'lists' | 'merges' | 'names' | 'omit' | 'onRestored' | 'secret' | 'whose'
>

export interface FormSpec<Fields, Row, Sent, Data> extends Rare, Pick<Newest, 'texts'> {
  /** Identifies the record among others on this page, by its id; in a panel, with a word of its own. */
  about: (Loose | undefined)[]
  /** What the user fills in, by the names of the component's data: empty, or filled from the stored record. */
  fields(row?: Row): Fields
  /** The stored record, if the page has it already. */
  row?: Row
  /** Reads the stored record. Without `row`, the page shows that it is loading until the record is there. */
  read?(): Promise<Reply<Row>>
  /**
   * What is sent, from the fields and the newest stored record, or a text that says what is wrong. In a panel it must
   * read nothing else of the component, which may show another record by then.
   */
  record(fields: Fields, row?: Row): Sent | string
  /** Stores a new record. Returns nothing if the user changes their mind about a last question. */
  add?(record: NoInfer<Sent>): Promise<Reply<Data> | undefined>
  /**
   * The member's own newest records, to find a new one whose reply got lost. If it has other people's, too, `holds`
   * tells them apart.
   */
  list?(): Promise<Reply<Paged<Row>>>
  /**
   * Whether a row is the record that was sent, for services that fill in a title or a time. By default, the row's fields
   * are compared with those that were filled in.
   */
  holds?(row: Row, record: NoInfer<Sent>): boolean
  /** Changes the stored record. For a new one: corrects it, if it was stored although the reply got lost. */
  change?(record: NoInfer<Sent>, row: Row): Promise<Reply<Data>>
  /** For an answer or a decision: what it is based on, by label. */
  facts?(row: Row): Facts
  /** Shows the record's newest version, if it isn't the one that the user has read. */
  show?(row: Row): void
}

// eslint-disable-next-line @typescript-eslint/no-explicit-any
export type AnySpec = FormSpec<any, any, any, any>

/**
 * A reply with the record that was sent, as many services only answer with a number, and the stored one on which it was
 * based.
 */
export type Sent<Data, Record, Row = unknown> = Reply<Data> & { record: Record; row: Row }

type Part = Parameters<typeof keepUnsent>[0] & Parameters<typeof act>[0]
type Page = Part & Pick<ComponentPublicInstance, 'validateForm'>

const NOTICE_TIME = 3000

/** Only the finished app does without: the journeys' build has a mode of its own. */
const IS_CHECKED = import.meta.env.MODE !== 'production'

const opened = new WeakMap<object, AnySpec>()

/**
 * What types ask for. A form says `list: undefined` where a record that is stored twice does no harm, and
 * `read: undefined` where a change can't undo anybody else's.
 */
type Complete<Spec> = (Spec extends { add: unknown } ? { list: unknown } : unknown) &
  (Spec extends { row: unknown; change: unknown } ? { read: unknown } : unknown)

export function openForm<Fields extends object, Row, Record, Data, Spec>(
  form: Part & Fields & Partial<Parameters<typeof readRecord>[0]>,
  spec: FormSpec<Fields, Row, Record, Data> & Spec & Complete<Spec>,
): void {
  const begin = (row?: Row) => {
    const fields = spec.fields(row)
    Object.assign(form, fields)
    opened.set(form, { ...spec, row })
    const isStored = row !== undefined
    keepUnsent(form as Part & { [name: string]: unknown }, Object.keys(fields), {
      ...spec,
      stored: isStored,
      answers: isStored ? spec.facts?.(row) : undefined,
    })
    if (!isStored) void emptyIfSent(form, spec as AnySpec)
  }
  if (spec.row !== undefined || !spec.read) begin(spec.row)
  else void readRecord(form as Parameters<typeof readRecord>[0], spec.read(), begin)
}

function specOf(form: object): AnySpec {
  const spec = opened.get(form)
  if (!spec) throw new Error('The form was sent before `openForm` was called')
  return spec
}

/** The names of the fields that the user fills in are those that `fields` returns. */
const fieldsOf = (form: object, { fields, row }: AnySpec): object =>
  Object.fromEntries(Object.keys(fields(row)).map((name) => [name, Reflect.get(form, name)]))

interface Asking {
  /** A question before the form is sent. */
  ask?: string
}

interface SendingOptions<Data> extends Omit<ActOptions<Data>, 'arrived' | 'newest'>, Asking {
  /** Closes the panel after a refusal, too. Its text is kept. */
  closesRefused?: boolean
}

interface SavingOptions<Data, Record, Row> extends SendingOptions<Data> {
  /** The event sent to the page that opened this one, with the reply or the result of `payload`. */
  event?: PageEvent
  payload?(reply: Sent<Data, Record, Row>): unknown
  /** Further arguments of the event. */
  more?(): unknown[]
}

/** What both ways of sending need: the options for `act`, and the request. */
async function prepare(form: Page, { ask }: Asking) {
  const spec = specOf(form)
  const { read, fields, row, texts, names } = spec
  if (form.$refs.form && !(await form.validateForm())) return undefined
  const filledIn = parse(JSON.stringify(fieldsOf(form, spec)), {})
  const early = spec.record(filledIn, row)
  if (typeof early === 'string') return void toast(early)

  // Nobody waits for the record if it arrives while the question is open.
  const reading = row === undefined || !read ? undefined : readAhead(read)
  if (ask && !(await confirm(ask))) return undefined

  const unsent = unsentOf(form)
  /** A panel may show another record before the reply is there. */
  const hasMovedOn = () => ![undefined, unsent?.item].includes(unsentOf(form)?.item)
  let newest = row
  const newestFields = async () => {
    const { data, ...reply } = (await reading?.()) ?? {}
    if (!succeeded(reply) || empty(data)) return reply
    newest = data
    const stored = fields(data)
    const isSame = looksSame(stored, fields(row))
    if (!isSame) spec.show?.(data)
    if (!hasMovedOn()) return { ...reply, data: stored }
    return isSame ? reply : { msg: '内容已有别的修改，没有提交' }
  }
  const request = async () => {
    const record = spec.record(hasMovedOn() ? filledIn : fieldsOf(form, spec), newest)
    if (typeof record === 'string') return { msg: record }
    if (spec.facts && !(await factsStand(form, unsent, spec, newest, record))) return undefined
    const reply = await (newest === undefined ? spec.add?.(record) : spec.change?.(record, newest))
    if (IS_CHECKED && newest === undefined && unsent && succeeded(reply ?? {}))
      void checkArrival(unsent, spec)
    // Somebody else may have made the same decision.
    if (row !== undefined && reply?.status !== undefined && !succeeded(reply) && newest !== row)
      spec.show?.(newest)
    return reply && { ...reply, record, row: newest }
  }
  const safety: Pick<ActOptions<never>, 'arrived' | 'newest'> = row === undefined
    ? { arrived: spec.list && arrivalOf(form, spec, early, (stored) => (newest = stored)) }
    : { newest: reading && { read: newestFields, texts, names } }
  return { request, safety }
}

/**
 * Whether an answer may be sent: what it is about must be as it was when the answer was written, or the user accepts the
 * changes. If the record already is as `record` makes it, an earlier request has arrived.
 */
async function factsStand(
  form: Part,
  unsent: ReturnType<typeof unsentOf>,
  { facts = () => ({}), row, show }: AnySpec,
  newest: unknown,
  record: unknown,
): Promise<boolean> {
  const now = facts(newest)
  const others = changedFacts(facts({ ...row, ...Object(record) }), now)
  const changed = changedFacts(Object(unsent?.answered), now).filter((name) => others.includes(name))
  if (!changed.length) return true
  if (hasLeft(form)) return false
  show?.(newest)
  // From here on, the user has read the newest version.
  if (unsent) unsent.answered = now
  return acceptFacts(changed, now)
}

/** Sends a page's form, shows the outcome, tells the opener and closes the page. */
export async function saveForm<Data = unknown, Record = unknown, Row = unknown>(
  page: Page & Pick<ComponentPublicInstance, '$' | 'eventChannel'>,
  { event, payload = (reply) => reply, more = () => [], ...options }: SavingOptions<Data, Record, Row> = {},
): Promise<void> {
  const { notice, noticeTime = notice ? NOTICE_TIME : undefined } = options
  const sent = await sendForm<Data, Record, Row>(page, { stays: false, ...options, noticeTime })
  if (!sent) return
  if (event) page.eventChannel.emit(event, payload(sent), ...more())
  if (noticeTime) clock.setTimeout(() => leaveSent(page), noticeTime)
  else closePage(page)
}

/** Closes a page that was sent, along with any sheet or dialog that was opened over it while the toast was showing. */
function leaveSent(page: Parameters<typeof saveForm>[0]): void {
  if (page.$page && page.$page === pages.current()) pages.uncover()
  closePage(page)
}

/** Sends a panel's form and closes the panel, or a form in a page that stays open. Returns the reply if it worked. */
export async function sendForm<Data = unknown, Record = unknown, Row = unknown>(
  form: Page,
  { ask, closesRefused, ...options }: SendingOptions<Data> = {},
): Promise<Sent<Data, Record, Row> | undefined> {
  if (!canSend(form, options)) return undefined
  const unsent = unsentOf(form)
  const ready = await prepare(form, { ask })
  if (!ready) return undefined
  let isRefused = false
  const request = async () => {
    const reply = (await ready.request()) as Sent<Data, Record, Row> | undefined
    isRefused = reply?.status !== undefined && !reply.isLost
    return reply
  }
  const reply = await act(form, request, { ...options, ...ready.safety })
  // Without a notice, the outcome is only seen on the page.
  if (reply && options.notice === '' && hasLeft(form)) tell(form, reply.msg)
  if (reply || (closesRefused && isRefused)) unsent?.closePanel()
  return reply as Sent<Data, Record, Row> | undefined
}
