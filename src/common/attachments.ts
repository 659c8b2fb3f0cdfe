/**
 * Between what a record stores of its files and the list that `qor-file-picker` shows, for plain functions.
 *
 *   const { text, list } = splitMedia(record.content)   // and back: joinMedia({ text, list })
 *   const list = getAttachList(record.upattach)         // and back: getAttachData(list)
 */
import { $base } from '@/config/base'
import type { AttachItem } from '@/kit/attach/item'
import { readMedia, writeMedia } from '@/kit/attach/rich-text'
import { readAttachText, writeAttachText } from '@/kit/attach/text'
import { getFileName } from '@/lib/file'

/** Above the picker of a page that takes in shared files. */
export const SHARE_TIP = '支持从微信、文件管理器等第三方APP转发到这里'

/** A rich text while it is edited: its files are kept apart. */
export interface RichText {
  text: string
  list: AttachItem[]
}

/** The service keeps a picture of each ".mp4" file. */
function posterOf({ url }: AttachItem): string {
  const [, , extension, name] = getFileName(url) || []
  return extension === 'mp4' ? `${$base.baseUrl}/uploads/screenshot/${name}-1.jpg` : ''
}

export const getAttachList = (text: unknown): AttachItem[] => readAttachText(text, {}, posterOf)

export const getAttachData = (list: AttachItem[]): string => writeAttachText(list, {})

/** The names that the text gives its files, by address. A stored file's own name is random. */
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

/** The files keep their names and their order. `tags` limits what is taken out: "img". */
export function splitMedia(html?: string | null, tags?: string): RichText {
  const { list, rest } = readMedia(html ?? '', tags, posterOf)
  if (!list.length) return { text: rest, list }
  const names = namesIn(html ?? '')
  const place = ({ url = '' }: AttachItem) => [...names.keys()].indexOf(url)
  return {
    // Each file leaves its paragraph behind, and these would pile up with every save.
    text: rest.replace(/(<p><\/p>)+$/, ''),
    list: list
      .map((item) => ({ ...item, name: names.get(item.url ?? '') || item.name }))
      .sort((a, b) => place(a) - place(b)),
  }
}

export const joinMedia = ({ text, list }: RichText, kind = 'all'): string => text + writeMedia(list, kind)
