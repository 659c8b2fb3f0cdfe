/**
 * Saves a stored document in the member's download folder and opens it. Other files are only opened. The page needs a
 * `qor-file-open` with the reference `fileopen`.
 *
 *   methods: { downFile },
 */
import type { ComponentPublicInstance } from 'vue'
import { $base } from '@/config/base'
import { placeOf } from '@/kit/file-open/addresses'
import { getFileName } from '@/lib/file'
import { download, saveFile, toast } from '@/lib/uniapi'
import { feedback } from '@/runtime/feedback'
import { state } from '@/store'
import { openFile } from './files'

/** The extensions of documents, in lower case only. */
const DOCUMENTS = ['pdf', 'doc', 'docx', 'xls', 'xlsx', 'ppt', 'pptx', 'txt', 'zip', 'rar']

type Progress = (percent: number) => void

const under = (host: string, path: string) => `${host}/${path.replace(/^\//, '')}`

async function save(
  url: string,
  name?: string,
  onProgress?: Progress,
): Promise<{ kept: string; local: string }> {
  const hideLoading = onProgress ? undefined : feedback.loading({ title: '下载中...', mask: true })
  try {
    const { path, tempFilePath } = await download(
      url,
      { filepath: state.vuex_user.download || $base.download, ...placeOf(url, name) },
      ({ progress }) => onProgress?.(progress),
    )
    if (path) return { kept: path, local: tempFilePath }
    const { savedFilePath } = await saveFile(tempFilePath, url)
    return { kept: savedFilePath, local: savedFilePath }
  } finally {
    hideLoading?.()
  }
}

/** Shows a loading indicator, unless the page shows the progress itself with `onProgress`. */
export async function downFile(
  this: Pick<ComponentPublicInstance, '$refs'>,
  { url: address, name }: { url: string; name?: string },
  onProgress?: Progress,
): Promise<void> {
  if (address.startsWith('http')) return openFile.call(this, { url: address, name })
  const [, , extension] = getFileName(address) || []
  if (!DOCUMENTS.includes(extension)) return openFile.call(this, { url: under($base.baseUrl, address), name })
  const url = under($base.cdnUrl, address)
  const file = await save(url, name, onProgress).catch(() => undefined)
  if (!file) return toast('下载失败')
  toast(`保存路径:${file.kept}`)
  openFile.call(this, file.local)
}
