import { isFileType } from '@/lib/file'
import type { Row } from '@/lib/utils'
import type { AttachItem } from '../attach/item'

const MEDIA = ['image', 'video', 'audio']

const isSeen = (kind: string) => kind === 'image' || kind === 'video'

/** "image", "video" or "audio"; for other files their `type`, or by default the picker's. */
export function kindOf({ url, path, type }: AttachItem, usual = ''): string {
  const group = isFileType(url) || isFileType(path) || ''
  return MEDIA.includes(group) ? group : type || usual || 'file'
}

interface Surroundings {
  files: AttachItem[]
  /** The kind of files for which none is known. */
  usualKind: string
  addressOf(file: AttachItem): string
}

interface Opening {
  filetype: string
  /** The tapped file's address, and its position in `urls`. */
  url?: string
  current: number
  urls: string[]
}

/** What to open together with a tapped file: all pictures and videos of the list, or all sounds. */
export function openingOf(
  file: AttachItem,
  { files, usualKind, addressOf }: Surroundings,
): Opening | undefined {
  const kind = kindOf(file, usualKind)
  if (!MEDIA.includes(kind)) return undefined
  const kinds = files.map((one) => kindOf(one, usualKind))
  const together = files.filter(
    (_, index) => isSeen(kinds[index]) === isSeen(kind) && MEDIA.includes(kinds[index]),
  )
  const isMixed = isSeen(kind) && kinds.includes('image') && kinds.includes('video')
  const urls = together.map(addressOf)
  const current = Math.max(together.indexOf(file), 0)
  return { filetype: isMixed ? 'media' : kind, url: urls[current], current, urls }
}

const LISTS: Record<string, string> = { media: 'medias', video: 'medias', image: 'urls', audio: 'audios' }

/** The data of the event `open`, in the form that `qor-file-open` expects. */
export function openerRecord({ filetype, url, current, urls }: Opening): Row {
  return { filetype: filetype === 'audio' ? 'audios' : filetype, url, current, [LISTS[filetype]]: urls }
}
