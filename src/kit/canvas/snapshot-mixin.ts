/*
 * Lets a canvas component read its pixels, store them under string keys, compare them with a
 * stored background and draw them again. Normally the pixels come straight from the context and
 * are kept packed in `canvasImagedata`. With `renderable` set, a request goes into `canvasRender`
 * instead; its watcher hands it to a `Unicanvas`, which keeps the pixels itself and answers with a
 * global event that settles the promise of `askViewLayer`. Callers give positions in CSS pixels,
 * which `dense` converts. The canvas must be attached first, or `needContext` throws.
 */
import { defineComponent, markRaw } from 'vue'
import { sleep } from '@/lib/time'
import { clock } from '@/runtime/clock'
import { untypedEvents } from '@/runtime/events'
import { drawingMixin } from './drawing-mixin'
import type { Size } from './fit'
import {
  checkEmptyImage,
  checkEqualImage,
  getFilterColor,
  pack,
  pixelAt,
  unpack,
  type Handle,
  type Pixels,
  type Snapshot,
} from './pixels'
import type { Context, Point } from './shapes'
import { Unicanvas, type Answer, type RenderState } from './unicanvas'

type Rect = Partial<Point & Size>
type Held = Partial<Point> & { data?: unknown }

/** 0 if nothing changed since the snapshot, [] if the canvas is empty, false if nobody drew; else the changed pixels. */
export type Reading = 0 | [] | false | Handle

const READ_DELAY = 300

/** The key of a snapshot, given as a handle or as a record that contains one in `data`. */
function keyIn({ data }: Held = {}): string {
  if (typeof data === 'string') return data
  // Records may be nested: `{ data: { data: 'k' } }` gives 'k'. Without a string at the end the
  // result is empty, which `canvasPutImageData` rejects.
  return data && typeof data === 'object' && 'data' in data ? keyIn(data) : ''
}

