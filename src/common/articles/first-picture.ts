import { isFileType } from '@/lib/file'
import { getVal } from '@/lib/html'

/** The first picture in a rich text; '' without one. */
export function firstPicture(html: unknown): string {
  return getVal(html, 'img').find((address) => isFileType(address, 'image')) ?? ''
}
