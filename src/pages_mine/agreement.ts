import { attempt } from '@/lib/utils'

/** The full address of a document, which may be given as a path on the service; '' if it isn't a web address. */
export function documentAddress(web: string | undefined, domain: string, now: number): string {
  const path = web || '/agreement/oaapp.html'
  const address = path.startsWith('http') ? path : `${domain.replace(/\/$/, '')}/${path.replace(/^\//, '')}`
  // Add the time, so that no outdated copy is shown from the cache.
  return /^https?:\/\//.test(address) ? `${address}${address.includes('?') ? '&' : '?'}v=${now}` : ''
}

/** Whether a document is on one of the hosts, given as addresses, names or rules "folder#host|host". */
export function isAt(hosts: string[], address: string): boolean {
  const names = hosts.flatMap((rules) => rules.split('|')).map((rule) => hostOf(rule.split('#').pop() ?? ''))
  const host = hostOf(address)
  return host !== '' && names.includes(host)
}

const hostOf = (address: string) =>
  attempt(() => new URL(address.includes('://') ? address : `https://${address}`).host, '')
