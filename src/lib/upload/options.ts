import type { Loose } from '@/store'
import type { Row } from '../utils'

/** The destination and other options of an upload. */
export interface UploadOptions {
  url?: string
  header?: Record<string, string>
  /** Text fields to send along with the file. */
  formData?: Row
  /** The name of the file's form field. */
  name?: string
  /** In ms. The longest time without any progress. */
  timeout?: number
  /** Whether to add a poster for a video. A function can create it from the reply. */
  poster?: boolean | ((reply: UploadReply) => string)
  /** A path or address that returns credentials for the object store. */
  token?: string
  /** The file itself, if it isn't at the path. */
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
  /** The reply as text, if it comes from another kind of service and has no `status`. */
  data: UploadReply
}

export interface UploadProgress {
  /** In percent. */
  progress: number
  totalBytesSent: number
  totalBytesExpectedToSend: number
  /** The id of an upload to the object store, once it is known. */
  uploadId?: unknown
}

/** Return false to cancel the upload, or -1 to restart it. Uploads to the object store ignore this. */
export type OnUploadProgress = (event: UploadProgress) => unknown

/** A file being uploaded, with its own form fields. */
export interface Shipment {
  file: Blob
  /** "" if the file was passed as an object rather than a path. */
  path: string
  name: string
  options: UploadOptions & { url: string; formData: Row }
}
