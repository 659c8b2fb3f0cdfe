/**
 * Sends an action once, however often it is tapped. Forms are sent by `saveForm` and `sendForm` (see `form.ts`).
 *
 *   <qor-button :busy="isSending" @click="remind">提醒</qor-button>
 *
 *   if (await act(this, () => this.$fn.api.homeworkRemind({ id }), { loading: '提醒中...' })) this.rest(task)
 *
 * For a button in a row, use `act` with `inRow`. Call `sending` directly only if you need the reply to a refused request:
 * after a success, the page's `isSending` then stays true, since the page is about to close; if it doesn't, pass `stays`.
 *
 * After a refusal, whose message is shown, or a network error, the form can be sent again, and the lists that may show
 * the record are reloaded. Nothing is sent while a file is uploading or after an upload has failed, since the file would
 * be missing. People who were signed out meanwhile sign in first, and return to the form. A panel works like a page, with
 * `isSending` in its own data.
 *
 * If the reply to a change gets lost, it may have been made all the same: `reread` reloads the record if the second
 * request is refused.
 */
import type { ComponentPublicInstance } from 'vue'
import { hasFailedUploads, hasUploads } from '@/kit/file-picker/uploads'
import { isRowBusy, setRowBusy } from '@/kit/paging/busy'
import { succeeded, type Reply } from '@/lib/http'
import { serviceClock } from '@/lib/service-clock'
import { go, mustSignIn, toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import { feedback } from '@/runtime/feedback'
import { usedControl } from '@/runtime/focus'
import { pages } from '@/runtime/pages'
import { state, type Loose } from '@/store'
import { reportRefusal } from './failure'
import { pageOf, unsentOf } from './forms/keep'
import { lock } from './forms/lock'
import { takeNewest, type Newest } from './forms/others'

type Part = Pick<ComponentPublicInstance, '$page' | '$parent'>
type Page = Part & Pick<ComponentPublicInstance, 'btnText' | 'isSending'>

interface Refusals {
  /** Toast for a tap while the request is running. */
  busy?: string
  /** Toast for a tap while a file is uploading. */
  uploading?: string
  /** Whether people without an account may send it, too. */
  forAll?: boolean
}

/** A new record that may have been stored although the reply got lost. */
export interface Arrival<Data> {
  /**
   * Looks for the record. Returns the reply that was lost, or undefined if the record doesn't exist. 'unknown' means that
   * the service didn't answer this time either, 'unwanted' that a similar record exists and the user doesn't want a
   * second one.
   */
  find(): Promise<Reply<Data> | 'unknown' | 'unwanted' | undefined>
  /** What the request contains; stored while its reply is missing, to recognise the record later. */
  record?: unknown
  /** The button that was tapped, where a form has several. */
  choice?: number
}

interface SendOptions<Data> extends Refusals {
  /** The page's `btnText` while the request runs. */
  btnText?: string
  /** Text of the loading indicator, which stays with the page; without it none shows. */
  loading?: string
  /** For a page that stays open after a success and may send again: a pop-up, a comment box, a row's action. */
  stays?: boolean
  /** For operations that answer without `data` when they did nothing: that counts as a refusal, whatever the status. */
  needsData?: boolean
  /** For a request that doesn't send the form itself: the form's unsent text is kept. */
  isAside?: boolean
  /** For a request that creates a record: keeps it from being stored twice. */
  arrived?: Arrival<Data>
  /** For an editor: takes others' changes to the record over into the form, just before it is sent. */
  newest?: Newest
  /**
   * For a request that changes a record: called if it is refused after an earlier reply got lost, as the change may be
   * made already. Any other refusal reloads the lists that may show the record.
   */
  reread?: () => void
}

/** Whether a form can be sent now; if not, toasts why. `sending` checks it, too: call it to check before validating. */
export function canSend(
  page: Page,
  { busy = '请等上一步完成', uploading = '请等待上传完成', forAll }: Refusals = {},
): boolean {
  if (page.isSending) toast(busy)
  else if (hasUploads(pageOf(page))) toast(uploading)
  else if (hasFailedUploads(pageOf(page))) toast('有文件上传失败,请重试或删除')
  // The request wouldn't go out.
  else if (Number(state.vuex_user.userInfo?.guest) === 1) toast('游客不能提交，请先退出当前账号再登录')
  else return forAll || !mustSignIn()
  return false
}

/** Reloads the lists that may show the record: on this component's page and below or, if it was left, on all pages. */
export function refreshOpenLists(part: Part): void {
  let page = hasLeft(part) ? pages.current() : pageOf(part)
  for (; page; page = pages.below(page)) page.$vm?.refreshList()
}

/** The locks of rows, by page and id. */
const rowLocks = new WeakMap<object, Map<string, Page>>()

/**
 * For an action in a list's row: locks only that record, which the list shows as busy. The next row doesn't wait.
 *
 *   if (await act(inRow(this, row), () => this.$fn.api.delVisit({ ids: row.id }))) removeRow(this.dataList, row.id)
 */
export function inRow(page: Part, { id }: { id?: Loose }): Page {
  const locks = rowLocks.get(page) ?? new Map<string, Page>()
  rowLocks.set(page, locks)
  const owner = pageOf(page)
  const lock: Page = locks.get(String(id)) ?? {
    ...{ $page: page.$page, $parent: page.$parent, btnText: '' },
    get isSending() {
      return isRowBusy(owner, id)
    },
    set isSending(isBusy) {
      setRowBusy(owner, id, isBusy)
    },
  }
  locks.set(String(id), lock)
  return lock
}

const isAccepted = <Data>(
  reply: Reply<Data>,
  { needsData }: { needsData?: boolean },
): reply is Reply<Data> & { data: Data } => succeeded(reply) && !(needsData && empty(reply.data))

/** Whether the user has gone back from the page that contains this component. */
export const hasLeft = (part: Part): boolean => Boolean(pageOf(part)?.isLeft)

/** Says how a request ended. Whoever has gone on to another page is told which one this is about. */
export function tell(part: Part, text?: string, time?: number): void {
  const title = hasLeft(part) && pageOf(part)?.title
  if (title && text) feedback.news(`${title}：${text}`, time)
  else toast(text, time)
}

/** Components whose last request got no reply. */
const withoutAnswer = new WeakSet<object>()

/** Sends a request. Returns the reply, successful or not, or undefined if nothing was sent. */
export async function sending<Data>(
  page: Page,
  request: () => Promise<Reply<Data> | undefined>,
  options: SendOptions<Data> = {},
): Promise<Reply<Data> | undefined> {
  if (!canSend(page, options)) return undefined
  const unsent = options.isAside ? undefined : unsentOf(page)
  const caption = page.btnText
  page.isSending = true
  if (options.btnText) page.btnText = options.btnText
  const outcome = carryOut(page, unsent, request, options)
  const isDone = outcome.then(
    (reply) => reply !== undefined && isAccepted(reply, options),
    () => false,
  )
  // Safari doesn't focus a tapped button: the focus would move from the locked field to any control nearby.
  if (unsent) usedControl()?.focus({ preventScroll: true })
  if (unsent) lock(unsent, isDone, !options.stays)
  try {
    return await outcome
  } finally {
    // A panel may show another record by now.
    const isShown = !unsent || unsentOf(page)?.item === unsent.item
    if (isShown) page.isSending = (await isDone) && !options.stays
    if (options.btnText) page.btnText = caption
  }
}

async function carryOut<Data>(
  page: Page,
  unsent: ReturnType<typeof unsentOf>,
  request: () => Promise<Reply<Data> | undefined>,
  options: SendOptions<Data>,
): Promise<Reply<Data> | undefined> {
  const { arrived } = options
  const former = unsent?.lost && (await arrived?.find())
  if (former === 'unknown') return {}
  const known = former === 'unwanted' ? undefined : former
  const halt = former === 'unwanted' ? former : options.newest && (await takeNewest(page, options.newest))
  // The list still shows the record without the other changes, or lacks it.
  if (halt === 'unwanted') refreshOpenLists(page)
  if (halt && halt !== 'unwanted') {
    tellRefusal(page, halt)
    return halt
  }
  // Not earlier: it would turn behind a question.
  const isShown = options.loading && !halt && !known && !hasLeft(page)
  const hideLoading = isShown ? feedback.loading({ title: options.loading }) : undefined
  const reply = halt ? undefined : known || (await sendOnce(unsent, request, options).finally(hideLoading))
  if (!reply) {
    if (hasLeft(page)) tell(page, '没有提交，内容已保留')
    return undefined
  }
  const isDone = isAccepted(reply, options)
  if (!isDone) tellRefusal(page, reply)
  // If the session has ended, the request failed because of that: ask the user to sign in again.
  if (!isDone && !options.forAll) mustSignIn()
  if (isDone) unsent?.settle()
  // Without a status, the session has ended, maybe because of the earlier request.
  else if (!reply.isLost && withoutAnswer.has(page) && options.reread) options.reread()
  // Somebody else may have changed the record, or this request has, although its reply got lost.
  else if (reply.isLost || reply.status !== undefined) refreshOpenLists(page)
  if (reply.isLost) withoutAnswer.add(page)
  else withoutAnswer.delete(page)
  return reply
}

function tellRefusal(page: Page, reply: Reply<unknown>): void {
  if (!hasLeft(page)) reportRefusal(reply)
  else tell(page, reply.isLost ? '没有收到回复，内容已保留' : reply.msg || '提交失败')
}

/** Marks the request as unanswered before it goes out, since the app may be closed before the reply arrives. */
async function sendOnce<Data>(
  unsent: ReturnType<typeof unsentOf>,
  request: () => Promise<Reply<Data> | undefined>,
  { arrived, newest }: SendOptions<Data>,
): Promise<Reply<Data> | undefined> {
  if (!unsent || !(arrived || newest)) return request()
  const { lost, written } = unsent
  const isCorrection = lost?.id !== undefined
  const { record } = arrived ?? {}
  // If two buttons were tapped, nobody knows which of them counted.
  const choice = isCorrection && lost.choice !== arrived?.choice ? undefined : arrived?.choice
  unsent.lost = { at: serviceClock.now(), ...lost, isCorrection, record, choice, written }
  const reply = await request()
  // Without a status, this request never went out; an earlier one may still have arrived.
  if (!reply?.isLost) unsent.lost = reply?.status === undefined || isCorrection ? lost : undefined
  return reply
}

export interface ActOptions<Data> extends SendOptions<Data> {
  /** The toast after a success, in place of the service's message; none if it is empty. */
  notice?: string
  /** How long the toast is shown; a form's page closes after it. */
  noticeTime?: number
}

/** Sends an action and shows the outcome. Returns the reply only if it worked. */
export async function act<Data>(
  page: Page,
  request: () => Promise<Reply<Data> | undefined>,
  { notice, noticeTime, ...options }: ActOptions<Data> = {},
): Promise<(Reply<Data> & { data: Data }) | undefined> {
  const reply = await sending(page, request, { stays: true, ...options })
  if (!reply || !isAccepted(reply, options)) return undefined
  // The school may have dealt with a record that was only found: "waiting for approval" would be wrong.
  tell(page, reply.isFound ? reply.msg : (notice ?? reply.msg), noticeTime)
  return reply
}

/** Closes this page, but not a page that was opened over it, nor the one below if the user has already gone back. */
export function closePage(page: Pick<ComponentPublicInstance, '$'>): void {
  if (!page.$.isUnmounted) go.call(page, 'back')
}
