import { clock } from '@/runtime/clock'
import { feedback } from '@/runtime/feedback'
import { files, plainName } from '@/runtime/files'
import { judgePermission } from '../permission'
import { attempt, toText } from '../utils'
import { cancelRunning, cancelTagged, inLine, setMostAtOnce, tasks, type TaskParameters } from './queue'
import {
  completeRecord,
  systemDownload,
  type DownloadFailure,
  type DownloadRecord,
  type OnProgress,
} from './transfer'

export interface DownloadOptions {
  url?: string
  /** The folder: "downloads", "documents", "doc", a path below one of them, or true for the default. */
  filepath?: string | true
  filePath?: string | true
  subpath?: string
  subPath?: string
  filename?: string | null
  /** Downloads again even if the file exists. Otherwise the existing one is used. */
  overwrite?: boolean
  headers?: Record<string, string>
  /** Marks downloads that can be cancelled together. */
  tag?: string
}

type OnStart = (parameters: TaskParameters) => void

const USUAL_FOLDER = '_downloads/download'
const ROOTS: Record<string, string> = { downloads: '_downloads', documents: '_documents', doc: '_doc' }

/** In ms. How long the permission to store files is remembered, before it is checked again. */
const GRANT_LIFE = 2 * 60 * 60 * 1000
let grantedAt = 0

function failure(message: string): DownloadFailure {
  return { message }
}

function baseFolder(wanted: string | true): string {
  if (wanted === true) return USUAL_FOLDER
  if (/^(file:\/\/|_(downloads|documents|doc)(\/|$))/.test(wanted)) return wanted
  if (!wanted.startsWith('/')) return ROOTS[wanted] ?? ROOTS.downloads
  // An absolute path may be inside one of the app's folders.
  return attempt(() => files.resolve(wanted), ROOTS.downloads + wanted)
}

function folderOf(options: DownloadOptions): string {
  const base = baseFolder(options.filepath || options.filePath || 'downloads')
  return files.resolve([base, options.subpath, options.subPath].filter(Boolean).join('/'))
}

const extensionOf = (name: string) => /[^.]\.([^.]+)$/.exec(name)?.[1] ?? ''

/** The file's name, taken from an untrusted source, so it is stripped of any path. '' if it has no extension. */
function nameOf(url: string, wanted?: string | null): string {
  const [path] = url.replace(/^[a-z]+:\/\/[^/]*/i, '').split(/[?#]/, 1)
  const urlName = plainName(path)
  const name = plainName(toText(wanted)) || urlName
  if (extensionOf(name)) return name
  const extension = extensionOf(urlName)
  return extension && `${name}.${extension}`
}

async function mayStore(): Promise<boolean> {
  if (grantedAt && clock.now() - grantedAt <= GRANT_LIFE) return true
  const { code } = await judgePermission('storage', null, '用于保存文件到本地')
  grantedAt = code === 1 ? clock.now() : 0
  return code === 1
}

/** Downloads a file into one of the app's folders, one at a time. Rejects with an error record. */
export async function startDownload(
  url: string,
  options: DownloadOptions = {},
  onProgress?: OnProgress,
  onStart?: OnStart,
  ask = true,
): Promise<DownloadRecord> {
  if (!url) throw failure('url不能为空')
  await files.ready()
  const folder = attempt(() => folderOf(options), '')
  if (!folder) throw failure('非法路径')
  const fileName = nameOf(url, options.filename)
  if (!fileName) throw failure('文件扩展名不能为空')
  const { headers, tag } = options
  const parameters = { url, fileName, filePath: files.absolute(folder), headers, tag }
  onStart?.(parameters)
  if (ask && !(await mayStore())) {
    // Hide the indicator, so that the caller can show a toast.
    feedback.hideLoading()
    throw failure('未授权存储权限')
  }
  const target = `${folder}/${fileName}`
  return inLine(parameters, async (onTask) => {
    const standing = files.stat(target)
    if (!standing || options.overwrite) return systemDownload(url, target, onProgress, onTask, headers)
    const record = completeRecord(url, target, standing.size)
    onProgress?.(record)
    return record
  })
}

/** Downloads a file for a screen. In place of the options, the progress callback can be passed. */
export function download(
  url: string,
  options: DownloadOptions | OnProgress = {},
  onProgress?: OnProgress,
  onStart?: OnStart,
  ask = true,
): Promise<DownloadRecord> {
  if (typeof options === 'function') return download(url, {}, options)
  options.url = url
  return startDownload(url, options, onProgress, onStart, ask)
}

interface DownloaderOptions {
  /** How many downloads run at once. */
  maxTasker?: number
  obstruct?: boolean
}

export function initDownload(options: DownloaderOptions = {}): DownloaderOptions {
  const settings = { maxTasker: 1, obstruct: true, ...options }
  setMostAtOnce(settings.maxTasker)
  return settings
}

/** Cancels the downloads with a tag, all of them (true), or the current one. */
export function cancelDownload(tag: string | true = ''): boolean {
  if (tag === true) cancelTagged()
  else if (tag) cancelTagged(tag)
  else cancelRunning()
  return true
}

/** The downloads that are running or waiting. */
export function getDownload(): TaskParameters[] {
  return tasks()
}
