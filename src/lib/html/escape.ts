/**
 * Makes a text safe between tags and inside a quoted attribute.
 *
 *   `<a href="${escapeHtml(url)}">${escapeHtml(name)}</a>`
 *
 * It doesn't check an address's scheme: show the result with `qor-html`, which does.
 */
import { toText } from '../coerce'

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

export const escapeHtml = (text: unknown): string =>
  toText(text).replace(/[&<>"']/g, (sign) => ENTITIES[sign])
