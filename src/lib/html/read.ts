import { cut } from '../text'
import { encodeReg, split } from '../text'
import { attempt, empty, toText } from '../utils'
import { openingTag, readNames } from './tags'

/** The elements of a tag up to their closing tags, or their texts. */
export function getCloseTag(html: unknown, tag = 'p', textOnly = true): string[] {
  const name = encodeReg(tag)
  const elements = toText(html).match(new RegExp(`<${name}[^\\r]*?</${name}>`, 'g')) ?? []
  return textOnly ? elements.map((element) => getText(element)) : elements
}

/** The tags of media by name: those closed at once, or else every opening one. */
export function getMedia<T>(
  html: T,
  names?: string | readonly string[] | null,
): Record<string, string[]> | T {
  const wanted = readNames(names)
  if (!wanted) return html
  const media: Record<string, string[]> = {}
  for (const name of wanted) {
    const opening = openingTag(name)
    const found =
      toText(html).match(new RegExp(`${opening}</${encodeReg(name)}>`, 'gi')) ??
      toText(html).match(new RegExp(opening, 'gi'))
    media[name] = [...(media[name] ?? []), ...(found ?? [])]
  }
  return media
}

/** A paragraph that begins with the inner tags given: "span,b#text" wants the text right behind the b. */
function paragraphPattern(inner: string): string | undefined {
  const items = split(inner).map((item) => item.split('#'))
  if (items.some((parts) => parts.length > 2)) return undefined
  return `<p\\b[^>]*>${items.map(([name, text = '']) => `<${name}\\b[^>]*>${text}`).join('')}.*?</p>`
}

/** Paragraphs ("p", with what they begin with), pictures ("img") or the matches of a pattern between slashes. */
export function getTag(html: unknown, tag: unknown = 'p', inner = ''): string[] | false {
  if (typeof tag !== 'string') return false
  if (empty(html)) return []
  const name = tag.toLowerCase()
  const isPattern = name.length > 2 && name.startsWith('/') && name.endsWith('/')
  if (name !== 'p' && name !== 'img' && !isPattern) return false
  const pattern =
    name === 'p' ? paragraphPattern(inner) : name === 'img' ? '<img\\b[^>]*>' : name.slice(1, -1)
  if (pattern === undefined) return []
  return attempt(() => toText(html).trim().match(new RegExp(pattern, 'gi')), null) ?? []
}

// "&amp;" stands where it does on purpose: "&amp;lt;" is the text "&lt;".
const ENTITIES = [
  ['&ldquo;', '\u201c'],
  ['&rdquo;', '\u201d'],
  ['&quot;', '"'],
  ['&#39;', "'"],
  ['&lt;', '<'],
  ['&gt;', '>'],
  ['&amp;', '&'],
  ['&mdash;', '\u2014\u2014'],
  ['&commat;', '@'],
  ['&reg;', '\u00ae'],
  ['&copy;', '\u00a9'],
]

/** The text of a rich text in one piece, without any white space. To be shown as text. */
export function getText(html: unknown, length = 0, ellipsis = '...'): string {
  const plain = toText(html)
    // A "<" that nothing closes is text; the second half takes it to the end in one go.
    .replace(/<[^>]*(>|$)/g, (tag, end) => (end ? '' : tag))
    .replace(/[ |]+(\n)?/g, (run, lineFeed) => lineFeed ?? run)
    // The bars between table rows go with the line.
    .replace(/\n[\s|]*/g, (run) => run.slice(run.lastIndexOf('\r\t') + 1))
    .replace(/&nbsp;/gi, '')
    .replace(/\s/g, '')
  const text = ENTITIES.reduce((rest, [entity, character]) => rest.replaceAll(entity, character), plain)
  return length ? cut(text, length, ellipsis) : text
}

/** The web and file-transfer addresses in a text. */
export function getUrls(text: unknown, secureOnly = false): string[] {
  const schemes = secureOnly ? 'https' : 'https?|ftps?'
  const address = new RegExp(`(?:${schemes})://[-A-Za-z\\d@+&#/%?=~_|!:,.;]+[-A-Za-z\\d@+&#/%=~_|]`, 'g')
  return toText(text).match(address) ?? []
}
