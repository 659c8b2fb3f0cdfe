import { $base } from '@/config/base'
import { feedback, type PreviewOptions } from '@/runtime/feedback'
import { files, fileUri, plainName } from '@/runtime/files'
import { state } from '@/store'
import { getFileName, isFileType, toAliasPath } from '../file'
import { checkAndroidPermission, judgePermission } from '../permission'
import { getSystem } from '../uniapi/device'
import { toast } from '../uniapi/dialogs'
import { retMsg } from '../callbacks'
import { empty } from '../utils'

async function keepPicture(address: string): Promise<void> {
  // Close the preview, or it would cover the system's question.
  if (getSystem('android') && !checkAndroidPermission('WRITE_EXTERNAL_STORAGE')) feedback.closePreview()
  const { code } = await judgePermission('storage')
  if (code !== 1) return
  await files.saveToAlbum(address).then(
    () => toast('保存到相册'),
    () => toast('保存失败'),
  )
}

/** Shows pictures in full screen; a long press offers to save one. Addresses can be a list, or a text joined by ",". */
export async function previewImage(
  pictures: string | string[] | (Omit<PreviewOptions, 'urls'> & { urls?: string[] }),
): Promise<{ errMsg: string }> {
  if (typeof pictures === 'string') {
    return previewImage(pictures.startsWith('data:') ? [pictures] : pictures.split(',').filter(Boolean))
  }
  if (Array.isArray(pictures)) return previewImage({ urls: pictures })
  const { urls = [] } = pictures
  if (empty(urls)) throw 'urls is empty'
  const longPressActions = {
    itemList: ['保存图像'],
    success: ({ index }: { index: number }) => void keepPicture(urls[index]),
  }
  return feedback.previewImage({ longPressActions, ...pictures, urls })
}

const KEPT = /^_(downloads|documents)\//

/** Finds a free name in the folder, such as "a.pdf" or "a(1).pdf". */
function freePlace(folder: string, name: string): string {
  const [, stem = name, extension = ''] = getFileName(name) || []
  const end = extension && `.${extension}`
  let place = `${folder}/${name}`
  for (let count = 1; files.exists(place); count++) place = `${folder}/${stem}(${count})${end}`
  return place
}

async function keep(path: string, url: string): Promise<string> {
  await files.ready()
  const own = toAliasPath(path)
  if (KEPT.test(own)) return own
  const [name = 'file'] = [url, path].flatMap((address) => (getFileName(address) || [])[3] ?? [])
  const folder = state.vuex_user.download || $base.download
  const { path: kept } = await files.copy(path, freePlace(folder, plainName(name)))
  return kept
}

/**
 * Saves a temporary file for good. Pictures and videos go to the phone's album, unless they are only for the app; other
 * files go to the downloads.
 */
export async function saveFile(
  path: string,
  url = '',
  inApp: unknown = false,
): Promise<{ savedFilePath: string; url?: string }> {
  if (empty(path)) throw retMsg('path is empty')
  if (path.startsWith('file:')) return { savedFilePath: path }
  if (!inApp && isFileType(url || path, 'image,video')) {
    return { savedFilePath: (await files.saveToAlbum(path)) || path }
  }
  const kept = await keep(path, url)
  const savedFilePath = getSystem('android') ? fileUri(files.absolute(kept)) : kept
  return { savedFilePath, ...(url && { url }) }
}
