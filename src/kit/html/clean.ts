import createPurifier from 'dompurify'

// The elements allowed in rich text. No forms, frames, style sheets or SVG.
const TAGS =
  'a abbr article aside audio b bdi bdo big blockquote br caption center cite code col colgroup dd del details div dl dt em figcaption figure font footer h1 h2 h3 h4 h5 h6 header hr i img ins kbd li main mark nav ol p pre q rp rt ruby s samp section small source span strike strong sub summary sup table tbody td tfoot th thead time tr tt u ul var video wbr'
const ATTRIBUTES =
  'align alt bgcolor border cellpadding cellspacing color colspan controls data-name dir face height href lang mode poster rowspan size src start style title type valign width'
/** Styles that could make a part of the text cover the rest. */
const LIFTING = ['position', 'z-index', 'transform', 'translate', 'scale']
/** Replacements for values of `white-space` that forbid line breaks, as a phone would cut the text off. */
const WRAPPED: Record<string, string | undefined> = { nowrap: 'normal', pre: 'pre-wrap' }

// A separate instance, so that other code can't change its settings.
const purifier = createPurifier(window)

/**
 * Converts untrusted HTML to safe elements. They aren't in the document yet, so nothing has been loaded. Never convert
 * them to HTML text and back: that is where attacks succeed.
 */
export function cleanHtml(html: string): DocumentFragment {
  const content =
    purifier.sanitize(html, {
      ALLOWED_TAGS: TAGS.split(' '),
      ALLOWED_ATTR: ATTRIBUTES.split(' '),
      // On other elements, `name` could overwrite properties of the document.
      ADD_ATTR: (attribute, tag) => attribute === 'name' && (tag === 'audio' || tag === 'video'),
      ALLOW_DATA_ATTR: false,
      ALLOW_ARIA_ATTR: false,
      RETURN_DOM_FRAGMENT: true,
    }) ?? new DocumentFragment()
  for (const { style } of content.querySelectorAll<HTMLElement>('[style]')) {
    for (const property of LIFTING) style.removeProperty(property)
    const wrapped = WRAPPED[style.whiteSpace]
    if (wrapped) style.whiteSpace = wrapped
  }
  // Their addresses were unsafe or led to files on the author's computer.
  for (const frame of content.querySelectorAll('img:not([src]), img[src=""]')) frame.remove()
  return content
}
