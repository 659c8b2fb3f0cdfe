/**
 * Loading a page's `qor-paging` (reference `paging`), and changing its rows.
 *
 *   async queryList(page: number, limit: number) {
 *     const data = await listReply(this, this.$fn.api.getRepairIndex<Paged<Repair>>({ page, limit }))
 *     if (data) this.completeData(data.rows, data.total)
 *   }
 *
 * Await nothing but `listReply` before the load is completed: only it can tell that a reply is stale. A query that
 * needs two requests passes each through it.
 */
import type { ComponentPublicInstance } from 'vue'
import { currentMember, isMissing, succeeded, type Reply } from '@/lib/http'
import { pagingOf } from '@/lib/shared'
import { toast } from '@/lib/uniapi'
import { isRecord, toText } from '@/lib/utils'
import type { Loose } from '@/store'
import { rowsIn } from './stored'

type Page = Pick<ComponentPublicInstance, '$refs'>

/**
 * Returns the reply's `data`, or undefined if the page has nothing more to do: the reply is outdated (the list was
 * reloaded, the page closed, or another member signed in), the request failed (the list shows why, and offers a retry),
 * or there is no data (the list ends here).
 */
export async function listReply<Data>(page: Page, request: Promise<Reply<Data>>): Promise<Data | undefined> {
  const list = pagingOf(page)
  const isCurrent = list?.trackRequest()
  const member = currentMember()
  const reply = await request
  if (!list || !pagingOf(page) || !isCurrent?.() || member !== currentMember()) return undefined
  if (!succeeded(reply)) {
    if (!list.fail(reply.msg, isMissing(reply))) toast(reply.msg)
    return undefined
  }
  if (!reply.data) list.complete([])
  return reply.data ? withRows(reply.data) : undefined
}

/** Replaces missing or malformed `rows` by an empty list, so that screens can rely on it. */
function withRows<Data>(data: Data): Data {
  return isRecord(data) && 'rows' in data ? { ...data, rows: rowsIn(data.rows) } : data
}

/**
 * Replaces `completeData` if the service may send no `total`, or if the page hides some of the rows: the list goes on as
 * long as the service sends full pages.
 *
 *   completeRows(this, data.rows.filter(isUpcoming), data)
 */
export function completeRows(
  page: Page,
  shown: object[],
  { rows = [], total }: { rows?: unknown[]; total?: Loose },
): void {
  const list = pagingOf(page)
  list?.complete(shown, rows.length >= list.pageSize(), Number(total) || NaN)
}

interface Identified {
  id?: Loose
}

/** Compares ids, which may be numbers or strings. A missing id equals nothing. */
export const sameId = (a: unknown, b: unknown): boolean => toText(a) !== '' && toText(a) === toText(b)

/** Merges the changes into the row with their `id`. Returns false if no such row is loaded. */
export function replaceRow<Row extends Identified>(rows: Row[], changes: NoInfer<Partial<Row>>): boolean {
  const index = rows.findIndex(({ id }) => sameId(id, changes.id))
  if (index >= 0) rows[index] = { ...rows[index], ...changes, id: rows[index].id }
  return index >= 0
}

/** Returns false if no such row is loaded. */
export function removeRow(rows: Identified[], id: Loose | undefined): boolean {
  const index = rows.findIndex((row) => sameId(row.id, id))
  if (index >= 0) rows.splice(index, 1)
  return index >= 0
}

/** Removes the value from the list if it is there, else adds it at the end. */
export function toggled<Value>(list: Value[], value: Value): Value[] {
  return list.includes(value) ? list.filter((other) => other !== value) : [...list, value]
}
