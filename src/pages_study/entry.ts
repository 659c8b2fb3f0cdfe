// An entry of a course or library title, with its rich text, files and tutorials.
import { linksOf } from '@/common/resource'
import { readImageData } from '@/kit/attach/text'
import { getFileName } from '@/lib/file'
import { escapeHtml } from '@/lib/html/escape'
import { split } from '@/lib/text'
import { empty, toText } from '@/lib/utils'
import type { Loose } from '@/store'

export type Entry = {
  id?: Loose
  /** For a course: the group that it belongs to, from 1 to 5. */
  reskey?: Loose
  describtion?: string
  doc?: string
  /** Pictures as JSON: an object of {url}. */
  image?: string
  /** Links as JSON: addresses by title. */
  web?: string
  /** Files as "url,name", joined by "|". */
  audio?: string
  video?: string
  file?: string
  tutorial?: string
  /** Set for flipped-classroom videos, whose views are reported to the teacher. */
  fliped?: Loose
  /** The addresses of files that were converted to PDF since the page was opened, by position. */
  pdf?: string[]
}

export type EntryFile = { url: string; name: string }

/** The kinds of files. "pdf" and "ppt" can be previewed, "doc" can only be saved. */
type FileClass = 'ppt' | 'doc' | 'pdf' | 'fileother'

const FILE_CLASSES = new Map<string, FileClass>([
  ['ppt', 'ppt'],
  ['pptx', 'ppt'],
  ['doc', 'doc'],
  ['docx', 'pdf'],
  ['pdf', 'pdf'],
  ['xls', 'pdf'],
  ['xlsx', 'pdf'],
])

/** The extension as it is written in the address; '' if there is none. */
export const getTypeExtenSion = (url: string): string => (getFileName(url) || [])[2] ?? ''

export const getType = (url: string): FileClass =>
  FILE_CLASSES.get(getTypeExtenSion(url).toLowerCase()) ?? 'fileother'

/** The files in `file`, `audio`, `video` or `tutorial` that have an address. */
export function getFileArr(list?: string): EntryFile[] {
  return split(list, '|')
    .map((item) => item.split(','))
    .map(([url, name = '']) => ({ url, name }))
    .filter(({ url }) => !empty(url))
}

export const picturesOf = ({ image }: Entry): string[] => readImageData(image).map(({ url }) => toText(url))

const imageHtml = (url: string) => `<p><img src="${escapeHtml(url)}" style="width:100%"></p>`
const audioHtml = (url: string) => `<p><audio src="${escapeHtml(url)}"></audio></p>`
export const videoHtml = (url: string) => `<p><video src="${escapeHtml(url)}"></video></p>`

function linkHtml(url: string, text: string, fileName = ''): string {
  const name = fileName && ` data-name="${escapeHtml(fileName)}"`
  return `<p><a href="${escapeHtml(url)}"${name} style="display:block;padding:10px 0">${escapeHtml(text)}</a></p>`
}

function fileLink({ url, name }: EntryFile): string {
  const extension = getTypeExtenSion(url)
  return extension
    ? linkHtml(url, `${name}(.${extension})`, `${name}.${extension}`)
    : linkHtml(url, name, name)
}

/** The HTML for a file that isn't a document: a picture, sound or video is embedded, others are linked. */
export function fileHtml(file: EntryFile): string {
  const extension = getTypeExtenSion(file.url).toLowerCase()
  if (['png', 'jpg', 'jpeg'].includes(extension)) return imageHtml(file.url)
  if (extension === 'mp4') return videoHtml(file.url)
  return extension === 'mp3' ? audioHtml(file.url) : fileLink(file)
}

const getDoc = ({ describtion, doc }: Entry) => [`<h3>${escapeHtml(describtion)}</h3>`, doc]
const getImage = (entry: Entry) => picturesOf(entry).map(imageHtml)
const getAudio = ({ audio }: Entry) => getFileArr(audio).map(({ url }) => audioHtml(url))
const getVideo = ({ video }: Entry) => getFileArr(video).map(({ url }) => videoHtml(url))
const getFile = ({ file }: Entry) => getFileArr(file).map(fileLink)
const getWeb = ({ web }: Entry) => linksOf(web).map(([title, url]) => linkHtml(url, title))

const PARAGRAPHS = {
  doc: getDoc,
  image: getImage,
  audio: getAudio,
  video: getVideo,
  file: getFile,
  web: getWeb,
}

type Field = keyof typeof PARAGRAPHS

const firstFilled = (entry: Entry, fields: Field[]) => fields.find((field) => !empty(entry[field]))

function htmlOf(entry: Entry, fields: Field[]): string {
  const field = firstFilled(entry, fields)
  return field ? PARAGRAPHS[field](entry).join('') : ''
}

/** The HTML of an entry in a course, where files are listed separately. */
export const getHtmlText = (entry: Entry): string => htmlOf(entry, ['doc', 'image', 'audio', 'video', 'web'])

/** The HTML of an entry in a library title. */
export const getTitleHtml = (entry: Entry): string =>
  htmlOf(entry, ['web', 'file', 'video', 'audio', 'image', 'doc'])

const TAGS = { web: '网页', image: '图片', video: '视频', audio: '音频', doc: '文档', file: '文件' }

export function getTypeText(entry: Entry): string {
  const field = firstFilled(entry, ['web', 'image', 'video', 'audio', 'doc', 'file'])
  return field ? TAGS[field] : ''
}
