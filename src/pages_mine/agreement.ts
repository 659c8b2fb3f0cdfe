import { attempt } from '@/lib/utils'

/** The address of a document, given as a path on the service or in full; empty when it is no web address. */
export function documentAddress(web: string | undefined, domain: string, now: number): string {
  const path = web || '/agreement/oaapp.html'
  const address = path.startsWith('http') ? path : `${domain.replace(/\/$/, '')}/${path.replace(/^\//, '')}`
  // The time keeps a cached copy from being shown.
  return /^https?:\/\//.test(address) ? `${address}${address.includes('?') ? '&' : '?'}v=${now}` : ''
}

/** Whether a document lies on one of the hosts: addresses, bare names or rules "folder#host|host". */
export function isAt(hosts: string[], address: string): boolean {
  const names = hosts.flatMap((rules) => rules.split('|')).map((rule) => hostOf(rule.split('#').pop() ?? ''))
  const host = hostOf(address)
  return host !== '' && names.includes(host)
}

const hostOf = (address: string) =>
  attempt(() => new URL(address.includes('://') ? address : `https://${address}`).host, '')
