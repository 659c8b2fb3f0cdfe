import { getFileName, isFileType } from '@/lib/file'
import { delMedia, getVal } from '@/lib/html'
import { escapeHtml } from '@/lib/html/escape'
import { shownKind, type AttachItem } from './item'
import { storedItems } from './text'

/** `delMedia` recognises a whole link only if its text contains no slash. */
const linkText = (name: unknown) => escapeHtml(name).replaceAll('/', '&#47;')

const ownPoster = (item: AttachItem) => item.poster ?? ''

type Paragraph = (url: string, item: AttachItem, poster: string) => string

const PARAGRAPHS: Record<string, Paragraph> = {
  image: (url, { name }) => `<p><img src="${url}" alt="${escapeHtml(name)}" mode="widthFix"></img></p>`,
  audio: (url, { name }, poster) =>
    `<p><audio src="${url}" poster="${poster}" name="${escapeHtml(name)}" controls></audio></p>`,
  video: (url, { name }, poster) =>
    `<p><video src="${url}" poster="${poster}" title="${escapeHtml(name)}" controls></video></p>`,
  file: (url, { name }) => `<p><a href="${url}">${linkText(name)}</a></p>`,
}

/** Converts files to paragraphs that can be appended to a rich text. With "all", each is shown by its own type. */
export function writeMedia(list: unknown, kind = 'all', posterOf = ownPoster): string {
  const wanted = PARAGRAPHS[kind === 'img' ? 'image' : kind]
  return storedItems(list)
    .map((item) => {
      const write = wanted ?? PARAGRAPHS[shownKind(isFileType(item.url))]
      return write(escapeHtml(item.url), item, escapeHtml(item.poster || posterOf(item)))
    })
    .join('')
}

/** Files by tag. Links are in "file". */
export interface MediaGroups {
  file: AttachItem[]
  img: AttachItem[]
  audio: AttachItem[]
  video: AttachItem[]
}

interface FoundMedia {
  /** All items in the order in which they were found. */
  list: AttachItem[]
  groups: MediaGroups
  /** The text without the media. */
  rest: string
}

const GROUPS: Record<string, keyof MediaGroups> = { a: 'file', img: 'img', audio: 'audio', video: 'video' }
/** Links that aren't files, although they may look like one, such as "https://school.cn" or "mailto:a@school.cn". */
const NO_FILE = /^(\w+:\/\/[^/]+$|(data|blob|mailto|tel|javascript):)/i

/** Takes the files out of a rich text. Other links stay where they are. */
export function readMedia(html: string, tags = 'a,img,audio,video', posterOf = ownPoster): FoundMedia {
  const groups: MediaGroups = { file: [], img: [], audio: [], video: [] }
  const list: AttachItem[] = []
  const rest = delMedia(html, tags, (element) => {
    const [, tag = ''] = /^<(\w+)/.exec(element.toLowerCase()) ?? []
    const group = GROUPS[tag]
    if (!group) return element
    const found = getVal(element, tag).flatMap((url): AttachItem[] => {
      const [, , extension, name] = getFileName(url) || []
      if (!extension || NO_FILE.test(url)) return []
      const item: AttachItem = { type: group === 'img' ? 'image' : group, url, name }
      return [group === 'video' ? { ...item, poster: posterOf(item) } : item]
    })
    groups[group].push(...found)
    list.push(...found)
    return found.length ? '' : element
  })
  return { list, groups, rest }
}
