import createPurifier from 'dompurify'

// What a letter or a lesson is made of. No form to fill, no frame, no style sheet, no drawing that runs.
const TAGS =
  'a abbr article aside audio b bdi bdo big blockquote br caption center cite code col colgroup dd del details div dl dt em figcaption figure font footer h1 h2 h3 h4 h5 h6 header hr i img ins kbd li main mark nav ol p pre q rp rt ruby s samp section small source span strike strong sub summary sup table tbody td tfoot th thead time tr tt u ul var video wbr'
const ATTRIBUTES =
  'align alt bgcolor border cellpadding cellspacing color colspan controls data-name dir face height href lang mode poster rowspan size src start style title type valign width'
/** Would let a part of the text lie over the rest. */
const LIFTING = ['position', 'z-index', 'transform', 'translate', 'scale']

// An instance of its own, in whose settings nobody else interferes.
const purifier = createPurifier(window)

/**
 * The text of somebody else as elements that are safe to show, not yet in the document: so nothing in it has loaded.
 * Never turn them into HTML text and back, for that is where the tricks are.
 */
export function cleanHtml(html: string): DocumentFragment {
  const content =
    purifier.sanitize(html, {
      ALLOWED_TAGS: TAGS.split(' '),
      ALLOWED_ATTR: ATTRIBUTES.split(' '),
      // On other elements a name would become a field of the document.
      ADD_ATTR: (attribute, tag) => attribute === 'name' && (tag === 'audio' || tag === 'video'),
      ALLOW_DATA_ATTR: false,
      ALLOW_ARIA_ATTR: false,
      RETURN_DOM_FRAGMENT: true,
    }) ?? new DocumentFragment()
  for (const { style } of content.querySelectorAll<HTMLElement>('[style]')) {
    for (const property of LIFTING) style.removeProperty(property)
  }
  return content
}
