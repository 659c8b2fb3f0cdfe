/*
 * Prepares the canvas element for drawing in CSS pixels and keeps the context's pen in line with
 * `canvasOpt`. `attach` has to run first: it enlarges the bitmap by the density, scales the
 * context to match and stores the context and its size. Until then the setters do nothing, whereas
 * `needContext` throws. The props supply the initial pen; a later change inside `canvasOpt`
 * reaches the context through the watcher and `setPropAll`.
 */
import { defineComponent, markRaw, type PropType } from 'vue'
import { clock } from '@/runtime/clock'
import type { Size } from './fit'
import type { Context, PenStyle } from './shapes'

/**
 * What `attach` hands to its caller. `id` belongs to the element, `canvasId` to this component.
 * `getContext` returns the same, already scaled context as `context`.
 */
export type ContextRecord = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom' | 'width' | 'height'> & {
  id: string
  dataset: DOMStringMap
  /** Always 1: callers use CSS pixels, whatever the screen's density. */
  dpr: 1
  canvasId: string
  canvas: Size & { getContext(): Context }
  context: Context
}

/** Even on low-density screens, as others will enlarge the marked page to read it. */
const MIN_DENSITY = 2
const MAX_DENSITY = 3

/** The canvas element, its drawing context and the pen's style. */
export const surfaceMixin = defineComponent({
  props: {
    id: { type: String, default: 'qorcanvas' },
    color: { type: String, default: 'red' },
    size: { type: [Number, String], default: 5 },
    fill: { type: String, default: 'red' },
    cap: { type: String as PropType<CanvasLineCap>, default: 'round' },
    join: { type: String as PropType<CanvasLineJoin>, default: 'round' },
    alpha: { type: [Number, String], default: 1 },
    /** The rotation of marks and text: 0, 90 or -90. */
    deg: { type: [Number, String], default: 0 },
  },
  data() {
    const canvasOpt: PenStyle = {
      lineWidth: Number(this.size),
      lineColor: this.color,
      fillColor: this.fill,
      lineCap: this.cap,
      lineJoin: this.join,
      globalAlpha: Number(this.alpha),
    }
    return {
      canvasId: `${this.id || 'qorcanvas'}-${clock.now()}`,
      canvasOpt,
      ctx: undefined as Context | undefined,
      canvas: undefined as ContextRecord['canvas'] | undefined,
      canvasW: 0,
      canvasH: 0,
      /** How many canvas pixels a CSS pixel has. */
      density: 1,
      /** Counts how often the canvas was cleared, so that a picture that loads late isn't drawn after that. */
      clearings: 0,
    }
  },
  watch: {
    canvasOpt: {
      deep: true,
      handler() {
        this.setPropAll()
      },
    },
  },
  methods: {
    attach(element: HTMLCanvasElement): ContextRecord | undefined {
      const { left, top, right, bottom } = element.getBoundingClientRect()
      // Unlike the bounding rectangle, these don't change while the page slides in.
      const { offsetWidth: width, offsetHeight: height, id, dataset } = element
      // A ratio of 1 becomes 2 and one of 3.5 becomes 3. At density 2, an element 300 CSS pixels
      // wide gets 600 canvas pixels.
      this.density = Math.min(Math.max(window.devicePixelRatio, MIN_DENSITY), MAX_DENSITY)
      element.width = Math.round(width * this.density)
      element.height = Math.round(height * this.density)
      const context = element.getContext('2d', { willReadFrequently: true }) ?? element.getContext('2d')
      if (!context) return undefined
      // Must follow the lines that set the element's width and height, since these reset the
      // context, including its transform and pen. For the same reason `setPropAll` runs again
      // below.
      context.scale(this.density, this.density)
      // Because of `markRaw`, `this.canvas` and the returned record share this very object, not a
      // reactive proxy of it.
      const canvas = markRaw({ width, height, getContext: () => context })
      Object.assign(this, { ctx: markRaw(context), canvas, canvasW: width, canvasH: height })
      this.setPropAll()
      return {
        id,
        dataset,
        left,
        top,
        right,
        bottom,
        width,
        height,
        dpr: 1,
        canvasId: this.canvasId,
        canvas,
        context,
      }
    },

    needContext(): Context {
      if (!this.ctx) throw 'ctx is empty'
      return this.ctx
    },

    setLineColor(color?: string) {
      // Changes the context but not `canvasOpt`, so a colour passed here lasts until the next
      // `setPropAll`. The other setters work the same way.
      if (this.ctx) this.ctx.strokeStyle = color ?? this.canvasOpt.lineColor
    },
    setLineWidth(width?: number | string) {
      if (!this.ctx) return
      const px = Number(width ?? this.canvasOpt.lineWidth)
      this.ctx.lineWidth = px
      // Text size follows the line width: a width of 5 also sets the font to 5px.
      this.ctx.font = `${px}px sans-serif`
    },
    setFillColor(color?: string) {
      if (this.ctx) this.ctx.fillStyle = color ?? this.canvasOpt.fillColor
    },
    setLineCap(cap?: CanvasLineCap) {
      if (this.ctx) this.ctx.lineCap = cap ?? this.canvasOpt.lineCap
    },
    setLineJoin(join?: CanvasLineJoin) {
      if (this.ctx) this.ctx.lineJoin = join ?? this.canvasOpt.lineJoin
    },
    setGlobalAlpha(alpha?: number | string) {
      if (this.ctx) this.ctx.globalAlpha = Number(alpha ?? this.canvasOpt.globalAlpha)
    },
    // Properties missing from `style` go back to `canvasOpt`: `{ lineColor: 'blue' }` also resets
    // the width, fill, caps, joins and alpha.
    setPropAll(style: Partial<PenStyle> = {}) {
      this.setLineColor(style.lineColor)
      this.setLineWidth(style.lineWidth)
      this.setFillColor(style.fillColor)
      this.setLineCap(style.lineCap)
      this.setLineJoin(style.lineJoin)
      this.setGlobalAlpha(style.globalAlpha)
    },
  },
})
