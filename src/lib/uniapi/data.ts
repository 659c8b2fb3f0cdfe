import type { ComponentPublicInstance } from 'vue'
import { files } from '@/runtime/files'
import { media, type CanvasExport, type ImageFacts, type VideoFacts } from '@/runtime/media'
import { attempt } from '../utils'

interface SavedFile {
  filePath: string
  /** In ms. */
  createTime: number
  size: number
}

export async function getImageInfo(src = ''): Promise<ImageFacts> {
  if (!src) throw 'src is empty'
  return media.imageInfo(src)
}

export async function getVideoInfo(src = ''): Promise<VideoFacts> {
  if (!src) throw 'src is empty'
  return media.videoInfo(src)
}

export async function getSavedFileInfo(path = ''): Promise<SavedFile> {
  if (!path) throw 'path is empty'
  await files.ready()
  const found = files.stat(path)
  if (!found || found.folder) throw { errMsg: 'getSavedFileInfo:fail file not found' }
  return { filePath: found.path, createTime: found.time, size: found.size }
}

/** The downloaded files, optionally only those in a folder. */
export async function getSavedFileList(folder = ''): Promise<{ fileList: SavedFile[] }> {
  await files.ready()
  const found = files.list(`_downloads/${folder}`).filter((entry) => !entry.folder)
  return { fileList: found.map(({ path, time, size }) => ({ filePath: path, createTime: time, size })) }
}

export async function removeSavedFile(path = ''): Promise<void> {
  if (!path) throw 'path is empty'
  await files.remove(path)
}

/** Removes these files, or by default all that `getSavedFileList` returns. */
export async function removeAllSaveFile(paths: string[] = []): Promise<void[]> {
  const all = paths.length ? paths : (await getSavedFileList()).fileList.map(({ filePath }) => filePath)
  return Promise.all(all.map(removeSavedFile))
}

export async function openDocument(
  path = '',
  _unused?: unknown,
  options: { fileType?: string } = {},
): Promise<void> {
  if (!path) throw '没有文件路径'
  await files.open(path, options)
}

/** The most arguments that a function call can take in all browsers. */
const CHUNK = 0x8000

/** Encodes bytes as base64, or decodes them as UTF-8 with `asText`. */
export function arrayBufferToBase64(data: ArrayBuffer | Uint8Array, asText = false): string {
  const bytes = new Uint8Array(data)
  if (asText) return new TextDecoder().decode(bytes)
  let binary = ''
  for (let start = 0; start < bytes.length; start += CHUNK) {
    binary += String.fromCharCode(...bytes.subarray(start, start + CHUNK))
  }
  return btoa(binary)
}

export function base64ToArrayBuffer(text: string, asText = false): ArrayBuffer {
  const bytes = asText
    ? new TextEncoder().encode(text)
    : Uint8Array.from(
        attempt(() => atob(text), ''),
        (character) => character.charCodeAt(0),
      )
  return bytes.slice().buffer
}

/** Draws a text on a canvas, and starts a new line where the next character would exceed the width. */
export function canvasTextAutoLine(
  text: string,
  context: CanvasRenderingContext2D,
  width: number,
  x = 0,
  y = 0,
  lineHeight = 18,
): void {
  let line = ''
  let lineWidth = 0
  let top = y
  // Iterate over whole characters, as an emoji consists of two units.
  for (const character of text) {
    const characterWidth = context.measureText(character).width
    if (line && lineWidth + characterWidth > width - x) {
      context.fillText(line, x, top)
      top += lineHeight
      lineWidth = 0
      line = ''
    }
    lineWidth += characterWidth
    line += character
  }
  context.fillText(line, x, top)
}

/** Exports a canvas as a file. Looks for it in the given component, otherwise on the whole screen. */
export async function canvasToTempFilePath(
  canvasId = '',
  quality = 1,
  options: CanvasExport = {},
  component?: ComponentPublicInstance,
): Promise<{ tempFilePath: string }> {
  if (!canvasId) throw 'canvasId is empty'
  const place: ParentNode = component?.$el instanceof Element ? component.$el : document
  const canvas = place.querySelector(`canvas#${CSS.escape(canvasId)}`)
  if (!(canvas instanceof HTMLCanvasElement)) throw { errMsg: 'canvasToTempFilePath:fail canvas not found' }
  return { tempFilePath: await media.exportCanvas(canvas, { ...options, quality }) }
}
