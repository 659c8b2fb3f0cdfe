import { files } from '../files'
import { failure } from './failure'

export interface CanvasExport {
  /** 'png' keeps transparency. */
  fileType?: 'png' | 'jpg'
  /** 0 to 1, for 'jpg'. */
  quality?: number
  /** The part to export, in the canvas's own pixels; by default all of it. */
  x?: number
  y?: number
  width?: number
  height?: number
  /** The size of the exported picture. */
  destWidth?: number
  destHeight?: number
}

export interface CompressOptions {
  /** 0 to 100 */
  quality?: number
  /** If only one of the two is given, the other is calculated. */
  width?: number
  height?: number
  /** In degrees, clockwise. */
  rotate?: number
}

/** Phones draw nothing at all on larger canvases. */
const MOST_PIXELS = 16_000_000
const DEFAULT_QUALITY = 80

function blank(
  width: number,
  height: number,
): { canvas: HTMLCanvasElement; context: CanvasRenderingContext2D } {
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(width))
  canvas.height = Math.max(1, Math.round(height))
  const context = canvas.getContext('2d')
  if (!context) throw new Error('no canvas')
  return { canvas, context }
}

function toBlob(canvas: HTMLCanvasElement, type: string, quality: number): Promise<Blob> {
  return new Promise((resolve, reject) => {
    canvas.toBlob((blob) => (blob ? resolve(blob) : reject(new Error('nothing drawn'))), type, quality)
  })
}

/** Exports a canvas as a picture file, and returns its address. */
export async function exportCanvas(source: HTMLCanvasElement, options: CanvasExport = {}): Promise<string> {
  const { fileType = 'png', quality = 1, x = 0, y = 0 } = options
  const { width = source.width - x, height = source.height - y } = options
  const { destWidth = width, destHeight = height } = options
  try {
    const { canvas, context } = blank(destWidth, destHeight)
    context.drawImage(source, x, y, width, height, 0, 0, canvas.width, canvas.height)
    const blob = await toBlob(canvas, fileType === 'jpg' ? 'image/jpeg' : 'image/png', quality)
    return files.address(blob, `canvas.${fileType}`)
  } catch (error) {
    throw failure('canvasToTempFilePath', error)
  }
}

/** The size at which to draw a picture: as requested, but within a phone's limits. */
export function fitSize(
  picture: { width: number; height: number },
  { width = 0, height = 0 }: Pick<CompressOptions, 'width' | 'height'>,
): { width: number; height: number } {
  const ratio = picture.width / picture.height
  const wanted = {
    width: width || (height ? height * ratio : picture.width),
    height: height || (width ? width / ratio : picture.height),
  }
  const scale = Math.min(1, Math.sqrt(MOST_PIXELS / (wanted.width * wanted.height)))
  return { width: Math.round(wanted.width * scale), height: Math.round(wanted.height * scale) }
}

async function redraw(blob: Blob, options: CompressOptions): Promise<Blob> {
  const { quality = DEFAULT_QUALITY, rotate = 0 } = options
  const picture = await createImageBitmap(blob)
  const { width, height } = fitSize(picture, options)
  const angle = (rotate * Math.PI) / 180
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))]
  const { canvas, context } = blank(width * cos + height * sin, width * sin + height * cos)
  // JPEG has no transparency, so without a background, transparent parts would turn black.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.translate(canvas.width / 2, canvas.height / 2)
  context.rotate(angle)
  context.drawImage(picture, -width / 2, -height / 2, width, height)
  picture.close()
  return toBlob(canvas, 'image/jpeg', quality / 100)
}

/** Compresses a picture. Returns its address, or the original one if it can't be made smaller. */
export async function compressImage(
  address: string,
  options: CompressOptions = {},
): Promise<{ errMsg: string; tempFilePath: string }> {
  const errMsg = 'compressImage:ok'
  try {
    const source = await files.blobOf(address)
    const result = await redraw(source, options)
    const reshaped = Boolean(options.width || options.height || options.rotate)
    if (!reshaped && result.size >= source.size) return { errMsg, tempFilePath: address }
    return { errMsg, tempFilePath: files.address(result, `${baseName(address)}.jpg`) }
  } catch (error) {
    throw failure('compressImage', error)
  }
}

function baseName(address: string): string {
  const name = address.startsWith('data:') ? '' : (address.split('/').pop() ?? '')
  return name.replace(/\.\w+$/, '') || 'picture'
}
