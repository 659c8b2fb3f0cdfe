/**
 * Converts between the files in a record's text fields and the list that `qor-file-picker` shows.
 *
 *   const { text, list } = splitMedia(record.content)   // and back: joinMedia({ text, list })
 *   const list = getAttachList(record.upattach)         // and back: getAttachData(list)
 */
import { $base } from '@/config/base'
import type { AttachItem } from '@/kit/attach/item'
import { readMedia, writeMedia } from '@/kit/attach/rich-text'
import { readAttachText, writeAttachText } from '@/kit/attach/text'
import { getFileName } from '@/lib/file'

/** The hint above the file picker of a page that accepts files shared from other apps. */
export const SHARE_TIP = '支持从微信、文件管理器等第三方APP转发到这里'

/** A rich text while it is edited, with its files in a separate list. */
export interface RichText {
  text: string
  list: AttachItem[]
}

/** The poster image that the service creates for each ".mp4" file. */
function posterOf({ url }: AttachItem): string {
  const [, , extension, name] = getFileName(url) || []
  return extension === 'mp4' ? `${$base.baseUrl}/uploads/screenshot/${name}-1.jpg` : ''
}

export const getAttachList = (text: unknown): AttachItem[] => readAttachText(text, {}, posterOf)

export const getAttachData = (list: AttachItem[]): string => writeAttachText(list, {})

/** The file names given in the text, by address. The address itself holds only a random name. */
function namesIn(html: string): Map<string | null, string | null> {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  return new Map(
    Array.from(body.querySelectorAll('a, img, audio, video'), (element) => [
      element.getAttribute('src') ?? element.getAttribute('href'),
      element.getAttribute('alt') ??
        element.getAttribute('name') ??
        element.getAttribute('title') ??
        element.textContent,
    ]),
  )
}

/** Separates the files from the text. `tags` limits which are taken out, such as "img". */
export function splitMedia(html?: string | null, tags?: string): RichText {
  const { list, rest } = readMedia(html ?? '', tags, posterOf)
  if (!list.length) return { text: rest, list }
  const names = namesIn(html ?? '')
  const place = ({ url = '' }: AttachItem) => [...names.keys()].indexOf(url)
  return {
    // Each file leaves an empty paragraph behind; without this, they would pile up with every save.
    text: rest.replace(/(<p><\/p>)+$/, ''),
    list: list
      .map((item) => ({ ...item, name: names.get(item.url ?? '') || item.name }))
      .sort((a, b) => place(a) - place(b)),
  }
}

export const joinMedia = ({ text, list }: RichText, kind = 'all'): string => text + writeMedia(list, kind)
