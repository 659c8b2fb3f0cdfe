import { encodeReg } from '../text'
import { attempt, check, empty, toText } from '../utils'
import { openingTag, readNames } from './tags'

/** Removes line breaks, no-break spaces and empty paragraphs from an editor's output. */
export function trim(html: unknown, noBreaks = true, pattern?: RegExp): string {
  let text = toText(html)
  if (check(pattern, 'regexp')) text = text.replace(pattern, '')
  if (noBreaks) text = text.replace(/&nbsp;/gi, '')
  return text.replace(/[\r\n]/g, '').replace(/<p(?:\s[^<>]*)?>(?:(?:&nbsp;)*|<br>)<\/p>/gi, '')
}

/** Removes all elements with these tags, or replaces them. */
export function delMedia(
  html: unknown,
  names?: string | readonly string[] | null,
  replacement: string | ((element: string) => string) = '',
): string {
  const wanted = readNames(names)
  if (!wanted) return toText(html)
  const put = typeof replacement === 'function' ? replacement : () => replacement
  const rest = wanted.reduce((text, name) => {
    const element = new RegExp(`${openingTag(name)}(?:[^</]*</${encodeReg(name)}>)?`, 'gi')
    return text.replace(element, (found) => toText(put(found)))
  }, toText(html))
  return trim(rest)
}

/** Replaces all matches of a pattern. A pattern given as text ignores case. */
export function replace(text: unknown, pattern: string | RegExp, replacement = ''): string {
  const whole = toText(text)
  if (empty(whole) || empty(pattern)) return whole
  const wanted = check(pattern, 'regexp')
    ? pattern
    : attempt(() => new RegExp(toText(pattern), 'gi'), undefined)
  return wanted ? whole.replace(wanted, () => toText(replacement)) : whole
}
