import { attempt, isRecord, toText } from '../utils'

/** Adds the domain to all addresses in a rich text that begin with "/". A function can change each address. */
export function setDomain(
  html: unknown,
  domain?: unknown,
  map?: (address: string, domain: string) => string,
): string {
  const root = toText(domain).replace(/\/$/, '')
  return toText(html).replace(/(src|href|action|poster)="([^"]{2,})"/gi, (_, name, address) => {
    const fromRoot = address.startsWith('/') && !(root && address.startsWith(root))
    const full = fromRoot ? root + address : address
    const mapped = typeof map === 'function' ? toText(map(full, root)) : ''
    return `${name}="${(mapped || full).replaceAll('"', '&quot;')}"`
  })
}

/** Fills in placeholders such as ":id" in "/user/:id". Those without a value are left as they are, such as a port. */
export function urlInsert(address: unknown, values: unknown = {}): string {
  return toText(address).replace(/:(\w+)/g, (place, name) => {
    const value = isRecord(values) && Object.hasOwn(values, name) ? values[name] : undefined
    return value === undefined ? place : attempt(() => encodeURIComponent(toText(value)), place)
  })
}

/** The values in the query of an address. */
export function urlParams(address: unknown): Record<string, string> {
  const [, query = ''] = toText(address)
    .split('#')[0]
    .split(/\?(.*)/s)
  return Object.fromEntries(new URLSearchParams(query))
}

interface Address {
  /** Scheme, host and port; '' for what can't be read. */
  domain: string
  path: string
  params: Record<string, string>
}

export function urlParse(address: unknown): Address {
  const url = attempt(() => new URL(toText(address)), undefined)
  const domain = url?.host ? `${url.protocol}//${url.host}` : ''
  return { domain, path: url?.pathname ?? '', params: urlParams(address) }
}
