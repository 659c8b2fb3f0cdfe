import type { Reply } from '@/lib/http'
import { toast } from '@/lib/uniapi'
import { isDone } from '../editing'
import { sending } from '../sending'

/** Sends a row's deletion and says how it went. True when the list has to be read again. */
export async function remove(
  page: Parameters<typeof sending>[0],
  request: () => Promise<Reply>,
): Promise<boolean> {
  // Refused after a lost answer, it may be gone already.
  let isUnsure = false
  const reply = await sending(page, request, { stays: true, reread: () => (isUnsure = true) })
  if (reply) toast(isDone(reply) ? '删除成功' : reply.msg)
  return isUnsure || isDone(reply)
}
