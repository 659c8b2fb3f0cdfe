/**
 * Uploading and opening a page's files.
 *
 *   <qor-file-picker v-model="annexList" :upload-config="uploadConfig" @open="openFile" />
 *   <qor-file-open ref="fileopen" :domain="vuex_domain" :cdn="vuex_cdns" />
 *
 *   computed: { uploadConfig },
 *   methods: { openFile },
 */
import type { ComponentPublicInstance } from 'vue'
import { $base } from '@/config/base'
import type { UploadOptions } from '@/lib/upload'
import { check } from '@/lib/utils'
import { state } from '@/store'

/** As a computed value it follows a renewed token. */
export function uploadConfig(): UploadOptions {
  const { token, userInfo } = state.vuex_user
  return {
    url: `${$base.baseUrl}/api/Base/upload`,
    header: { Authorization: token ?? '' },
    formData: { school_id: userInfo?.school_id || 0, mid: userInfo?.uniquecode ?? '' },
  }
}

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
