// What the forms for a refund and for a payment by other means share.
import { confirm } from '@/common/dialogs'
import { isDone } from '@/common/editing'
import { canSend, closePage, sending } from '@/common/sending'
import type { Reply } from '@/lib/http'
import { toast } from '@/lib/uniapi'

type Page = Parameters<typeof sending>[0] & Parameters<typeof closePage>[0]

export const isFree = (page: Page): boolean => canSend(page, { busy: '请勿重复提交!' })

/** Asks with the button's own words, sends, and closes the page after a success. */
export async function confirmAndSend(
  page: Page,
  busyText: string,
  request: () => Promise<Reply>,
): Promise<void> {
  if (!(await confirm(page.btnText))) return
  const reply = await sending(page, request, { btnText: busyText, loading: busyText })
  if (!reply) return
  toast(reply.msg)
  if (isDone(reply)) closePage(page)
  else page.isSending = false
}
