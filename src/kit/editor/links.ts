const SCHEMES = /^(https?|mailto|tel):./i
const MAIL = /^[^\s@:/]+@[^\s@/]+\.[^\s@/]+$/
/** An address without a scheme, such as "school.cn/notice". */
const BARE = /^[\w-]+(\.[\w-]+)+(:\d+)?([/?#]|$)/

/** Completes a typed address; '' if its scheme isn't allowed. */
export function linkAddress(typed: string): string {
  const address = typed.trim()
  if (SCHEMES.test(address)) return address
  if (MAIL.test(address)) return `mailto:${address}`
  // Some schools' servers have no HTTPS. Those that do will redirect.
  return BARE.test(address) ? `http://${address}` : ''
}
