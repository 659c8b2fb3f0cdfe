import { feedback } from '@/runtime/feedback'
import { fileUri, files, phonePath, plainName, withoutScheme, type FileEntry } from '@/runtime/files'
import { media } from '@/runtime/media'
import { trim } from '../text'
import { attempt, empty } from '../utils'
import { isFileType } from './kinds'
import { mimeOf } from './mime'
import { getFileName } from './paths'

/**
 * The error of a file operation. `status` is 1 if the file is missing, 2 if copying failed, 3 if removing was refused.
 */
export interface FileProblem {
  message: string
  status?: number
  /** The system's own message. */
  errMsg?: string
}

export interface FolderRecord {
  name: string
  abspath: string
  absurl: string
  relurl: string
}

const DOWNLOADS = '_downloads'
const ALIAS = /^_(www|doc|documents|downloads)(\/|$)/

/** Folders whose files can be listed. The app's own resources and other apps' files can't. */
const LISTED = /^_(doc|documents|downloads)(\/|$)/

/** The absolute path on the phone; false if the path has none. */
export function toAbsolutePath(path: unknown): string | false {
  if (typeof path !== 'string' || empty(path)) return false
  if (ALIAS.test(path)) return attempt<string | false>(() => files.absolute(path), false)
  const place = path.startsWith('file://') ? withoutScheme(path) : phonePath(path)
  // On iPhones, the app's folder may have moved since the path was stored.
  return place ? attempt(() => files.absolute(place), place) : false
}

/**
 * The path in the app's folders, such as "_downloads/a.txt". A file elsewhere keeps its absolute path; others give ''.
 */
export function toAliasPath(path: unknown): string {
  if (typeof path !== 'string' || empty(path)) return ''
  return attempt(() => files.resolve(path), phonePath(path))
}

function problem(message: string, status?: number, cause?: unknown): FileProblem {
  const told = typeof cause === 'object' && cause && 'errMsg' in cause ? { errMsg: String(cause.errMsg) } : {}
  return { message, ...(status === undefined ? {} : { status }), ...told }
}

/** Creates an error and shows its message to the user. */
function shownProblem(message: string, status: number, cause: unknown): FileProblem {
  feedback.toast({ title: message })
  return problem(message, status, cause)
}

/** Waits for the index of files. Without it, nothing can be found. */
async function indexed(): Promise<void> {
  await files.ready().catch((error) => {
    throw problem('requestFileSystem获取目录失败', undefined, error)
  })
}

export function folderRecord(entry: FileEntry): FolderRecord {
  const abspath = `${files.absolute(entry.path)}/`
  return { name: entry.name, abspath, absurl: fileUri(abspath), relurl: `${entry.path}/` }
}

/** One of the four root folders; by default the public downloads. */
export function openFileSystem(root: string | undefined, raw: true): Promise<FileEntry>
export function openFileSystem(raw: true): Promise<FileEntry>
export function openFileSystem(root?: string | false, raw?: false): Promise<FolderRecord>
export async function openFileSystem(
  root: string | boolean = '',
  raw = root === true,
): Promise<FileEntry | FolderRecord> {
  await indexed()
  const entry = files.stat(typeof root === 'string' && root ? root : DOWNLOADS)
  if (!entry?.folder) throw problem('requestFileSystem获取目录失败')
  return raw ? entry : folderRecord(entry)
}

/** The folder to create. A relative path is meant to be in the public downloads. */
function folderToMake(path: string): string {
  if (ALIAS.test(path) || toAbsolutePath(path)) return toAliasPath(path)
  const rest = path.replace(/^\/+|\/+$/g, '')
  return rest && toAliasPath(`${DOWNLOADS}/${rest}`)
}

/** Returns a folder, and creates it if necessary. */
export function makeDir(path: string, raw?: true): Promise<FileEntry>
export function makeDir(path: string, raw: false): Promise<FolderRecord>
export async function makeDir(path: string, raw = true): Promise<FileEntry | FolderRecord> {
  if (empty(path)) throw problem('路径为空')
  await indexed()
  const place = folderToMake(path)
  if (!ALIAS.test(place)) throw problem('非法路径')
  const entry = await files.mkdir(place).catch((error) => {
    throw problem('创建失败', undefined, error)
  })
  return raw ? entry : folderRecord(entry)
}

