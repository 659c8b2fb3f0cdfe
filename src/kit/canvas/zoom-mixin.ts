/*
 * Turns the movement of two fingers into an offset and a scale, and sets them as the context's
 * transform. `doStart` ends the previous pinch, the first `doMove` after it records the centre,
 * and `scale` then compares the latest two centres and distances. `canvasInfo` lasts from one
 * pinch to the next.
 */
import { defineComponent } from 'vue'
import { getCenterPoint, getDistance, type Point } from './shapes'
import { surfaceMixin } from './surface-mixin'

/** Zooming and moving with two fingers. This applies to everything drawn afterwards. */
export const zoomMixin = defineComponent({
  mixins: [surfaceMixin],
  data: () => ({
    canvasInfo: { offset: { x: 0, y: 0 }, scale: 1, scaleStep: 0.03, maxScale: 3, minScale: 0.5 },
    isScale: false,
    moveCenter: { x: 0, y: 0 },
    /** The last two centres and distances of the fingers. */
    pointArgs: [] as Point[],
    patharrs: [] as number[],
  }),
  methods: {
    getCenterPoint,
    getDistance,

    /** Each pinch starts at a new centre. With the old one, the drawing would jump. */
    doStart(points: Point[]) {
      if (points.length === 2) this.isScale = false
    },

    doMove(points: Point[]) {
      if (!this.ctx || points.length !== 2) return
      if (!this.isScale) {
        this.moveCenter = getCenterPoint(points[0], points[1])
        this.pointArgs = [this.moveCenter]
        this.patharrs = []
      }
      this.isScale = true
      this.scale(points)
    },

    doEnd(points: Point[]) {
      // If two fingers remain, the next move starts a new pinch around their centre.
      this.doStart(points)
    },

    scale([first, second]: Point[]) {
      this.pointArgs = [...this.pointArgs.slice(-1), getCenterPoint(first, second)]
      this.patharrs = [...this.patharrs.slice(-1), getDistance(first, second)]
      const { offset, scale, scaleStep, maxScale, minScale } = this.canvasInfo
      // The first move has one entry, so both values are equal and nothing changes yet.
      const [before, now = before] = this.patharrs
      const [from, to = from] = this.pointArgs
      const step =
        now > before && scale <= maxScale ? scaleStep : now < before && scale >= minScale ? -scaleStep : 0
      for (const axis of ['x', 'y'] as const)
        offset[axis] += to[axis] - from[axis] - ((this.moveCenter[axis] - offset[axis]) / scale) * step
      this.canvasInfo.scale = Number((scale + step).toFixed(2))
      const zoom = this.canvasInfo.scale * this.density
      // `setTransform` replaces the scale set by `attach`, so the density has to be included here.
      this.ctx?.setTransform(zoom, 0, 0, zoom, offset.x * this.density, offset.y * this.density)
    },
  },
})
