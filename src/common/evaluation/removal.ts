/** Deleting a row of an evaluation's list. */
import type { Reply } from '@/lib/http'
import { toast } from '@/lib/uniapi'
import { isDone } from '../editing'
import { sending } from '../sending'

/** Deletes a row and toasts the outcome. Returns whether the list has to be reloaded. */
export async function remove(
  page: Parameters<typeof sending>[0],
  request: () => Promise<Reply>,
): Promise<boolean> {
  // If an earlier reply got lost and this request is refused, the row may already be deleted.
  let isUnsure = false
  const reply = await sending(page, request, { stays: true, reread: () => (isUnsure = true) })
  if (reply) toast(isDone(reply) ? '删除成功' : reply.msg)
  return isUnsure || isDone(reply)
}
