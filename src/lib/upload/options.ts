import type { Loose } from '@/store'
import type { Row } from '../utils'

/** Where a file goes, and what goes with it. */
export interface UploadOptions {
  url?: string
  header?: Record<string, string>
  /** Text fields beside the file. */
  formData?: Row
  /** Form field of the file. */
  name?: string
  /** ms without any progress. */
  timeout?: number
  /** false: no poster for a video; a function makes it from the reply. */
  poster?: boolean | ((reply: UploadReply) => string)
  /** Path or address that gives the object store's credentials. */
  token?: string
  /** Sent in place of what lies at the path. */
  file?: Blob
}

export interface UploadReply extends Row {
  status: Loose
  url: string
  msg?: string
  progress?: number
  poster?: string
}

export interface UploadResult {
  statusCode: number
  /** The text as it came when another kind of service answers, one that tells no `status`. */
  data: UploadReply
}

export interface UploadProgress {
  /** 0 to 100 */
  progress: number
  totalBytesSent: number
  totalBytesExpectedToSend: number
  /** Of a transfer to the object store, once it is known. */
  uploadId?: unknown
}

/** false stops the upload, -1 starts it afresh; a transfer to the object store can't be steered. */
export type OnUploadProgress = (event: UploadProgress) => unknown

/** One file on its way, with form fields of its own. */
export interface Shipment {
  file: Blob
  /** "" for a file object, which takes the place of what lies at a path. */
  path: string
  name: string
  options: UploadOptions & { url: string; formData: Row }
}
