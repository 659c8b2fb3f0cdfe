import { toText } from '../utils'

const ADDRESSES: Record<string, string> = { a: 'href' }

/**
 * The values of an attribute, for all elements with this tag. Without a name, the attribute with the element's address.
 */
export function getVal(html: unknown, tag: string, attribute?: string): string[] {
  const name = toText(tag).toLowerCase()
  if (!name || !toText(html)) return []
  // `DOMParser` neither runs scripts nor loads pictures.
  const { body } = new DOMParser().parseFromString(toText(html), 'text/html')
  const wanted = toText(attribute) || ADDRESSES[name] || 'src'
  return Array.from(body.getElementsByTagName(name), (element) => element.getAttribute(wanted)).filter(
    (value) => value !== null,
  )
}
