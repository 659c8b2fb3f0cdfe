/**
 * Sends a form once, however often it is tapped.
 *
 *   <qor-button :busy="isSending" @click="submit">{{ btnText }}</qor-button>
 *
 *   if (!(await this.validateForm())) return
 *   await saveRecord(this, () => this.$fn.api.addRepairItem(record), { loading: '报修中...', event: 'repairAdd' })
 *
 * `sending` alone is for what doesn't end with the page: it gives the reply. After a success the page's `isSending`
 * stays on, since the page is about to close; a page that stays open passes `stays`, or resets `isSending` itself. A
 * refusal or a lost network frees the form. Nothing is sent while a file picker or an editor on the page is uploading,
 * or while a picker holds a file that failed: the form would go out without it. A panel beside the page sends the same
 * way, with `isSending` in its own data.
 *
 * A refusal shows its message by itself. Whoever was signed out meanwhile is led to the sign-in page, and back to the
 * form.
 *
 * When the answer of a request that makes a record gets lost, nobody knows whether the record is there. `arrived` says
 * where to look before it is made again, and `reread` does for a change what the next refusal then means.
 */
import type { ComponentPublicInstance } from 'vue'
import { hasFailedUploads, hasUploads } from '@/kit/file-picker/uploads'
import { succeeded, type Reply } from '@/lib/http'
import { serviceClock } from '@/lib/service-clock'
import { go, mustSignIn, toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { feedback } from '@/runtime/feedback'
import { pages } from '@/runtime/pages'
import type { PageEvent } from '@/runtime/pages/types'
import type { Arrival } from './arrival'
import { reportRefusal } from './failure'
import { takeNewest, type Newest } from './newest'
import { pageOf, unsentOf } from './unsent'

type Part = Pick<ComponentPublicInstance, '$page' | '$parent' | 'refreshList'>
type Page = Part & Pick<ComponentPublicInstance, 'btnText' | 'isSending'>

interface Refusals {
  /** Toast for a tap while the request runs; none by default. */
  busy?: string
  /** Toast for a tap while a file is uploading. */
  uploading?: string
  /** Also for people without an account. */
  forAll?: boolean
}

interface SendOptions<Data> extends Refusals {
  /** The page's `btnText` while the request runs. */
  btnText?: string
  /** Text of the loading indicator; without it none shows. */
  loading?: string
  /** The page stays open after a success and may send again: a pop-up, a comment box, a row's action. */
  stays?: boolean
  /** The service sends no `data` for what it didn't do: such a reply counts as a refusal, whatever its status. */
  needsData?: boolean
  /** Another request than the form's own: what is typed stays kept. */
  isAside?: boolean
  /** For a request that makes a record: looked for before it is made again, when an answer was lost. */
  arrived?: Arrival<Data>
  /** For an editor: takes over what others have changed in the record, just before the request reads the form. */
  newest?: Newest
  /**
   * For a change of a record: called when it is refused after an answer was lost, since it may be made already. Unless
   * given, the list of the page loads again.
   */
  reread?: () => void
}

/** The check that `sending` starts with, for a form that makes it before it validates or asks. Toasts the reason. */
export function canSend(page: Page, { busy, uploading = '请等待上传完成', forAll }: Refusals = {}): boolean {
  if (page.isSending) toast(busy)
  else if (hasUploads(pageOf(page))) toast(uploading)
  else if (hasFailedUploads(pageOf(page))) toast('有文件上传失败,请重试或删除')
  else return forAll || !mustSignIn()
  return false
}

const NOTICE_TIME = 3000

/** Also for a panel in the page. */
function refreshListAround(part: Part): void {
  if (part.$page || !part.$parent) part.refreshList()
  else refreshListAround(part.$parent)
}

const isAccepted = (reply: Reply<unknown>, { needsData }: { needsData?: boolean }) =>
  succeeded(reply) && !(needsData && empty(reply.data))

/** Components whose last request went out and had no answer. */
const withoutAnswer = new WeakSet<object>()

/** The reply, successful or not; nothing when the request wasn't sent. */
export async function sending<Data>(
  page: Page,
  request: () => Promise<Reply<Data>>,
  options: SendOptions<Data> = {},
): Promise<Reply<Data> | undefined> {
  if (!canSend(page, options)) return undefined
  const unsent = options.isAside ? undefined : unsentOf(page)
  const caption = page.btnText
  let isLocked = false
  page.isSending = true
  if (options.btnText) page.btnText = options.btnText
  try {
    const { arrived } = options
    const lost = unsent?.lost
    const former = lost && arrived && (await arrived(lost.at, lost.record, unsent.isCorrected))
    if (former === 'unknown') return {}
    if (former === 'unwanted') return undefined
    const halt = options.newest && (await takeNewest(page, options.newest))
    if (halt === 'unwanted') return undefined
    if (halt) {
      reportRefusal(halt)
      return halt
    }
    if (options.loading) feedback.loading({ title: options.loading, mask: true })
    const reply = former || (await sendOnce(unsent, request, arrived))
    const isDone = isAccepted(reply, options)
    if (!isDone) reportRefusal(reply)
    else if (former) toast(reply.msg)
    // The request may have found the session ended, and the password changed on another phone.
    if (!isDone && !options.forAll) mustSignIn()
    isLocked = isDone && !options.stays
    if (isDone) unsent?.settle()
    else if (!reply.isLost && withoutAnswer.has(page)) {
      if (options.reread) options.reread()
      else refreshListAround(page)
    }
    if (reply.isLost) withoutAnswer.add(page)
    else withoutAnswer.delete(page)
    return reply
  } finally {
    page.isSending = isLocked
    if (options.btnText) page.btnText = caption
    if (options.loading) feedback.hideLoading()
  }
}

/** The app may end before the answer comes, so the request counts as lost from when it goes out. */
async function sendOnce<Data>(
  unsent: ReturnType<typeof unsentOf>,
  request: () => Promise<Reply<Data>>,
  arrived?: Arrival<Data>,
): Promise<Reply<Data>> {
  if (!unsent || !arrived) return request()
  const { lost, written } = unsent
  unsent.lost = { at: lost?.at ?? serviceClock.now(), record: arrived.record, written }
  const reply = await request()
  // Without a status it never went out, and an earlier one may still have arrived.
  if (!reply.isLost) unsent.lost = reply.status === undefined ? lost : undefined
  return reply
}

interface SaveOptions<Data> extends SendOptions<Data> {
  /** Tells the opener, with the whole reply unless `payload` makes something else of it. */
  event?: PageEvent
  payload?: (reply: Reply<Data>) => unknown
  /** Further values for the opener. */
  more?: () => unknown[]
  /** A success shows no toast, which would replace one of the page's own. */
  isQuiet?: boolean
  /** What a success says, in place of the service's message. */
  notice?: string
  /** Alone, it gives that time to the service's own message. */
  noticeTime?: number
}

/** Sends a page's form, says what came of it, tells the opener and closes the page. */
export async function saveRecord<Data>(
  page: Page & Pick<ComponentPublicInstance, '$' | 'eventChannel'>,
  request: () => Promise<Reply<Data>>,
  {
    event,
    payload = (reply) => reply,
    more = () => [],
    isQuiet,
    notice,
    noticeTime = notice ? NOTICE_TIME : undefined,
    ...options
  }: SaveOptions<Data>,
): Promise<void> {
  const reply = await sending(page, request, options)
  if (!reply) return
  if (!isAccepted(reply, options)) return toast(reply.msg)
  if (!isQuiet) toast(notice ?? reply.msg, noticeTime)
  if (event && !empty(reply.data)) page.eventChannel.emit(event, payload(reply), ...more())
  if (noticeTime) clock.setTimeout(() => leaveSent(page), noticeTime)
  else closePage(page)
}

/** Nobody needs the sheet or question any more that was opened on the form while it said "saved". */
function leaveSent(page: Page & Pick<ComponentPublicInstance, '$'>): void {
  if (page.$page && page.$page === pages.current()) pages.uncover()
  closePage(page)
}

/** Closes this page, and neither one that was opened over it meanwhile nor, after the user has left it, the one below. */
export function closePage(page: Pick<ComponentPublicInstance, '$'>): void {
  if (!page.$.isUnmounted) go.call(page, 'back')
}
