// Chooses and uploads pictures, for class icons and students' photos.
import { choose } from '@/common/dialogs'
import type { PickedFile } from '@/lib/pickers/options'
import { chooseImage, toast, upload } from '@/lib/uniapi'
import type { UploadOptions } from '@/lib/upload'

type Source = 'camera' | 'album'

export const STILL_UPLOADING = '等待上传完成'

export async function chooseSource(): Promise<Source | undefined> {
  const index = await choose(['拍摄', '相册'])
  return index === undefined ? undefined : index ? 'album' : 'camera'
}

/** Lets the user choose a picture. Returns undefined if they cancel. */
export async function pickPicture(source: Source): Promise<PickedFile | undefined> {
  const result = await chooseImage({ count: 1, sourceType: [source] }).catch(() => undefined)
  return result?.tempFiles[0]
}

/** Uploads a picture and returns its path; '' if that fails, which is toasted. */
export async function uploadPicture(
  path: string,
  options: UploadOptions,
  onProgress?: (percent: number) => void,
): Promise<string> {
  try {
    const { data } = await upload(path, options, ({ progress }) => void onProgress?.(progress))
    if (data.url) return data.url
    toast('上传失败')
  } catch (reason) {
    toast(typeof reason === 'string' ? reason : '上传失败')
  }
  return ''
}
