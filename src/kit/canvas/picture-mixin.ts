import { defineComponent } from 'vue'
import { $base } from '@/config/base'
import { getImagepath } from '@/lib/file'
import { sleep } from '@/lib/time'
import { empty } from '@/lib/utils'
import { files } from '@/runtime/files'
import { loadPicture } from '../picture'
import { fitsOf, type FitMode, type Fits, type Size } from './fit'
import { numberOr, type Context, type Point } from './shapes'
import { snapshotMixin } from './snapshot-mixin'

/** An address, or the picture itself. */
type Source = string | Blob | Promise<Blob>

/**
 * `onto` is the size of the picture on which these strokes were drawn. They are placed as they were on it, even if they
 * come from a screen of another shape.
 */
type Fitting = FitMode | '' | { onto: Size | Promise<Size> }

type PictureInfo = Size & Fits & { image: HTMLImageElement }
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

/** The transformation from a picture's own pixels to the area that it is fitted into. */
function placeIn(room: Size, picture: Size): DOMMatrix {
  const { deg = 0, x = 0, y = 0, width, height } = fitsOf(picture, room).middle
  return new DOMMatrix()
    .rotate(deg)
    .translate(x, y)
    .scale((deg ? height : width) / picture.width)
}

/** Draws pictures and text, and exports the canvas as a file. All of this also works after the page was closed. */
export const pictureMixin = defineComponent({
  mixins: [snapshotMixin],
  props: {
    domain: { type: String, default: () => $base.baseUrl },
    nocache: { type: [Boolean, String], default: false },
  },
  methods: {
    getSrc(address: string, domain?: string, nocache?: boolean): string {
      return getImagepath(address, domain ?? this.domain, '', nocache ?? Boolean(this.nocache))
    },

    async getImageInfo(given: Source, position: Partial<Point> = {}): Promise<PictureInfo> {
      const source = await given
      const image = await loadPicture(typeof source === 'string' ? this.getSrc(source) : source)
      const size = { width: image.naturalWidth, height: image.naturalHeight }
      return { ...size, ...fitsOf(size, this.room(), position), image }
    },

    room(): Size {
      return { width: this.canvasW, height: this.canvasH }
    },

    /** Draws a picture. Rejects if the canvas is cleared while the picture is loading. */
    async drawImage(
      source: Source,
      mode: Fitting = '',
      position: Partial<Point> = {},
      given?: Context,
    ): Promise<DrawnPicture> {
      if (typeof source === 'string' && empty(source)) throw 'path is empty'
      const context = given ?? this.needContext()
      const { clearings } = this
      const info = await this.getImageInfo(source, position)
      const below = typeof mode === 'object' ? await mode.onto : undefined
      if (clearings !== this.clearings) throw 'canvas was cleared'
      const fit: Fits[FitMode] = typeof mode === 'string' && mode ? info[mode] : info
      const { deg = 0, x: shiftX = 0, y: shiftY = 0 } = fit
      const [width, height] = deg ? [fit.height, fit.width] : [fit.width, fit.height]
      const { x = 0, y = 0 } = position
      context.save()
      context.imageSmoothingQuality = 'high'
      if (below) {
        const { a, b, c, d, e, f } = placeIn(this.room(), below).multiply(placeIn(info, below).inverse())
        context.transform(a, b, c, d, e, f)
      }
      context.rotate(radians(deg))
      context.translate(shiftX, shiftY)
      context.drawImage(info.image, x, y, width, height)
      context.restore()
      return { ...info, draw: { x, y, width, height, deg, translate: { x: shiftX, y: shiftY } } }
    },

    /** Draws a picture, and takes a snapshot of the canvas to compare later changes with. */
    async drawBackImage(
      source: Source,
      mode?: Fitting,
      position?: Partial<Point>,
      given?: Context,
    ): Promise<DrawnPicture> {
      const drawn = await this.drawImage(source, mode, position, given)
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

    /** Exports the canvas with the screen's pixel density. PNG keeps transparency. */
    async toBlob({ fileType = 'png', quality = 1, ...rect }: ExportOptions = {}): Promise<Blob> {
      const { canvas } = this.needContext()
      await sleep(EXPORT_DELAY)
      const [x, y, width, height] = this.dense(rect)
      const part = Object.assign(document.createElement('canvas'), { width, height })
      part.getContext('2d', { willReadFrequently: true })?.drawImage(canvas, -x, -y)
      const type = `image/${fileType === 'jpg' ? 'jpeg' : fileType}`
      const blob = await new Promise<Blob | null>((resolve) => part.toBlob(resolve, type, quality))
      // iOS limits the memory of all canvases together, so free this one immediately.
      part.width = 0
      if (!blob) throw { errMsg: 'canvasToTempFilePath:fail' }
      return blob
    },

    /** Exports the canvas as a file, which stays in memory until the app is closed. */
    async canvasToTempFilePath(options: ExportOptions = {}): Promise<{ tempFilePath: string }> {
      const { fileType = 'png' } = options
      return { tempFilePath: files.address(await this.toBlob(options), `canvas.${fileType}`) }
    },

    async save(fileType = 'png', quality = 1): Promise<string> {
      return (await this.canvasToTempFilePath({ fileType, quality })).tempFilePath
    },
  },
})
