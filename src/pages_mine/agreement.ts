/** The address of a document, given as a path on the service or in full; empty when it is no web address. */
export function documentAddress(web: string | undefined, domain: string, now: number): string {
  const path = web || '/agreement/oaapp.html'
  const address = path.startsWith('http') ? path : `${domain.replace(/\/$/, '')}/${path.replace(/^\//, '')}`
  // The time keeps a cached copy from being shown.
  return /^https?:\/\//.test(address) ? `${address}${address.includes('?') ? '&' : '?'}v=${now}` : ''
}
