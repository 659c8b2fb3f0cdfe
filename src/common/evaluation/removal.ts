/** Deleting a row of an evaluation's list. */
import type { Reply } from '@/lib/http'
import { act } from '../sending'

/** Deletes a row and toasts the outcome. Returns whether the list has to be reloaded. */
export async function remove(
  page: Parameters<typeof act>[0],
  request: () => Promise<Reply>,
): Promise<boolean> {
  // If an earlier reply got lost and this request is refused, the row may already be deleted.
  let isUnsure = false
  const options = { needsData: true, notice: '删除成功', reread: () => (isUnsure = true) }
  return Boolean(await act(page, request, options)) || isUnsure
}
