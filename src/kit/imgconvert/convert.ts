import { getFileName } from '@/lib/file'
import { files } from '@/runtime/files'

/** Many a browser can't show these, nor can those who mark homework on them. */
const FOREIGN_TYPES = ['heic', 'heif', 'webp']
const HEIC_TYPES = ['heic', 'heif']
/** What a HEIC file calls itself. */
const HEIC_BRANDS = /^(hei[cmsx]|hev[cmsx]|m[is]f1)/
/** Of every picture that goes out. */
const WIDTH = 750

interface Drawing {
  /** Without one the picture keeps its size. */
  width?: number
  /** Extension of the file that comes out. */
  type?: string
  /** 1 read, 2 decoded, 3 drawn, 4 done. */
  onStep?: (step: number) => void
}

export function extensionOf(path: unknown): string {
  const [, , extension = ''] = getFileName(path) || []
  return extension.toLowerCase()
}

/** The type that the content tells, whatever the file is called: "heic", "webp", or '' for any other. */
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
    // Three megabytes, for browsers that can't do it themselves.
    const { heicTo } = await import('heic-to')
    return heicTo({ blob: picture, type: 'bitmap' })
  }
}

function draw(picture: ImageBitmap, width: number): HTMLCanvasElement {
  const height = Math.round((picture.height * width) / picture.width)
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const context = canvas.getContext('2d')
  if (!context) throw new Error('no canvas')
  // What was transparent would turn black.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, width, height)
  context.drawImage(picture, 0, 0, width, height)
  picture.close()
  return canvas
}

/** Gives the address of a new file. */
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

/** The address of a copy that anybody can read, as wide as pictures go out. Rejects when it can't be read. */
export function convert(path: string, options: Omit<Drawing, 'width'> = {}): Promise<string> {
  return redraw(path, { ...options, width: WIDTH })
}

/** The same for the types that need it; of any other picture its own address. */
export async function toJpeg(path: string, types = FOREIGN_TYPES): Promise<string> {
  return types.includes(extensionOf(path)) ? convert(path) : path
}

/** Only some browsers show them, and for the others it takes a while. */
export const isHeic = (path: string) => HEIC_TYPES.includes(extensionOf(path))

/** What an `img` can show, in full size: of most pictures their own address. */
export async function toShow(path: string): Promise<string> {
  return isHeic(path) ? redraw(path).catch(() => path) : path
}
