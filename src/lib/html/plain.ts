/**
 * Converts a rich text to plain text, with a line for each paragraph, list item and table row:
 *
 *   <span class="text-typed">{{ plainText(row.content) }}</span>
 */
import { toText } from '../coerce'

const BLOCKS = 'address,blockquote,div,dd,dt,h1,h2,h3,h4,h5,h6,li,p,pre,section,tr'

export function plainText(html: unknown): string {
  const { body } = new DOMParser().parseFromString(toText(html), 'text/html')
  for (const lineBreak of body.querySelectorAll('br')) lineBreak.replaceWith('\n')
  for (const cell of body.querySelectorAll('td,th')) cell.append(' ')
  for (const block of body.querySelectorAll(BLOCKS)) {
    block.prepend('\n')
    block.append('\n')
  }
  const lines = (body.textContent ?? '').split('\n').map((line) => line.replace(/\s+/g, ' ').trim())
  return lines.filter(Boolean).join('\n')
}