/** On Android, apps can only remove what they have created. */
const notRemoved = (cause: unknown) => shownProblem('Android安全要求:创建者才能删除', 3, cause)

/** Removes a file, or a folder with its content. Returns its path in the app's folders. */
export async function removePath(path: string): Promise<string> {
  if (empty(path)) throw problem('文件路径为空')
  const place = toAliasPath(trim(path))
  // The root folders themselves can't be removed.
  if (!ALIAS.test(place) || !place.includes('/')) throw problem('非法文件路径')
  await indexed()
  const entry = files.stat(place)
  if (!entry) throw problem('文件不存在')
  await files.remove(place).catch((error) => {
    if (entry.folder) throw notRemoved(error)
    throw shownProblem('文件不存在', 1, error)
  })
  return place
}

function targetFolder(path: string): FileEntry {
  const folder = trim(path)
  const place = phonePath(folder) ? folder : folder.replace(/^\/|\/$/g, '')
  const entry = place ? files.stat(place) : files.stat(DOWNLOADS)
  if (!entry) throw problem('目的路径不存在', 1)
  if (!entry.folder) throw problem('目的路径不是目录')
  return entry
}

function nameOfCopy(source: string, newName: string): string {
  const ownName = source.slice(source.lastIndexOf('/') + 1)
  const name = plainName(newName)
  if (!newName) return ownName
  if (!name) throw problem('非法路径')
  const [, , extension] = getFileName(ownName) || []
  return name.includes('.') || !extension || files.stat(source)?.folder ? name : `${name}.${extension}`
}

/**
 * Copies a file or folder into a folder. If the name is taken, the existing entry is returned, unless it should be
 * replaced.
 */
export async function copyPath(
  source: string,
  target = '',
  newName = '',
  replace = false,
): Promise<FileEntry> {
  if (empty(source)) throw problem('源路径为空')
  await indexed()
  const from = toAliasPath(trim(source)).replace(/\/$/, '')
  if (!from) throw problem('非法源路径')
  if (LISTED.test(from) && !files.exists(from)) throw problem('源路径不存在', 1)
  const copy = `${targetFolder(target).path}/${nameOfCopy(from, newName)}`
  const standing = files.stat(copy)
  if (standing && (!replace || from === copy)) return standing
  const made = await files.copy(from, standing ? `${copy}.new` : copy).catch((error) => {
    throw shownProblem('复制失败', 2, error)
  })
  if (!standing) return made
  // Remove the old file only now that the new one is complete.
  return files.move(made.path, copy).catch((error) => {
    void files.remove(made.path).catch(() => undefined)
    throw notRemoved(error)
  })
}

export interface FileFacts {
  name: string
  path: string
  mime: string
  size: number
  lastModifiedDate: Date
  digest?: string
  [fact: string]: unknown
}

const READERS: Record<string, (address: string) => Promise<object>> = {
  image: (address) => media.imageInfo(address),
  audio: (address) => media.audioInfo(address),
  video: (address) => media.videoInfo(address),
}

/** Files that were picked or created have an address rather than a path. */
const PICKED = /^(blob|data):/

async function basicFacts(place: string): Promise<FileFacts> {
  const entry = files.stat(place)
  if (entry?.folder) throw problem('文件信息获取失败')
  const [, , , name = ''] = getFileName(place) || []
  return {
    name: entry?.name ?? name,
    path: place,
    mime: mimeOf(place),
    size: entry?.size ?? (await files.blobOf(place)).size,
    lastModifiedDate: new Date(entry?.time ?? Date.now()),
  }
}

/** A file's size, time and kind, its digest if requested, and the dimensions of a picture or length of a recording. */
export async function localFileInfo(
  path: string,
  options: { digest?: 'md5' | 'sha1' } = {},
): Promise<FileFacts> {
  if (empty(path)) throw problem('文件路径为空')
  await indexed()
  const place = toAliasPath(path) || (PICKED.test(path) ? path : '')
  if (!place) throw problem('非法文件路径')
  try {
    const facts = await basicFacts(place)
    if (options.digest) facts.digest = await files.digest(await files.blobOf(place), options.digest)
    const read = READERS[isFileType(place) || '']
    const more = await read?.(files.localUrl(place) || place).catch(() => undefined)
    return { ...more, ...facts }
  } catch (error) {
    throw problem('文件信息获取失败', undefined, error)
  }
}
