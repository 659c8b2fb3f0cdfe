export interface Code {
  result: string
  /** 'QR_CODE', 'EAN_13' … */
  scanType: string
}

/** Finds a code in a picture; undefined if there is none. */
export type CodeReader = (picture: HTMLVideoElement | ImageBitmap) => Promise<Code | undefined>

/** The browser's own reader, which also reads bar codes. Not every browser has one. */
interface Detector {
  detect(source: CanvasImageSource): Promise<{ rawValue: string; format: string }[]>
}
interface DetectorClass {
  new (): Detector
  getSupportedFormats(): Promise<string[]>
}

/** Larger pictures take longer to search, and no more codes are found in them. */
const LONGEST_SIDE = 1600

/** Decodes a code's text. Many Chinese codes use the older encoding GB 18030. */
export function decodeText(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('gb18030').decode(bytes)
  }
}

function pixelsOf(picture: HTMLVideoElement | ImageBitmap, canvas: HTMLCanvasElement): ImageData | undefined {
  const [width, height] =
    picture instanceof HTMLVideoElement
      ? [picture.videoWidth, picture.videoHeight]
      : [picture.width, picture.height]
  const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height))
  canvas.width = Math.round(width * scale)
  canvas.height = Math.round(height * scale)
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context || !canvas.width || !canvas.height) return undefined
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return context.getImageData(0, 0, canvas.width, canvas.height)
}

async function ownReader(): Promise<CodeReader> {
  const { decodeQR } = await import('qr/decode.js')
  const canvas = document.createElement('canvas')
  return async (picture) => {
    const pixels = pixelsOf(picture, canvas)
    if (!pixels) return undefined
    // Search a photo thoroughly, but not a camera's picture, as the next one follows at once.
    const patience = picture instanceof HTMLVideoElement ? {} : { effort: Infinity, timeLimit: Infinity }
    try {
      return { result: decodeQR(pixels, { textDecoder: decodeText, ...patience }), scanType: 'QR_CODE' }
    } catch {
      return undefined
    }
  }
}

export async function openReader(): Promise<CodeReader> {
  const { BarcodeDetector } = globalThis as { BarcodeDetector?: DetectorClass }
  const formats = (await BarcodeDetector?.getSupportedFormats().catch(() => [])) ?? []
  if (!BarcodeDetector || !formats.includes('qr_code')) return ownReader()
  const detector = new BarcodeDetector()
  return async (picture) => {
    const [code] = await detector.detect(picture).catch(() => [])
    return code && { result: code.rawValue, scanType: code.format.toUpperCase() }
  }
}
