/** Finds the picture that stands for an article in lists. */

import { isFileType } from '@/lib/file'
import { getVal } from '@/lib/html'

/** The address of the first picture in a rich text; '' if there is none. */
export function firstPicture(html: unknown): string {
  return getVal(html, 'img').find((address) => isFileType(address, 'image')) ?? ''
}