/** Takes snapshots of the canvas, compares it with them and restores them. */
export const snapshotMixin = defineComponent({
  mixins: [drawingMixin],
  data: () => ({
    canvasImagedata: markRaw(new Map<string, Snapshot>()),
    lastRead: 0,
    renderable: false,
    canvasRender: {} as RenderState,
    unicanvas: undefined as Pick<Unicanvas, 'renderOpt' | 'close'> | undefined,
  }),
  computed: {
    backgroundKey(): string {
      return `${this.canvasId}-background`
    },
  },
  watch: {
    canvasRender: {
      // With the default, the second of two requests in the same tick would replace the first.
      flush: 'sync',
      handler(state: RenderState) {
        this.unicanvas ??= markRaw(new Unicanvas(this.uniEmit))
        void this.unicanvas.renderOpt(state)
      },
    },
  },
  mounted() {
    // Without `act` nothing is read or drawn. This makes the `Unicanvas` start looking for the
    // element before the first request.
    if (this.renderable) this.canvasRender = { canvasId: this.canvasId }
  },
  unmounted() {
    // Ends the search for the canvas element. If it still isn't found, waiting requests are
    // rejected with 'ctx is empty'.
    this.unicanvas?.close()
  },
  methods: {
    checkEmptyImage,
    checkEqualImage,
    getFilterColor,

    uniEmit({ flag, params = {} }: Answer) {
      // The default for `params` matters: the listener in `askViewLayer` destructures its
      // argument, and a successful answer brings no params.
      if (flag) untypedEvents.emit(flag, params)
    },

    askViewLayer(act: RenderState['act'], key: string): Promise<void> {
      return new Promise((resolve, reject) => {
        // The event name must match the `flag` that `Unicanvas` builds from key and act. Listening
        // starts before the request is set, because the watcher runs at once.
        untypedEvents.once(`${key}-${act}`, ({ error }) => (error ? reject(error) : resolve()))
        this.canvasRender = { canvasId: this.canvasId, act, data: key }
      })
    },

    newKey(): string {
      // Keeps keys distinct when the clock hasn't advanced: two calls at 1000 give 1000 and 1001.
      // With equal keys, the second snapshot would replace the first.
      this.lastRead = Math.max(clock.now(), this.lastRead + 1)
      return `${this.canvasId}-${this.lastRead}`
    },

    /** Converts a rectangle from CSS pixels to canvas pixels. By default, it is the whole canvas. */
    dense({ x = 0, y = 0, width, height }: Rect): [x: number, y: number, width: number, height: number] {
      const px = (length: number) => Math.round(length * this.density)
      // At density 2, `{ x: 10, y: 5, width: 20 }` on a canvas 100 high becomes [20, 10, 40, 200].
      // Reading and putting pixels ignores the context's scale, hence the conversion by hand.
      return [px(x), px(y), px(width ?? this.canvasW), px(height ?? this.canvasH)]
    },

    readPixels(rect: Rect): ImageData {
      return this.needContext().getImageData(...this.dense(rect))
    },

    async canvasGetImageData(rect: Rect = {}): Promise<Reading> {
      this.needContext()
      if (this.renderable) {
        const handle = {
          data: this.newKey(),
          width: rect.width ?? this.canvasW,
          height: rect.height ?? this.canvasH,
        }
        await this.askViewLayer('getImageData', handle.data)
        return handle
      }
      await sleep(READ_DELAY)
      const image = this.readPixels(rect)
      // Comes before the check for emptiness, so a blank canvas that equals its background gives
      // 0, not [].
      if (checkEqualImage(image, this.getBackImageData())) return 0
      if (checkEmptyImage(image)) return []
      if (this.getDrawFigures()) return false
      const key = this.newKey()
      this.canvasImagedata.set(key, pack(image))
      return { data: key }
    },

    async setBackImageData(rect: Rect = {}): Promise<Handle> {
      // There is one background per canvas; another call replaces it.
      this.canvasImagedata.set(this.backgroundKey, pack(this.readPixels(rect)))
      return { data: this.backgroundKey }
    },

    getBackImageData(): Partial<Pixels> {
      const snapshot = this.canvasImagedata.get(this.backgroundKey)
      return snapshot ? unpack(snapshot) : {}
    },

    snapshotOf(record?: Held): Snapshot {
      const snapshot = this.canvasImagedata.get(keyIn(record))
      if (!snapshot) throw 'data is empty'
      return snapshot
    },

    async getImageData(record?: Held): Promise<Pixels> {
      return unpack(this.snapshotOf(record))
    },

    async canvasPutImageData(record?: Held, asBackground = false): Promise<void> {
      const context = this.needContext()
      if (!record || !keyIn(record)) throw 'imageData is empty'
      if (this.renderable) return this.askViewLayer('putImageData', keyIn(record))
      const snapshot = this.snapshotOf(record)
      const [x, y] = this.dense({ x: record.x, y: record.y })
      // The snapshot's size is already in canvas pixels, so just the position went through
      // `dense`.
      const image = context.createImageData(snapshot.width, snapshot.height)
      image.data.set(unpack(snapshot).data)
      context.putImageData(image, x, y)
      // Later calls of `canvasGetImageData` then compare with this restored picture.
      if (asBackground) this.canvasImagedata.set(this.backgroundKey, snapshot)
    },

    /** Reads a pixel from the record or, if that has no data, from the canvas. */
    getPixelInfo({ width = 0, height = 0, data }: Partial<Pixels> = {}, x = 0, y = 0) {
      // Here `x` and `y` count the record's own pixels, without the density. Below, they are CSS
      // pixels.
      if (data) return pixelAt({ width, height, data }, x, y)
      return pixelAt(this.readPixels({ x, y, width: 1, height: 1 }), 0, 0)
    },

    getPick(event: MouseEvent, context?: Context): string {
      const [x, y] = this.dense({ x: event.layerX ?? event.offsetX, y: event.layerY ?? event.offsetY })
      const { R, G, B, A } = pixelAt((context ?? this.needContext()).getImageData(x, y, 1, 1), 0, 0)
      // CSS wants alpha from 0 to 1, the canvas stores 0 to 255: 51 becomes 0.2.
      return `rgba(${R},${G},${B},${A / 255})`
    },
  },
})
