/**
 * Uploading and opening a page's files.
 *
 *   <qor-file-picker v-model="annexList" @open="openFile" />
 *   <qor-file-open ref="fileopen" />
 *
 *   methods: { openFile },
 */
import type { ComponentPublicInstance } from 'vue'
import { check } from '@/lib/utils'

export { uploadConfig } from '@/lib/upload'

/** Opens an address, or a picker's record, in the page's `qor-file-open`. `path` is a local copy of the file. */
export function openFile(
  this: Pick<ComponentPublicInstance, '$refs'>,
  target?: string | object,
  path?: string,
): void {
  const opener = this.$refs.fileopen
  // The reference is null once the page has closed, as after a slow download.
  if (opener === null) return
  if (!check(opener, 'quote') || !('open' in opener) || typeof opener.open !== 'function')
    throw new Error('The page has no file opener with the reference "fileopen"')
  opener.open(target, path)
}
