import { mediaAddress } from '../address'

/** Styles for all elements with a tag, such as { img: 'margin: 5px 0' }. The text's own styles take precedence. */
export type TagStyles = Record<string, string>

function dressMedia(media: HTMLMediaElement): void {
  const name = media.getAttribute('name')
  media.removeAttribute('name')
  media.controls = true
  media.preload = media.hasAttribute('poster') || media.tagName === 'AUDIO' ? 'none' : 'metadata'
  media.setAttribute('playsinline', '')
  if (!name) return
  media.title = name
  const caption = media.ownerDocument.createElement('small')
  caption.textContent = name
  media.before(caption)
}

/**
 * Removes a link's address, so that only the page can open it: from the browser's menu, a document would run with the
 * app's rights.
 */
function dressLink(link: Element): void {
  link.setAttribute('data-href', link.getAttribute('href') ?? '')
  link.removeAttribute('href')
  link.setAttribute('role', 'link')
  link.setAttribute('tabindex', '0')
}

/** Adapts clean elements to the phone, before they are added to the document and load anything. */
export function dress(content: DocumentFragment, domain: string, styles: TagStyles): DocumentFragment {
  for (const attribute of ['src', 'poster']) {
    for (const element of content.querySelectorAll(`[${attribute}]`)) {
      element.setAttribute(attribute, mediaAddress(element.getAttribute(attribute), domain))
    }
  }
  for (const picture of content.querySelectorAll('img')) picture.loading = 'lazy'
  for (const media of content.querySelectorAll<HTMLMediaElement>('audio, video')) dressMedia(media)
  for (const link of content.querySelectorAll('a[href]')) dressLink(link)
  for (const [tag, style] of Object.entries(styles)) {
    for (const { style: own } of content.querySelectorAll<HTMLElement>(tag)) own.cssText += `;${style}`
  }
  return content
}
