import { hash } from './text'

interface Described {
  url?: string
  method?: string
  data?: unknown
}

/** Converts a value to a text that doesn't depend on the order of its fields. */
function normal(value: unknown): unknown {
  if (value instanceof FormData) return '[FormData]'
  if (value instanceof ArrayBuffer) return '[ArrayBuffer]'
  if (value instanceof Blob) return '[Blob]'
  if (Array.isArray(value)) return value.map(normal)
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value)
      .sort(([a], [b]) => (a < b ? -1 : 1))
      .map(([name, field]) => [name, normal(field)]),
  )
}

function textOf(request: Described): string {
  const [url, query = ''] = (request.url ?? '').split('?')
  try {
    return JSON.stringify({
      url,
      method: (request.method || 'get').toLowerCase(),
      query: normal(Object.fromEntries(new URLSearchParams(query))),
      data: normal(request.data ?? {}),
    })
  } catch {
    return ''
  }
}

/** A key for a request's content. Equal requests have equal keys, even after a restart or an update. */
export function requestKey(request?: Described | null): number | 'nokey' {
  return request?.url ? hash(textOf(request)) : 'nokey'
}
