import { getFileName } from '@/lib/file'
import { files } from '@/runtime/files'

/** Formats that many browsers can't display, so people who mark homework couldn't see them. */
const FOREIGN_TYPES = ['heic', 'heif', 'webp']
const HEIC_TYPES = ['heic', 'heif']
/** The markers by which a HEIC file is recognised. */
const HEIC_BRANDS = /^(hei[cmsx]|hev[cmsx]|m[is]f1)/
/** In px. The width of all pictures that are uploaded. */
const WIDTH = 750

interface Drawing {
  /** The new width. By default, the picture keeps its size. */
  width?: number
  /** The extension of the new file. */
  type?: string
  /** Called after each step: 1 read, 2 decoded, 3 drawn, 4 done. */
  onStep?: (step: number) => void
}

export function extensionOf(path: unknown): string {
  const [, , extension = ''] = getFileName(path) || []
  return extension.toLowerCase()
}

/** The type according to the file's content, whatever its name: "heic", "webp", or '' for any other. */
export async function pictureType(picture: Blob): Promise<string> {
  const start = new TextDecoder('latin1').decode(await picture.slice(0, 12).arrayBuffer())
  if (start.startsWith('RIFF') && start.endsWith('WEBP')) return 'webp'
  return start.slice(4, 8) === 'ftyp' && HEIC_BRANDS.test(start.slice(8)) ? 'heic' : ''
}

async function decode(picture: Blob): Promise<ImageBitmap> {
  try {
    return await createImageBitmap(picture)
  } catch (error) {
    if ((await pictureType(picture)) !== 'heic') throw error
    // This library has 3 MB, and is only needed if the browser can't do it.
    const { heicTo } = await import('heic-to')
    return heicTo({ blob: picture, type: 'bitmap' })
  }
}

function draw(picture: ImageBitmap, width: number): HTMLCanvasElement {
  const height = Math.round((picture.height * width) / picture.width)
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const context = canvas.getContext('2d')
  if (!context) throw new Error('no canvas')
  // Without a background, transparent parts would turn black.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, width, height)
  context.drawImage(picture, 0, 0, width, height)
  picture.close()
  return canvas
}

/** Redraws a picture, and returns the new file's address. */
async function redraw(path: string, { width, type = 'jpg', onStep }: Drawing = {}): Promise<string> {
  const source = await files.blobOf(path)
  onStep?.(1)
  const picture = await decode(source)
  onStep?.(2)
  const canvas = draw(picture, width ?? picture.width)
  onStep?.(3)
  const mime = `image/${type === 'jpg' ? 'jpeg' : type}`
  const result = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, mime, 1))
  if (!result) throw '转换失败'
  const [, name = 'picture'] = getFileName(path) || []
  onStep?.(4)
  return files.address(result, `${name}.${type}`)
}

/** Converts a picture to a format that every browser can display, at the usual width. Rejects if it can't be read. */
export function convert(path: string, options: Omit<Drawing, 'width'> = {}): Promise<string> {
  return redraw(path, { ...options, width: WIDTH })
}

/** The same, but only for types that need it. Other pictures keep their address. */
export async function toJpeg(path: string, types = FOREIGN_TYPES): Promise<string> {
  return types.includes(extensionOf(path)) ? convert(path) : path
}

/** Whether it is a HEIC picture, which only some browsers can display. For others, conversion takes a while. */
export const isHeic = (path: string) => HEIC_TYPES.includes(extensionOf(path))

/** An address that an `img` can display in full size. For most pictures, it is their own. */
export async function toShow(path: string): Promise<string> {
  return isHeic(path) ? redraw(path).catch(() => path) : path
}
