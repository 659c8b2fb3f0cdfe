import { empty, toText } from '../utils'
import { split } from '../text'
import { getFileName } from './paths'

/** The first group that holds an extension is the file's group. */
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

export const mimeTypes: Record<string, string> = {
  '.txt': 'text/plain',
  '.xml': 'text/plain',
  '.html': 'text/html',
  '.md': 'text/markdown',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.php': 'text/x-php',
  '.sql': 'text/x-sql',
  '.py': 'text/x-python',
  '.java': 'text/x-java-source',
  '.rb': 'text/x-ruby',
  '.sh': 'text/x-shellscript',
  '.pl': 'text/x-perl',
  '.bmp': 'image/bmp',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.png': 'image/png',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.heic': 'image/heic',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.m4a': 'audio/mp4',
  '.aac': 'audio/aac',
  '.mp4': 'video/mp4',
  '.mpeg': 'video/mpeg',
  '.mpg': 'video/mpeg',
  '.mov': 'video/quicktime',
  '.wmv': 'video/x-ms-wmv',
  '.flv': 'video/x-flv',
  '.webm': 'video/webm',
  '.ogg': 'video/ogg',
  '.avi': 'video/x-msvideo',
  '.mkv': 'video/x-matroska',
  '.pdf': 'application/pdf',
  '.rtf': 'application/rtf',
  '.doc': 'application/msword',
  '.docx': 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  '.xls': 'application/vnd.ms-excel',
  '.xlsx': 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  '.ppt': 'application/vnd.ms-powerpoint',
  '.pptx': 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  '.wps': 'application/vnd.ms-works',
  '.rar': 'application/vnd.rar',
  '.zip': 'application/zip',
  '.7z': 'application/x-7z-compressed',
  '.gz': 'application/gzip',
  '.tgz': 'application/gzip',
  '.tar': 'application/x-tar',
}

/** By a file's name or path; '' when the table doesn't know the extension. */
export function mimeOf(path: unknown): string {
  const [, , extension = ''] = getFileName(path) || []
  return mimeTypes[`.${extension.toLowerCase()}`] ?? ''
}

const SHOWN_GROUPS = ['image', 'audio', 'video']

/** What a file chooser is asked for: the MIME types of groups and extensions, joined by ",". */
export function getMimetype(kinds: string | string[]): string {
  const types = split(kinds).flatMap((kind) => {
    if (SHOWN_GROUPS.includes(kind)) return `${kind}/*`
    const extensions = fileTypeGroups[kind]?.value ?? [kind.replace(/^\./, '')]
    return extensions.map((extension) => mimeTypes[`.${extension.toLowerCase()}`] ?? '')
  })
  return [...new Set(types.filter(Boolean))].join(',') || '*/*'
}

const SHORT_NAMES: Record<string, string> = { img: 'image', doc: 'document' }

function groupOf(extension: string): string {
  const group = Object.entries(fileTypeGroups).find(([, { value }]) => value.includes(extension))
  return group?.[0] ?? ''
}

/**
 * The group of a file ("image", '' for none), or whether it belongs to the groups or extensions named. False for a
 * name without an extension.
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

const MEGABYTE = 1024 * 1024
const LIMITS: Record<string, { size: number; text: string }> = {
  image: { size: 10 * MEGABYTE, text: '图片超过10M' },
  audio: { size: 50 * MEGABYTE, text: '音频超过50M' },
  video: { size: 100 * MEGABYTE, text: '视频超过100M' },
}
const ANY_FILE = { size: 100 * MEGABYTE, text: '文件超过100M' }

export interface SizedFile {
  size?: number | string
  url?: string
  tempFilePath?: string
  path?: string
}

/** Why a file is too large to be sent; '' when it isn't. */
export function getFileLimit(file: SizedFile | null | undefined, type = ''): string {
  const path = file?.url || file?.tempFilePath || file?.path
  const size = Number(file?.size)
  if (!path || !size) return ''
  const limit = LIMITS[type || isFileType(path) || '']
  return [limit, ANY_FILE].find((each) => each && size > each.size)?.text ?? ''
}

const UNITS = ['B', 'K', 'M', 'G', 'T', 'P']

/** "1.50K", or in a unit of the caller's, unrounded: "1.5K". */
export function getFileSize(bytes: unknown, unit = '', decimals = 2): string {
  const size = parseInt(toText(bytes))
  if (empty(bytes) || Number.isNaN(size)) return '0B'
  const wanted = UNITS.indexOf(unit)
  if (wanted >= 0) return size / 1024 ** wanted + unit
  const step = UNITS.findIndex((_, index) => size < 1024 ** (index + 1))
  const shown = step < 0 ? UNITS.length - 1 : step
  return (size / 1024 ** shown).toFixed(decimals) + UNITS[shown]
}
