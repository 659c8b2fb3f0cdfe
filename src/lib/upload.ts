import { files, plainName } from '@/runtime/files'
import { dataURLtoFile, getFileName } from './file'
import { FAILED, sendForm, START_AGAIN } from './upload/form'
import type { OnUploadProgress, Shipment, UploadOptions, UploadResult } from './upload/options'
import { needUploader, sendToStore } from './upload/store'
import { empty } from './utils'

export { uploadAll, type UploadItem } from './upload/batch'
export { uploadConfig } from './upload/config'
export type * from './upload/options'

async function fileAt(path: string): Promise<Blob> {
  if (path.startsWith('data:')) return dataURLtoFile(path)
  return files.blobOf(path).catch(() => {
    throw FAILED
  })
}

/** Prepares a file for uploading. The form fields are copied, so that one file's data isn't sent with another. */
async function shipmentOf(path: string, options: UploadOptions): Promise<Shipment> {
  const { url = '', formData } = options
  if (empty(url)) throw 'url is empty'
  if (empty(path) && !options.file) throw 'path is empty'
  const file = options.file ?? (await fileAt(path))
  const name = file instanceof File ? file.name : plainName((getFileName(path) || [])[3] ?? path)
  return {
    file,
    path: options.file ? '' : path,
    name,
    options: { ...options, url, formData: { ...formData } },
  }
}

/** Adds the file's digest and type, by which the service recognises files that it already has. */
async function describe({ file, name, options }: Shipment): Promise<void> {
  const [, , extension] = getFileName(name) || []
  if (!extension) return
  const { formData } = options
  Object.assign(formData, { extension, schoolid: formData.schoolid || formData.unit_id || 0 })
  const md5 = await files.digest(file, 'md5').catch(() => '')
  if (md5) Object.assign(formData, { md5, size: file.size })
}

/** Sends a file to the school's object store only. `upload` tries that first. Rejects with a text. */
export async function s3UploaderFile(
  path: string,
  options: UploadOptions = {},
  onProgress?: OnUploadProgress,
): Promise<UploadResult> {
  needUploader()
  if (!empty(options.url) && empty(path) && !options.file) throw '不合法文件'
  const shipment = await shipmentOf(path, options)
  await describe(shipment)
  return sendToStore(shipment, onProgress)
}

/**
 * Sends a file to the service: through its object store if possible, otherwise as a form. The second argument can also
 * be the progress callback, and the third whether to try the object store. Rejects with a text to show.
 */
export async function upload(
  path: string,
  second: UploadOptions | OnUploadProgress = {},
  third?: OnUploadProgress | boolean,
  objectStore = true,
): Promise<UploadResult> {
  if (typeof second === 'function') return upload(path, {}, second)
  if (typeof third === 'boolean') return upload(path, second, undefined, third)
  const shipment = await shipmentOf(path, second)
  if (objectStore) await describe(shipment)
  for (;;) {
    const stored = objectStore && (await sendToStore(shipment, third).catch(() => undefined))
    const result = stored || (await sendForm(shipment, third))
    if (result !== START_AGAIN) return result
  }
}
