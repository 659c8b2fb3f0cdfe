import { upload, type UploadOptions, type UploadProgress, type UploadReply } from '@/lib/upload'
import { files } from '@/runtime/files'
import type { AttachItem } from '../attach/item'
import { toJpeg } from '../imgconvert/convert'

/** Thrown by an upload if its file was deleted meanwhile. It needs no error message. */
export const STOPPED = Symbol('stopped')

/** Converts images that browsers can't read, such as HEIC. If that fails, the original is uploaded. */
async function makeReadable(entry: AttachItem): Promise<void> {
  const { path = '', name = '' } = entry
  const converted = await toJpeg(path).catch(() => path)
  if (converted === path) return
  const { size } = await files.blobOf(converted)
  Object.assign(entry, { path: converted, size, name: name.replace(/\.\w+$/, '.jpg') })
}

/** The running uploads. Each belongs to an entry rather than to a position, which may change. */
export class Outbox {
  private readonly stops = new Map<AttachItem, () => void>()
  private readonly sent = new WeakSet<AttachItem>()

  /** Uploads a file, and resolves with the service's reply. Rejects with a text, or with STOPPED. */
  async send(
    entry: AttachItem,
    getOptions: () => Promise<UploadOptions>,
    onProgress: (report: UploadProgress) => void,
  ): Promise<UploadReply> {
    this.sent.add(entry)
    const stopped = new Promise<never>((_, reject) => this.stops.set(entry, () => reject(STOPPED)))
    try {
      // A stalled transfer reports no progress and so can't be aborted. Don't wait for it.
      return await Promise.race([this.deliver(entry, getOptions, onProgress), stopped])
    } finally {
      this.stops.delete(entry)
    }
  }

  stop(entry: AttachItem): void {
    this.stops.get(entry)?.()
    this.stops.delete(entry)
  }

  hasSent(entry: AttachItem): boolean {
    return this.sent.has(entry)
  }

  private async deliver(
    entry: AttachItem,
    getOptions: () => Promise<UploadOptions>,
    onProgress: (report: UploadProgress) => void,
  ): Promise<UploadReply> {
    if (!entry.path) throw '上传文件为空'
    await makeReadable(entry)
    const options = await getOptions()
    if (!this.stops.has(entry)) throw STOPPED
    const { data } = await upload(entry.path, options, (report) => {
      if (!this.stops.has(entry)) return false
      onProgress(report)
    })
    if (!data?.url) throw '上传失败'
    return data
  }
}
