// What problem reports and complaints have in common.
import type { AttachItem } from '@/kit/attach/item'
import { toast } from '@/lib/uniapi'

/** Shows or hides a row's pictures; at most one row shows them. */
export function toggleFold(rows: { fold: boolean }[], tapped: { fold: boolean }): void {
  for (const row of rows) row.fold = row === tapped && !row.fold
}

/** A picture without an address would be left out of the message. Toasts when there is one. */
export function checkUploads(pictures: AttachItem[]): boolean {
  const areStored = pictures.every(({ url }) => url)
  if (!areStored) toast('等待上传完成')
  return areStored
}
