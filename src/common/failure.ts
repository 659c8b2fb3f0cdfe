/**
 * For anything that a screen loads besides its lists and its stored record. Only a reply with status 200 may be shown,
 * even if it is empty. After any other, the screen keeps its content, or offers a retry if it has none yet.
 *
 *   <qor-empty v-else :loading="!inited" :failed="hasFailed" @retry="load" />
 *
 *   const reply = await this.$fn.api.attendanceLeave<DayLeave[]>({ dayinfo })
 *   this.hasFailed = reportFailure(reply)
 *   if (!this.hasFailed && reply.data) this.leaves = reply.data
 *
 * Some services refuse to send an empty list. Where nobody could begin otherwise, such as with a school's first semester,
 * only a missing answer counts as a failure: `reportFailure(reply) && !isMissing(reply)`.
 */
import { succeeded, type Reply } from '@/lib/http'
import { toast } from '@/lib/uniapi'
import { feedback } from '@/runtime/feedback'

/**
 * Whether a load failed. Says the service's message, in the `qor-empty` that then appears or else in a toast; the HTTP
 * layer has already reported network errors.
 */
export function reportFailure(reply: Reply<unknown>): boolean {
  const hasFailed = !succeeded(reply)
  if (hasFailed && reply.msg) feedback.toast({ title: reply.msg, isReason: true })
  return hasFailed
}

/** Toasts why a write was refused. Unlike a load, a write without a message still shows a text. */
export function reportRefusal({ status, msg }: Reply<unknown>): void {
  toast(msg || (status === undefined ? '' : '提交失败'))
}
