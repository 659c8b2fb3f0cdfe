const SCHEMES = /^(https?|mailto|tel):./i
const MAIL = /^[^\s@:/]+@[^\s@/]+\.[^\s@/]+$/
/** "school.cn/notice", also with a port, as people write it. */
const BARE = /^[\w-]+(\.[\w-]+)+(:\d+)?([/?#]|$)/

/** What a typed address leads to; '' for what no link may lead to. */
export function linkAddress(typed: string): string {
  const address = typed.trim()
  if (SCHEMES.test(address)) return address
  if (MAIL.test(address)) return `mailto:${address}`
  // Every school's server understands this one, and leads on to the safe one if it has it.
  return BARE.test(address) ? `http://${address}` : ''
}
