/**
 * A form says once what it is; nothing that is typed into it gets lost, overwritten or sent twice.
 *
 *   openForm(this, {
 *     about: [id],
 *     fields: (row?: Repair) => ({ formData: formOf(row), annexList: getAttachList(row?.img) }),
 *     read: id ? () => api.getRepair({ id }) : undefined,
 *     record: ({ formData, annexList }) => ({ ...formData, img: getAttachData(annexList) }),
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
import { succeeded, type Reply } from '@/lib/http'
import { toast } from '@/lib/uniapi'
import { empty, parse } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { pages } from '@/runtime/pages'
import type { PageEvent } from '@/runtime/pages/types'
import { confirm } from '../dialogs'
import { readAhead } from '../newest'
import { act, canSend, closePage, hasLeft, tell, type ActOptions } from '../sending'
import { readRecord } from '../stored-record'
import { arrivalOf, emptyIfSent, lookUpSent, rememberSent } from './arrival'
import { checkAbout, checkArrival } from './checks'
import { decideOn } from './decision'
import { keepUnsent, unsentOf } from './keep'
import { looksSame } from './merge'
import type { AnySpec, Complete, FormSpec } from './spec'

/**
 * A reply with the record that was sent, as many services only answer with a number, and the stored one on which it was
 * based.
 */
export type Sent<Data, Record, Row = unknown> = Reply<Data> & { record: Record; row: Row }

type Part = Parameters<typeof keepUnsent>[0] & Parameters<typeof act>[0]
type Page = Part & Pick<ComponentPublicInstance, 'validateForm'>

const NOTICE_TIME = 3000

const opened = new WeakMap<object, AnySpec>()

export function openForm<Fields extends object, Row, Record, Data, Spec>(
  form: Part & Fields & Partial<Parameters<typeof readRecord>[0]>,
  spec: FormSpec<Fields, Row, Record, Data> & Spec & Complete<Spec>,
): void {
  const begin = (row?: Row) => {
    const fields = spec.fields(row)
    const own: AnySpec = { ...spec, row }
    Object.assign(form, fields)
    opened.set(form, own)
    const isStored = row !== undefined
    keepUnsent(form as Part & { [name: string]: unknown }, Object.keys(fields), {
      ...spec,
      stored: isStored,
      answers: isStored ? spec.facts?.(row) : undefined,
    })
    if (isStored) rememberSent(form, own)
    else void emptyIfSent(form, own)
    checkAbout(row, own)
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

interface SendingOptions<Data> extends Omit<ActOptions<Data>, 'arrived' | 'newest'> {
  /** A question before the form is sent. */
  ask?: string
  /**
   * What the tapped button adds, such as whether to publish: the last argument of `record`. Kept in the page's data, it
   * would change when another button is tapped during the request.
   */
  choice?: number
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
async function prepare(form: Page, { ask, choice }: SendingOptions<never>) {
  const spec = specOf(form)
  const { read, fields, row, texts, names } = spec
  if (form.$refs.form && !(await form.validateForm())) return undefined
  const filledIn = parse(JSON.stringify(fieldsOf(form, spec)), {})
  const early = spec.record(filledIn, row, choice)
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
    const latest = () => spec.record(hasMovedOn() ? filledIn : fieldsOf(form, spec), newest, choice)
    // A new record may contain the current time, and is recognised by it after a lost reply.
    const record = newest === undefined ? early : latest()
    if (typeof record === 'string') return { msg: record }
    const { add, change, facts, show = () => {} } = spec
    const send = async (base: unknown) => (base === undefined ? add?.(record) : change?.(record, base))
    const isNew = newest === undefined
    const decide = (factsOf: NonNullable<typeof facts>) => {
      const decision = { factsOf, show, text: unsent, decided: { ...row, ...Object(record) } }
      return decideOn(row, { ...decision, newest: async () => ({ status: 200, data: newest }) }, send)
    }
    const reply = await (facts && row !== undefined ? decide(facts) : send(newest))
    if (isNew && succeeded(reply ?? {})) void checkArrival(unsent, spec)
    if (isNew && reply?.isLost && unsent) void lookUpSent(unsent, spec)
    return reply && { ...reply, record, row: newest }
  }
  const safety: Pick<ActOptions<never>, 'arrived' | 'newest'> = row === undefined
    ? { arrived: spec.list && arrivalOf(form, spec, early, choice, (stored) => (newest = stored)) }
    : { newest: reading && { read: newestFields, texts, names } }
  return { request, safety }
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
  { ask, choice, closesRefused, ...options }: SendingOptions<Data> = {},
): Promise<Sent<Data, Record, Row> | undefined> {
  if (!canSend(form, options)) return undefined
  const unsent = unsentOf(form)
  const ready = await prepare(form, { ask, choice })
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
