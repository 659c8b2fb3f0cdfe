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

/** Opens a file in the page's `qor-file-open`, by its address or the picker's record. `path` is a local copy. */
export function openFile(
  this: Pick<ComponentPublicInstance, '$refs'>,
  target?: string | object,
  path?: string,
): void {
  const opener = this.$refs.fileopen
  // After a slow download the page may be closed already, and its reference null.
  if (opener === null) return
  if (!check(opener, 'quote') || !('open' in opener) || typeof opener.open !== 'function')
    throw new Error('The page has no file opener with the reference "fileopen"')
  opener.open(target, path)
}
