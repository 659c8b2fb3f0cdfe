import { getFileName } from '@/lib/file'
import { attempt } from '@/lib/utils'
import { mediaAddress } from '../address'
import { cleanHtml } from '../html/clean'
import { drawCard, KEPT } from './cards'

/** Elements that the surface doesn't support, with their replacements. */
const REPLACED: Record<string, [tag: string, style: string]> = {
  mark: ['span', 'background-color: yellow'],
  big: ['span', 'font-size: larger'],
  center: ['div', 'text-align: center'],
}
/** The class names by which the surface finds these styles. */
const CLASSED = { color: 'color', 'background-color': 'highlight', 'letter-spacing': 'spacing' }
export const BLOCKS = 'p, div, h1, h2, h3, h4, h5, h6'
/** Elements that may be left empty by editing. */
const WRAPPERS = 'span, b, i, u, s, sub, sup'
/** Elements that are visible without text. */
const SEEN = 'img, audio, video, hr, li, table'

const isBlank = (part: DocumentFragment | Element) => !part.textContent?.trim() && !part.querySelector(SEEN)

function cardOf(element: Element): HTMLImageElement {
  const picture = element.ownerDocument.createElement('img')
  const [, , , fileName = ''] = getFileName(element.getAttribute('src')) || []
  const name = element.getAttribute('name') || element.getAttribute('title') || fileName
  picture.alt = name
  picture.style.width = '100%'
  picture.src = drawCard(element.localName, name) + KEPT + encodeURIComponent(element.outerHTML)
  return picture
}

/** Splits a span, so that each style has its own and can be changed separately. */
function splitStyles(span: HTMLElement): void {
  const { style } = span
  const found = Object.entries(CLASSED).filter(([property]) => style.getPropertyValue(property))
  for (const [property, name] of found) {
    const inner = span.ownerDocument.createElement('span')
    inner.className = name
    inner.style.setProperty(property, style.getPropertyValue(property))
    style.removeProperty(property)
    inner.append(...span.childNodes)
    span.append(inner)
  }
}

function rename(element: Element, tag: string): HTMLElement {
  const renamed = element.ownerDocument.createElement(tag)
  for (const { name, value } of element.attributes) renamed.setAttribute(name, value)
  renamed.append(...element.childNodes)
  element.replaceWith(renamed)
  return renamed
}

/** Sanitises a stored text and prepares it for the surface. Paths are resolved against `domain`. */
export function toSurface(html: string, domain?: string | null): DocumentFragment {
  const content = cleanHtml(html)
  for (const [tag, [known, style]] of Object.entries(REPLACED)) {
    for (const element of content.querySelectorAll(tag)) rename(element, known).style.cssText += `;${style}`
  }
  for (const span of content.querySelectorAll<HTMLElement>('span[style]')) splitStyles(span)
  for (const picture of content.querySelectorAll('img')) {
    const address = picture.getAttribute('src') ?? ''
    const shown = address.includes(KEPT) ? address : mediaAddress(address, domain)
    picture.src = shown === address ? shown : shown + KEPT + encodeURIComponent(address)
  }
  for (const media of content.querySelectorAll('audio, video')) media.replaceWith(cardOf(media))
  for (const line of content.querySelectorAll('hr')) {
    const block = content.ownerDocument.createElement('p')
    block.append(cardOf(line))
    line.replaceWith(block)
  }
  return content
}

/** Moves a divider out of its paragraph. */
function liftLine(line: Element): void {
  const block = line.closest(BLOCKS)
  if (!block) return
  if (block.textContent.trim() || block.querySelector('img, audio, video')) block.after(line)
  else block.replaceWith(line)
}

function restore(picture: HTMLImageElement): void {
  const [shown, kept] = (picture.getAttribute('src') ?? '').split(KEPT)
  if (kept === undefined) return
  const original = attempt(() => decodeURIComponent(kept), kept)
  if (shown.startsWith('data:')) picture.replaceWith(cleanHtml(original))
  else picture.setAttribute('src', original)
}

/** Removes everything that only the surface needs: class names, empty wrappers and trailing line breaks. */
function dropRemains(content: DocumentFragment): void {
  for (const element of content.querySelectorAll('[class], [style=""]')) {
    element.removeAttribute('class')
    if (!element.getAttribute('style')) element.removeAttribute('style')
  }
  // Innermost first, since removing one may leave its parent empty.
  for (const wrapper of [...content.querySelectorAll(WRAPPERS)].reverse()) {
    if (!wrapper.hasChildNodes()) wrapper.remove()
    else if (wrapper.localName === 'span' && !wrapper.attributes.length)
      wrapper.replaceWith(...wrapper.childNodes)
  }
  for (const br of content.querySelectorAll('br:last-child')) {
    if (!br.nextSibling && br.previousSibling && br.previousSibling.nodeName !== 'BR') br.remove()
  }
}

/** Converts the surface's HTML to the stored form; '' if there is no content. */
export function fromSurface(html: string): string {
  const template = document.createElement('template')
  template.innerHTML = html
  const { content } = template
  for (const picture of content.querySelectorAll('img')) restore(picture)
  for (const line of content.querySelectorAll('hr')) liftLine(line)
  dropRemains(content)
  // The surface adds empty lines at the end.
  while (content.lastElementChild?.matches(BLOCKS) && isBlank(content.lastElementChild)) {
    content.lastElementChild.remove()
  }
  return isBlank(content) ? '' : template.innerHTML
}
