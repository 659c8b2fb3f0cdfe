import { toText } from '../utils'

const ADDRESSES: Record<string, string> = { a: 'href' }

/** An attribute of every element of a tag that carries it, as written; without a name the element's address. */
export function getVal(html: unknown, tag: string, attribute?: string): string[] {
  const name = toText(tag).toLowerCase()
  if (!name || !toText(html)) return []
  // This parser runs no script and loads no picture.
  const { body } = new DOMParser().parseFromString(toText(html), 'text/html')
  const wanted = toText(attribute) || ADDRESSES[name] || 'src'
  return Array.from(body.getElementsByTagName(name), (element) => element.getAttribute(wanted)).filter(
    (value) => value !== null,
  )
}
