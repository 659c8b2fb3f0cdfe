/** Deleting a row of an evaluation's list. */
import type { Reply } from '@/lib/http'
import type { Loose } from '@/store'
import { act, inRow } from '../sending'

/** Deletes a row and toasts the outcome. Returns whether the list has to be reloaded. */
export async function remove(
  page: Parameters<typeof inRow>[0],
  row: { id?: Loose },
  request: () => Promise<Reply>,
): Promise<boolean> {
  // If an earlier reply got lost and this request is refused, the row may already be deleted.
  let isUnsure = false
  const options = { needsData: true, notice: '删除成功', reread: () => (isUnsure = true) }
  return Boolean(await act(inRow(page, row), request, options)) || isUnsure
}
