import { clock, type Timer } from './clock'
import { files } from './files'

type HeaderRecord = Record<string, string>

/** In characters. Parsing a longer text gets its own turn, see below. */
const LONG_TEXT = 500_000

/** The outcome of a request: a complete reply with its `statusCode`, or the reason why there is none. */
export interface NetReply {
  statusCode?: number
  data?: unknown
  header?: HeaderRecord
  /** 'request:ok', or 'request:fail' and the reason. */
  errMsg: string
}

interface DownloadReply extends NetReply {
  /** The whole file, if the status is 200. */
  blob?: Blob
}

interface RequestOptions {
  url: string
  method?: string
  header?: HeaderRecord
  /** Sent as the query of a GET, or as the body of other requests. */
  data?: unknown
  timeout?: number
  signal?: AbortSignal
  /** With 'json', a text that isn't JSON is returned as it is. */
  responseType?: 'json' | 'text'
}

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

interface Transfer<T> {
  /** The outcome. This promise never rejects. */
  done: Promise<T>
  abort(): void
}

export interface NetworkReport {
  isConnected: boolean
  networkType: string
}

/** The browser's information about its connection, which not all browsers provide. */
interface Connection extends EventTarget {
  type?: string
  effectiveType?: string
}

const DEFAULT_TIMEOUT = 60000
/** With a longer delay, a browser's timer would fire immediately. */
const LONGEST_TIMEOUT = 2 ** 31 - 1

function failure(reason: unknown): NetReply {
  const text = reason instanceof Error ? reason.message : String(reason)
  return { errMsg: `request:fail ${text}` }
}

interface Exchange {
  signal: AbortSignal
  /** Restarts the time-out, whenever data was transferred. */
  alive(): void
}

/** Returns the reply, or a failure after a time-out or an abort, even if `work` never finishes. */
function exchange(
  timeout: number | undefined,
  work: (exchange: Exchange) => Promise<DownloadReply>,
): Transfer<DownloadReply> {
  const limit = timeout && timeout > 0 ? Math.min(timeout, LONGEST_TIMEOUT) : DEFAULT_TIMEOUT
  const controller = new AbortController()
  const { signal } = controller
  let timer: Timer | undefined
  let settle: (reply: DownloadReply) => void
  const done = new Promise<DownloadReply>((resolve) => (settle = resolve))

  const finish = (reply: DownloadReply) => {
    clock.clearTimeout(timer)
    settle(reply)
  }
  const stop = (reason: string) => {
    finish(failure(reason))
    controller.abort()
  }
  const alive = () => {
    clock.clearTimeout(timer)
    if (!signal.aborted) timer = clock.setTimeout(() => stop('timeout'), limit)
  }
  alive()
  work({ signal, alive }).then(finish, (error) => finish(failure(error)))
  return { done, abort: () => stop('abort') }
}

function queryText(data: object): string {
  const query = new URLSearchParams()
  for (const [name, value] of Object.entries(data)) {
    if (value === undefined || value === null) continue
    query.append(name, typeof value === 'object' ? JSON.stringify(value) : String(value))
  }
  return query.toString()
}

function withQuery(url: string, data: unknown): string {
  const query = data && typeof data === 'object' ? queryText(data) : ''
  if (!query) return url
  const [address] = url.split('#')
  return address + (address.includes('?') ? '&' : '?') + query
}

function isRawBody(data: unknown): data is BodyInit {
  return (
    typeof data === 'string' ||
    data instanceof FormData ||
    data instanceof Blob ||
    data instanceof URLSearchParams ||
    data instanceof ArrayBuffer ||
    ArrayBuffer.isView(data)
  )
}

function requestInit(method: string, options: RequestOptions): RequestInit {
  const headers = new Headers(options.header)
  // Don't use the browser's cache, or a check whether the service can be reached might succeed offline.
  const init: RequestInit = { method, headers, cache: 'no-store' }
  const { data } = options
  if (method === 'GET' || method === 'HEAD' || data === undefined || data === null) return init
  // Remove the content type, so that the browser sets it together with the boundary between the parts.
  if (data instanceof FormData) headers.delete('content-type')
  if (isRawBody(data)) return { ...init, body: data }
  if (headers.get('content-type')?.includes('x-www-form-urlencoded')) {
    return { ...init, body: queryText(Object(data)) }
  }
  if (!headers.has('content-type')) headers.set('content-type', 'application/json;charset=UTF-8')
  return { ...init, body: JSON.stringify(data) }
}

function jsonOrText(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** Reads and decodes the text as it arrives: decoding a large address book at the end would block slow phones. */
async function readText({ body }: Response, alive: () => void): Promise<string> {
  const reader = body?.getReader()
  const decoder = new TextDecoder()
  let text = ''
  for (let part = await reader?.read(); part && !part.done; part = await reader?.read()) {
    alive()
    text += decoder.decode(part.value, { stream: true })
  }
  return text + decoder.decode()
}

async function readBody(
  response: Response,
  type: RequestOptions['responseType'],
  alive: () => void,
): Promise<unknown> {
  const text = await readText(response, alive)
  if (type === 'text') return text
  const data = jsonOrText(text)
  // After a long text, let the phone answer taps first, since processing the reply will take as long again.
  if (text.length > LONG_TEXT) await new Promise<void>((resolve) => clock.setTimeout(resolve, 0))
  return data
}

async function request(options: RequestOptions): Promise<NetReply> {
  const method = (options.method || 'GET').toUpperCase()
  const { done, abort } = exchange(options.timeout, async ({ signal, alive }) => {
    const url = method === 'GET' || method === 'HEAD' ? withQuery(options.url, options.data) : options.url
    const response = await fetch(url, { ...requestInit(method, options), signal })
    const data = await readBody(response, options.responseType, alive)
    return {
      statusCode: response.status,
      data,
      header: Object.fromEntries(response.headers),
      errMsg: 'request:ok',
    }
  })
  if (options.signal?.aborted) abort()
  options.signal?.addEventListener('abort', abort)
  const reply = await done
  options.signal?.removeEventListener('abort', abort)
  return reply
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

function connection(): Connection | undefined {
  return (navigator as Navigator & { connection?: Connection }).connection
}

function currentType(): string {
  if (!navigator.onLine) return 'none'
  const { type, effectiveType } = connection() ?? {}
  if (type === 'cellular') return effectiveType === 'slow-2g' ? '2g' : effectiveType || 'unknown'
  // If the browser is online, a connection type of 'none' is outdated.
  return type && type !== 'none' ? type : 'unknown'
}

function onNetworkChange(fn: (report: NetworkReport) => void): () => void {
  let last = currentType()
  const check = () => {
    const networkType = currentType()
    // Browsers also fire this event when only the speed has changed.
    if (networkType === last) return
    last = networkType
    fn({ isConnected: networkType !== 'none', networkType })
  }
  const ending = new AbortController()
  window.addEventListener('online', check, { signal: ending.signal })
  window.addEventListener('offline', check, { signal: ending.signal })
  connection()?.addEventListener('change', check, { signal: ending.signal })
  return () => ending.abort()
}

export const net = {
  /** None of these functions reject. The time-out restarts whenever data is transferred. */
  request,
  /** `data` is the reply's text. */
  upload,
  download,
  networkType: async (): Promise<string> => currentType(),
  onNetworkChange,
  openSocket: (url: string, protocols?: string | string[]): WebSocket => new WebSocket(url, protocols),
}
