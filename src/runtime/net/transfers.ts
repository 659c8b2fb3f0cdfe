import { files } from '../files'
import { exchange, type DownloadReply, type HeaderRecord, type NetReply, type Transfer } from './exchange'

interface UploadOptions {
  url: string
  file: Blob | string
  fileName?: string
  name?: string
  formData?: Record<string, unknown>
  header?: HeaderRecord
  timeout?: number
}

interface DownloadOptions {
  url: string
  header?: HeaderRecord
  timeout?: number
}

export interface Progress {
  /** In percent; 0 while the size isn't known. */
  progress: number
  sent?: number
  received?: number
  total: number
}

function progressOf(event: ProgressEvent): { progress: number; total: number } {
  if (!event.lengthComputable || !event.total) return { progress: 0, total: 0 }
  return { progress: Math.floor((event.loaded / event.total) * 100), total: event.total }
}

function headersOf(xhr: XMLHttpRequest): HeaderRecord {
  const lines = xhr.getAllResponseHeaders().trim().split(/\r?\n/).filter(Boolean)
  return Object.fromEntries(
    lines.map((line) => {
      const colon = line.indexOf(':')
      return [line.slice(0, colon).toLowerCase(), line.slice(colon + 1).trim()]
    }),
  )
}

/** Sends with XMLHttpRequest: `fetch` reports no upload progress, and keeps large downloads in memory. */
function send(
  xhr: XMLHttpRequest,
  header: HeaderRecord | undefined,
  body: FormData | null,
  signal: AbortSignal,
): Promise<NetReply> {
  return new Promise((resolve, reject) => {
    signal.addEventListener('abort', () => xhr.abort())
    for (const [name, value] of Object.entries(header ?? {})) {
      if (body && name.toLowerCase() === 'content-type') continue
      xhr.setRequestHeader(name, value)
    }
    xhr.onerror = () => reject(new Error('connection lost'))
    xhr.onabort = () => reject(new Error('abort'))
    xhr.onload = () =>
      resolve({
        statusCode: xhr.status,
        data: xhr.response,
        header: headersOf(xhr),
        errMsg: 'request:ok',
      })
    xhr.send(body)
  })
}

function formOf(options: UploadOptions, file: Blob): FormData {
  const form = new FormData()
  for (const [name, value] of Object.entries(options.formData ?? {})) {
    if (value !== undefined && value !== null) form.append(name, String(value))
  }
  // Put the fields before the file, so that a service that reads the parts as they arrive knows them by then.
  const fileName = options.fileName || (file instanceof File ? file.name : 'file')
  form.append(options.name || 'file', new File([file], fileName, { type: file.type }))
  return form
}

function upload(options: UploadOptions, onProgress?: (progress: Progress) => void): Transfer<NetReply> {
  return exchange(options.timeout, async ({ signal, alive }) => {
    const file = typeof options.file === 'string' ? await files.blobOf(options.file) : options.file
    signal.throwIfAborted()
    const xhr = new XMLHttpRequest()
    xhr.open('POST', options.url)
    xhr.upload.onprogress = (event) => {
      alive()
      if (!signal.aborted) onProgress?.({ ...progressOf(event), sent: event.loaded })
    }
    return send(xhr, options.header, formOf(options, file), signal)
  })
}

function download(
  options: DownloadOptions,
  onProgress?: (progress: Progress) => void,
): Transfer<DownloadReply> {
  return exchange(options.timeout, async ({ signal, alive }) => {
    const xhr = new XMLHttpRequest()
    xhr.open('GET', options.url)
    xhr.responseType = 'blob'
    xhr.onprogress = (event) => {
      alive()
      // The body of an error page isn't the file.
      if (xhr.status === 200 && !signal.aborted)
        onProgress?.({ ...progressOf(event), received: event.loaded })
    }
    const { data, ...reply } = await send(xhr, options.header, null, signal)
    return reply.statusCode === 200 && data instanceof Blob ? { ...reply, blob: data } : reply
  })
}

/**
 * Sending and loading whole files. The first screen does without. Neither function rejects, and the time-out restarts
 * whenever data is transferred.
 */
export const transfers = {
  /** `data` is the reply's text. */
  upload,
  download,
}
