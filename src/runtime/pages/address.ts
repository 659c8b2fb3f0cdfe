import { decode } from '../decode'

interface Address {
  /** 'pages/index/index' */
  route: string
  /** 'id=7&name=%E5%BC%A0', without the question mark. */
  query: string
}

/** Resolves an address as written in a page: absolute, or relative to that page's folder. */
export function resolveAddress(url: string, from: string, isRoute: (path: string) => boolean): Address {
  const mark = url.indexOf('?')
  const path = mark < 0 ? url : url.slice(0, mark)
  const query = mark < 0 ? '' : url.slice(mark + 1)
  if (path.startsWith('/')) return { route: path.slice(1), query }
  const route = joinPath(from.split('/').slice(0, -1), path)
  // A known route is also accepted without its leading slash.
  return { route: !isRoute(route) && isRoute(path) ? path : route, query }
}

function joinPath(folder: string[], path: string): string {
  const segments = [...folder]
  for (const segment of path.split('/')) {
    if (segment === '..') segments.pop()
    else if (segment && segment !== '.') segments.push(segment)
  }
  return segments.join('/')
}

export function parseQuery(query: string): Record<string, string> {
  const values: Record<string, string> = {}
  for (const part of query.split('&')) {
    if (!part) continue
    const mark = part.indexOf('=')
    const key = decode(mark < 0 ? part : part.slice(0, mark))
    values[key] = mark < 0 ? '' : decode(part.slice(mark + 1))
  }
  return values
}

/** Adds values to a query. Undefined ones are left out, and objects are added as JSON. */
export function addQuery(query: string, values: Record<string, unknown> = {}): string {
  const parts = Object.entries(values)
    .filter(([, value]) => value !== undefined && value !== null)
    .map(([key, value]) => `${encodeURIComponent(key)}=${encodeURIComponent(textOf(value))}`)
  return [query, ...parts].filter(Boolean).join('&')
}

function textOf(value: unknown): string {
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}
