import { clock } from './clock'
import { exchange, type HeaderRecord, type NetReply } from './net/exchange'

export type { NetReply }

/** In characters. Parsing a longer text gets its own turn, see below. */
const LONG_TEXT = 500_000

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

export interface NetworkReport {
  isConnected: boolean
  networkType: string
}

/** The browser's information about its connection, which not all browsers provide. */
interface Connection extends EventTarget {
  type?: string
  effectiveType?: string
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
  /** Never rejects. The time-out restarts whenever data is transferred. Files are sent by `net/transfers.ts`. */
  request,
  networkType: async (): Promise<string> => currentType(),
  onNetworkChange,
  openSocket: (url: string, protocols?: string | string[]): WebSocket => new WebSocket(url, protocols),
}
