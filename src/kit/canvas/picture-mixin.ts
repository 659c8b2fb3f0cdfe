import { defineComponent, markRaw } from 'vue'
import { $base } from '@/config/base'
import { getFileName, getImagepath } from '@/lib/file'
import { sleep } from '@/lib/time'
import { empty } from '@/lib/utils'
import { files } from '@/runtime/files'
import { fitsOf, type FitMode, type Fits, type Size } from './fit'
import { numberOr, type Context, type Point } from './shapes'
import { snapshotMixin } from './snapshot-mixin'

type PictureInfo = Size & Fits & { path: string; image: HTMLImageElement }
type DrawnPicture = PictureInfo & { draw: Point & Size & { deg: number; translate: Point } }

type ExportOptions = Partial<Point & Size> & { fileType?: string; quality?: number }

type TextOptions = {
  deg?: number | string
  size?: number
  fill?: string
  stroke?: string
  align?: CanvasTextAlign
  baseline?: CanvasTextBaseline
  maxWidth?: number
}

const EXPORT_DELAY = 50

const radians = (deg: number) => (deg * Math.PI) / 180

function loadImage(path: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image()
    image.onload = () => resolve(image)
    image.onerror = () => reject({ errMsg: 'getImageInfo:fail not a picture' })
    image.src = path
  })
}

/** Pictures and text on the canvas, and the canvas as a file. All of it still works after the page has closed. */
export const pictureMixin = defineComponent({
  mixins: [snapshotMixin],
  props: {
    domain: { type: String, default: () => $base.baseUrl },
    nocache: { type: [Boolean, String], default: false },
  },
  data: () => ({ localCopies: markRaw(new Map<string, Promise<string>>()) }),
  methods: {
    getSrc(address: string, domain?: string, nocache?: boolean): string {
      return getImagepath(address, domain ?? this.domain, '', nocache ?? Boolean(this.nocache))
    },

    /** A picture drawn straight from another host would make the canvas unreadable. */
    async localCopy(src: string): Promise<string> {
      if (/^(blob|data):/.test(src)) return src
      const [, , , name = 'picture'] = getFileName(src) || []
      const copy = this.localCopies.get(src) ?? files.blobOf(src).then((blob) => files.address(blob, name))
      this.localCopies.set(src, copy)
      return copy.catch((error) => {
        this.localCopies.delete(src)
        throw error
      })
    },

    async getImageInfo(address: string, position: Partial<Point> = {}): Promise<PictureInfo> {
      const path = await this.localCopy(this.getSrc(address))
      const image = await loadImage(path)
      const size = { width: image.naturalWidth, height: image.naturalHeight }
      return {
        ...size,
        ...fitsOf(size, { width: this.canvasW, height: this.canvasH }, position),
        path,
        image,
      }
    },

    /** Rejects when the canvas is cleared while the picture loads. */
    async drawImage(
      address: string,
      mode: FitMode | '' = '',
      position: Partial<Point> = {},
      given?: Context,
    ): Promise<DrawnPicture> {
      if (empty(address)) throw 'path is empty'
      const context = given ?? this.needContext()
      const { clearings } = this
      const info = await this.getImageInfo(address, position)
      if (clearings !== this.clearings) throw 'canvas was cleared'
      const fit: Fits[FitMode] = (mode && info[mode]) || { width: info.width, height: info.height }
      const { deg = 0, x: shiftX = 0, y: shiftY = 0 } = fit
      const [width, height] = deg ? [fit.height, fit.width] : [fit.width, fit.height]
      const { x = 0, y = 0 } = position
      context.save()
      context.imageSmoothingQuality = 'high'
      context.rotate(radians(deg))
      context.translate(shiftX, shiftY)
      context.drawImage(info.image, x, y, width, height)
      context.restore()
      return { ...info, draw: { x, y, width, height, deg, translate: { x: shiftX, y: shiftY } } }
    },

    /** Draws a picture, and makes the canvas the snapshot that later reads compare with. */
    async drawBackImage(
      address: string,
      mode?: FitMode | '',
      position?: Partial<Point>,
      given?: Context,
    ): Promise<DrawnPicture> {
      const drawn = await this.drawImage(address, mode, position, given)
      await this.setBackImageData()
      return drawn
    },

    async drawText(
      text: string,
      { x = 0, y = 0 }: Partial<Point> = {},
      options: TextOptions = {},
      given?: Context,
      degrees?: number | string,
    ) {
      if (!text) throw 'text is empty'
      const context = given ?? this.needContext()
      const { size, fill, stroke, align, baseline, maxWidth } = options
      const deg = empty(options) ? 0 : numberOr(options.deg, degrees ?? this.deg)
      context.save()
      if (deg) {
        context.translate((this.canvasH + this.canvasW) / 2, (this.canvasH - this.canvasW) / 2)
        context.rotate(radians(deg))
      }
      if (size) context.font = `${size}px sans-serif`
      if (fill) context.fillStyle = fill
      if (stroke) context.strokeStyle = stroke
      if (align) context.textAlign = align
      if (baseline) context.textBaseline = baseline
      context.fillText(text, x, y, maxWidth)
      if (stroke) context.strokeText(text, x, y, maxWidth)
      const metrics = context.measureText(text)
      context.restore()
      return Object.assign(metrics, { text })
    },

    /** The file has the screen's pixel density, and as a PNG keeps what is transparent. */
    async canvasToTempFilePath({ fileType = 'png', quality = 1, ...rect }: ExportOptions = {}): Promise<{
      tempFilePath: string
    }> {
      const { canvas } = this.needContext()
      await sleep(EXPORT_DELAY)
      const [x, y, width, height] = this.dense(rect)
      const part = Object.assign(document.createElement('canvas'), { width, height })
      part.getContext('2d', { willReadFrequently: true })?.drawImage(canvas, -x, -y)
      const type = `image/${fileType === 'jpg' ? 'jpeg' : fileType}`
      const blob = await new Promise<Blob | null>((resolve) => part.toBlob(resolve, type, quality))
      // iOS limits the memory of all canvases, and frees a dropped one late.
      part.width = 0
      if (!blob) throw { errMsg: 'canvasToTempFilePath:fail' }
      return { tempFilePath: files.address(blob, `canvas.${fileType}`) }
    },

    async save(fileType = 'png', quality = 1): Promise<string> {
      return (await this.canvasToTempFilePath({ fileType, quality })).tempFilePath
    },
  },
})
