/** Which rows of a page's lists have an action running. */
import { shallowReactive } from 'vue'
import type { PageRecord } from '@/runtime/pages/types'

const busyRows = shallowReactive(new Set<string>())

const keyOf = (page: PageRecord | undefined, id: unknown) => `${page?.id}/${String(id)}`

export const isRowBusy = (page: PageRecord | undefined, id: unknown): boolean => busyRows.has(keyOf(page, id))

export function setRowBusy(page: PageRecord | undefined, id: unknown, isBusy: boolean): void {
  if (isBusy) busyRows.add(keyOf(page, id))
  else busyRows.delete(keyOf(page, id))
}
