/**
 * What a screen loads beside its lists and its stored record. Only status 200 says what there is, also when that is
 * nothing; after any other reply the screen keeps what it shows, or offers another try where that is nothing yet.
 *
 *   <qor-empty v-else :loading="!inited" :failed="hasFailed" @retry="load" />
 *
 *   const reply = await this.$fn.api.salaryView<SalarySlip>({ id })
 *   this.hasFailed = reportFailure(reply)
 *   if (!this.hasFailed && reply.data) this.slip = reply.data
 */
import { succeeded, type Reply } from '@/lib/http'
import { toast } from '@/lib/uniapi'

/** Whether a load failed. Toasts the service's message; the HTTP layer has already reported network errors. */
export function reportFailure(reply: Reply<unknown>): boolean {
  const hasFailed = !succeeded(reply)
  if (hasFailed) toast(reply.msg)
  return hasFailed
}

/** Toasts why a write was refused. Unlike a load, a write without a message still shows a text. */
export function reportRefusal({ status, msg }: Reply<unknown>): void {
  toast(msg || (status === undefined ? '' : '提交失败'))
}
