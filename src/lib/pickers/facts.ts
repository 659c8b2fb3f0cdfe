import { files } from '@/runtime/files'
import { media, type VideoQuality } from '@/runtime/media'
import { getFileName, isFileType, isLocalPath, mimeOf, toAliasPath } from '../file'
import { retMsg } from '../callbacks'
import { check, empty, toNumber, type Row } from '../utils'

/** Facts about a file. Unknown ones are left out. */
interface FileInfo extends Row {
  size?: number
  filePath?: string
  url?: string
  name?: string
  /** MIME type */
  mine?: string
  /** "image", "document" … */
  type?: string
  width?: number
  height?: number
  duration?: number
}

const READERS: Record<string, (path: string) => Promise<object>> = {
  image: (path) => media.imageInfo(path),
  audio: (path) => media.audioInfo(path),
  video: (path) => media.videoInfo(path),
}

async function sizeOf(path: string): Promise<number> {
  await files.ready()
  const known = files.stat(path)
  if (known?.folder) throw { errMsg: 'getFileInfo:fail not a file' }
  return known?.size ?? (await files.blobOf(path)).size
}

/** Reads a file's facts. Rejects if it isn't on the phone. The second argument is its web address, or further facts. */
export async function getFileInfo(path: string, more?: string | Row): Promise<FileInfo> {
  if (empty(path)) throw retMsg('path is empty')
  // Don't download a whole file just to find out its size.
  const isLocal = isLocalPath(path) || toAliasPath(path) !== ''
  if (!isLocal) throw { errMsg: 'getFileInfo:fail not a local file' }
  const extra: Row = typeof more === 'string' ? { url: more } : { ...more }
  const named = typeof extra.url === 'string' && extra.url ? extra.url : path
  const [, , extension, name] = getFileName(named) || []
  const info: Row = { size: await sizeOf(path), filePath: path }
  if (extension) Object.assign(info, { name, mine: mimeOf(named), type: isFileType(named) })
  for (const [field, value] of Object.entries(extra)) {
    // A type that is a number has another meaning, so leave it out.
    if (!empty(value) && !(field === 'type' && check(value, 'number'))) info[field] = value
  }
  const read = READERS[isFileType(path) || '']
  const seen = await read?.(files.localUrl(path) || path).catch(() => ({}))
  return Object.fromEntries(Object.entries({ ...info, ...seen }).filter(([, value]) => !empty(value)))
}

interface Compressed extends FileInfo {
  tempFilePath: string
  srcpath: string
}

const NAMED_QUALITIES: Record<string, number> = { low: 50, medium: 70, high: 90 }
const USUAL_QUALITY = 80

const within = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most)

/** Compresses a picture. `quality` is 10 to 100, or "low", "medium" or "high". */
export async function compressImage(
  path: string,
  options: { quality?: number | string; rotate?: number | string; width?: number; height?: number } = {},
): Promise<Compressed> {
  if (empty(path)) throw 'path is empty'
  const { quality = USUAL_QUALITY, rotate = 0, ...size } = options
  const wanted = NAMED_QUALITIES[quality] ?? toNumber(quality)
  const { tempFilePath } = await media.compressImage(path, {
    ...size,
    quality: within(Number.isNaN(wanted) ? USUAL_QUALITY : wanted, 10, 100),
    rotate: within(toNumber(rotate) || 0, 0, 360),
  })
  const info = await getFileInfo(tempFilePath).catch(() => ({}))
  return { ...info, tempFilePath, srcpath: path }
}

function videoQuality(wanted: unknown): VideoQuality {
  if (wanted === 'low' || wanted === 'high') return wanted
  const number = toNumber(wanted ?? NaN)
  if (Number.isNaN(number)) return 'medium'
  if (number >= 85) return 'high'
  return number >= 65 ? 'medium' : 'low'
}

/** Compresses a video. `quality` is 0 to 100, or "low", "medium" or "high". */
export async function compressVideo(
  path: string,
  options: { quality?: number | string } = {},
): Promise<Compressed> {
  if (empty(path)) throw 'path is empty'
  const { tempFilePath, size } = await media.compressVideo(path, { quality: videoQuality(options.quality) })
  const info = await media.videoInfo(tempFilePath).catch(() => ({}))
  return { ...info, size, tempFilePath, srcpath: path }
}
