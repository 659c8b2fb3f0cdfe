/**
 * Sends a form once, however often it is tapped.
 *
 *   <qor-button :busy="isSending" @click="submit">{{ btnText }}</qor-button>
 *
 *   if (!(await this.validateForm())) return
 *   const reply = await sending(this, () => this.$fn.api.addRepairItem(record), { loading: '报修中...' })
 *   if (!reply) return
 *   this.$fn.toast(reply.msg)
 *   if (succeeded(reply)) closePage(this)
 *
 * After a success the page's `isSending` stays on, since the page is about to close; a page that stays open passes
 * `stays`, or resets `isSending` itself. A refusal or a lost network frees the form. Nothing is sent while a file
 * picker or an editor on the page is uploading, or while a picker holds a file that failed: the form would go out
 * without it. A panel beside the page sends the same way, with `isSending` in its own data.
 */
import type { ComponentPublicInstance } from 'vue'
import { hasFailedUploads, hasUploads } from '@/kit/file-picker/uploads'
import { succeeded, type Reply } from '@/lib/http'
import { go, toast } from '@/lib/uniapi'
import { feedback } from '@/runtime/feedback'

type Page = Pick<ComponentPublicInstance, '$page' | '$parent' | 'btnText' | 'isSending'>

/** Only the page itself has `$page`; a panel finds it above. */
const pageOf = (part: Page): Page['$page'] => part.$page ?? (part.$parent && pageOf(part.$parent))

interface Refusals {
  /** Toast for a tap while the request runs; none by default. */
  busy?: string
  /** Toast for a tap while a file is uploading. */
  uploading?: string
}

interface SendOptions extends Refusals {
  /** The page's `btnText` while the request runs. */
  btnText?: string
  /** Text of the loading indicator; without it none shows. */
  loading?: string
  /** The page stays open after a success and may send again: a pop-up, a comment box, a row's action. */
  stays?: boolean
}

/** The check that `sending` starts with, for a form that makes it before it validates or asks. Toasts the reason. */
export function canSend(page: Page, { busy, uploading = '请等待上传完成' }: Refusals = {}): boolean {
  if (page.isSending) toast(busy)
  else if (hasUploads(pageOf(page))) toast(uploading)
  else if (hasFailedUploads(pageOf(page))) toast('有文件上传失败,请重试或删除')
  else return true
  return false
}

/** The reply, successful or not; nothing when the request wasn't sent. */
export async function sending<Data>(
  page: Page,
  request: () => Promise<Reply<Data>>,
  options: SendOptions = {},
): Promise<Reply<Data> | undefined> {
  if (!canSend(page, options)) return undefined
  const caption = page.btnText
  let isLocked = false
  page.isSending = true
  if (options.btnText) page.btnText = options.btnText
  if (options.loading) feedback.loading({ title: options.loading, mask: true })
  try {
    const reply = await request()
    isLocked = succeeded(reply) && !options.stays
    return reply
  } finally {
    page.isSending = isLocked
    if (options.btnText) page.btnText = caption
    if (options.loading) feedback.hideLoading()
  }
}

/** Goes back, unless the user already left during a slow request: that would close the page below. */
export function closePage(page: Pick<ComponentPublicInstance, '$'>): void {
  if (!page.$.isUnmounted) go('back')
}
