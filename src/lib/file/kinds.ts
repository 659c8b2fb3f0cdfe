import { empty } from '../utils'
import { split } from '../text'
import { getFileName } from './paths'

/** The groups of file types. If several contain an extension, the first one counts. */
export const fileTypeGroups: Record<string, { value: string[] }> = {
  image: { value: ['jpg', 'jpeg', 'png', 'gif', 'webp', 'bmp', 'heic', 'heif', 'svg'] },
  audio: { value: ['mp3', 'm4a', 'wav', 'aac', 'amr', 'ogg', 'oga', 'opus', 'flac', 'wma'] },
  video: { value: ['mp4', 'mov', 'm4v', '3gp', 'webm', 'avi', 'mkv', 'wmv', 'flv', 'mpeg', 'mpg'] },
  document: {
    value: ['pdf', 'doc', 'docx', 'xls', 'xlsx', 'ppt', 'pptx', 'wps', 'et', 'dps', 'csv', 'rtf'],
  },
  compress: { value: ['zip', 'rar', '7z', 'gz', 'tgz', 'tar'] },
  text: {
    value: 'txt md html htm xml json log js css php sql py java rb sh pl'.split(' '),
  },
}

const SHORT_NAMES: Record<string, string> = { img: 'image', doc: 'document' }

function groupOf(extension: string): string {
  const group = Object.entries(fileTypeGroups).find(([, { value }]) => value.includes(extension))
  return group?.[0] ?? ''
}

/**
 * The group of a file, such as "image" ('' if none), or whether it belongs to the given groups or extensions. False for
 * a name without an extension.
 */
export function isFileType(path: unknown): string | false
export function isFileType(path: unknown, type: string, extensions?: string | string[]): boolean
export function isFileType(path: unknown, type?: string, extensions?: string | string[]): string | boolean
export function isFileType(path: unknown, type = '', extensions: string | string[] = ''): string | boolean {
  const [, , written] = getFileName(path) || []
  if (!written) return false
  const extension = written.toLowerCase()
  if (!empty(extensions)) return split(extensions).includes(extension)
  const group = groupOf(extension)
  if (!type) return group
  return group !== '' && type.split(/[,|]/).some((name) => (SHORT_NAMES[name] ?? name) === group)
}
