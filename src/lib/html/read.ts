import { cut } from '../text'
import { encodeReg, split } from '../text'
import { attempt, empty, toText } from '../utils'
import { openingTag, readNames } from './tags'

/** All elements with a tag, including their closing tags, or only their texts. */
export function getCloseTag(html: unknown, tag = 'p', textOnly = true): string[] {
  const name = encodeReg(tag)
  const elements = toText(html).match(new RegExp(`<${name}[^\\r]*?</${name}>`, 'g')) ?? []
  return textOnly ? elements.map((element) => getText(element)) : elements
}

/** The media elements with these tags, by tag name. */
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

/** The pattern for paragraphs that begin with these tags: "span,b#text" expects the text right after the b. */
function paragraphPattern(inner: string): string | undefined {
  const items = split(inner).map((item) => item.split('#'))
  if (items.some((parts) => parts.length > 2)) return undefined
  return `<p\\b[^>]*>${items.map(([name, text = '']) => `<${name}\\b[^>]*>${text}`).join('')}.*?</p>`
}

/** Finds paragraphs ("p", optionally with what they begin with), pictures ("img") or the matches of a pattern "/…/". */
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

// "&amp;" must come after the others: "&amp;lt;" stands for the text "&lt;".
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

/** The text of a rich text without any white space. Show it as text, not as HTML. */
export function getText(html: unknown, length = 0, ellipsis = '...'): string {
  const plain = toText(html)
    // A "<" without a ">" is text. Matching up to the end at once keeps this fast for long texts.
    .replace(/<[^>]*(>|$)/g, (tag, end) => (end ? '' : tag))
    .replace(/[ |]+(\n)?/g, (run, lineFeed) => lineFeed ?? run)
    // Remove the bars between table rows together with the line break.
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
