import { feedback } from '@/runtime/feedback'
import { files } from '@/runtime/files'
import { pages } from '@/runtime/pages'
import { fileTypeGroups, getFileName, getFileSize, getMimetype, mimeTypes } from '../file'
import { split } from '../text'
import { toast } from '../uniapi/dialogs'
import { toNumber, type Row } from '../utils'

/** Where to choose from, if the user has already decided. */
export type Source = '' | 'album' | 'camera' | 'storage' | 'webview'

export interface PickOptions {
  count?: number | string
  sourceType?: string[]
  sizeType?: string[]
  compressed?: boolean
  /** "front" or "back" */
  camera?: string
  /** In seconds; limits recording with the camera. */
  maxDuration?: number
  /** In bytes. Larger files are left out. */
  maxsize?: number | string
  /** Also saves a new photo or video to the phone's album. */
  album?: unknown
  type?: string
  mediaType?: string[]
  /** As a list, or as a text joined by ",". */
  extension?: string | string[]
  title?: string
  theme?: string
  pathScope?: string
  fileName?: string | string[]
  size?: number | string
  /** Set to false to use the plugin's own picker rather than the system's. */
  native?: boolean
  success?(result: PickResult): void
  fail?(error: unknown): void
  [more: string]: unknown
}

export interface PickedFile extends Row {
  path: string
  size: number
  name: string
  type: string
}

export interface PickResult {
  errMsg?: string
  source?: string
  compressed?: boolean
  tempFiles: PickedFile[]
  tempFilePaths: string[]
}

const SIZES = ['original', 'compressed']
export const CANCELLED = { errMsg: 'chooseFile:fail cancel' }

/** Sets the options for where to choose from and in which size. Changes the caller's record. */
export function settleSource(options: PickOptions, source: Source): void {
  const [first = 'album'] = options.sourceType ?? []
  options.sourceType = [source === 'album' || source === 'camera' ? source : first]
  if (options.sizeType?.length) return
  const { compressed } = options
  options.sizeType = typeof compressed === 'boolean' ? [compressed ? 'compressed' : 'original'] : [...SIZES]
}

const VISIBLE_GROUPS = ['image', 'audio', 'video']

/** The requested extensions, without their dots; empty for any file. */
export function extensionsOf({ type = 'all', extension }: PickOptions): string[] {
  const given = split(extension).map((name) => name.trim().replace(/^\./, ''))
  if (given.some(Boolean)) return given.filter(Boolean)
  if (type !== 'file') return fileTypeGroups[type]?.value ?? []
  const others = Object.entries(fileTypeGroups).filter(([group]) => !VISIBLE_GROUPS.includes(group))
  return others.flatMap(([, { value }]) => value)
}

/**
 * The `accept` attribute for a file chooser. It contains both extensions and MIME types, since some phones only
 * understand one of them. Groups ("audio") and patterns ("image/*") are allowed among the extensions.
 */
export function acceptOf(extensions: string[]): string {
  const kinds = extensions.flatMap((name) => {
    if (name.includes('/')) return name
    if (name in fileTypeGroups) return getMimetype(name)
    return [`.${name}`, mimeTypes[`.${name.toLowerCase()}`] ?? '']
  })
  return [...new Set(kinds.filter(Boolean))].join(',')
}

/** The record of a chosen file. For documents, `type` is the extension. */
export function recordOf(file: File, kind = ''): PickedFile {
  const [, , extension = ''] = getFileName(file.name) || []
  const type = kind === 'image' || kind === 'video' ? kind : extension
  return { path: files.address(file, file.name), size: file.size, name: file.name, type }
}

/** Leaves out files that are too many or too large, and tells the user. Throws if none remain. */
export function allowed(
  picked: PickedFile[],
  { count, maxsize }: PickOptions,
  notice = '移除大于:',
): PickedFile[] {
  const most = toNumber(count) || Infinity
  const largest = toNumber(maxsize) || Infinity
  if (!picked.length) throw CANCELLED
  const kept = picked.filter(({ size }) => size <= largest)
  if (!kept.length) throw `限制大小:${getFileSize(largest)}`
  if (kept.length < picked.length) toast(notice + getFileSize(largest))
  else if (kept.length > most) toast(`最多再选${most}个`)
  return kept.slice(0, most)
}

export function resultOf(tempFiles: PickedFile[], options: PickOptions): PickResult {
  const { compressed, sourceType } = options
  const tempFilePaths = tempFiles.map(({ path }) => path)
  return { errMsg: 'chooseFile:ok', source: sourceType?.[0], compressed, tempFiles, tempFilePaths }
}

/** The options without their callbacks, to be passed to a plugin or another page. */
export function plainFields(options: PickOptions): PickOptions {
  return Object.fromEntries(Object.entries(options).filter(([, value]) => typeof value !== 'function'))
}

/** Reports the result both through the callbacks and as a promise. */
export function answered(options: PickOptions, work: Promise<PickResult>): Promise<PickResult> {
  const { success, fail } = options
  if (success) work.then(success, fail ?? (() => undefined))
  return work
}

/** Shows a loading indicator with the progress, while large files are being processed. */
export async function whileShowing<T>(
  title: string,
  work: (onProgress: (percent: number) => void) => Promise<T>,
): Promise<T> {
  const page = pages.current()
  let hideLoading = feedback.loading({ title, mask: true })
  const onProgress = (percent: number) => {
    if (pages.current() !== page) return
    hideLoading = feedback.loading({ title: `${title} ${percent}%`, mask: true })
  }
  return work(onProgress).finally(() => hideLoading())
}
