/*
 * Turns touches into strokes, shapes, marks or erased spots, and records them as figures from
 * which the canvas can be redrawn. `drawStart` adds a figure, then `drawMove` and `drawEnd` pass
 * the following points to `drawSwitch`, which treats them according to the tool. For pen and
 * eraser, `startX` and `startY` hold the last point reached, where the next piece begins.
 * `takeBack` cancels a stroke that has only just begun. Undo and redo move figures between two
 * lists, then wipe the canvas and draw what is left in the first.
 */
import { defineComponent, markRaw, type CSSProperties, type PropType } from 'vue'
import { attempt, empty } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import {
  getDistance,
  numberOr,
  traceCircle,
  traceCross,
  traceLines,
  traceRect,
  traceTick,
  type Context,
  type Figure,
  type MarkOptions,
  type Paint,
  type Point,
  type Shape,
} from './shapes'
import { surfaceMixin } from './surface-mixin'

type Amount = number | string

/**
 * Used while the eraser's own size is 0.
 */
const USUAL_ERASER = 20
/** In ms. A second finger within this time starts a gesture, so the first one wasn't drawing. */
const SECOND_FINGER_TIME = 300
/** How far the beginning of a stroke reaches, in multiples of the mark's or eraser's size. */
const START_REACH = 4
const MARKS = { duihao: { trace: traceTick, color: 'green' }, cuohao: { trace: traceCross, color: 'red' } }

const isMark = (shape: Shape): shape is keyof typeof MARKS => shape in MARKS

/**
 * `point` and `reach` are in drawing coordinates, but `corner` is in the canvas's own pixels, as
 * `putImageData` needs it.
 */
type Beginning = { point: Point; reach: number; time: number; image: ImageData; corner: Point }

/** Drawing with pen, shapes, marks and eraser. All figures are recorded. */
export const drawingMixin = defineComponent({
  mixins: [surfaceMixin],
  props: { shape: { type: String as PropType<Shape>, default: 'curve' } },
  emits: {
    erase: (_style: CSSProperties) => true,
    erasing: (_corner: Point) => true,
    erased: (_point: Point) => true,
  },
  data() {
    return {
      drawShape: this.shape,
      drawOpt: {} as Partial<Record<Shape, MarkOptions>>,
      drawFigures: markRaw<Figure[]>([]),
      /** Figures removed by `undo`. */
      drawFigures2: markRaw<Figure[]>([]),
      /** What was below a stroke that has just begun, to restore it if the stroke turns out to be a gesture. */
      beginning: undefined as Beginning | undefined,
      startX: 0,
      startY: 0,
      eraseable: false,
      eraseinfo: { size: 0, shape: 'circle' },
    }
  },
  computed: {
    eraseStyle(): CSSProperties {
      const { size, shape } = this.eraseinfo
      return { width: `${size}px`, height: `${size}px`, ...(shape === 'circle' && { borderRadius: '50%' }) }
    },
  },
  watch: {
    size: {
      immediate: true,
      // Runs at creation too, so pen and eraser have a size from the start. The eraser is twice as
      // wide as the pen: 5 gives 10. A later change of `size` also replaces a size given to
      // `setErase`.
      handler(size: Amount) {
        this.canvasOpt.lineWidth = Number(size)
        this.eraseinfo.size = 2 * Number(size)
        if (this.eraseable) this.$emit('erase', this.eraseStyle)
      },
    },
  },
  methods: {
    // Empty options leave those set earlier for this shape in place. Choosing a tool also ends
    // erasing, which works because `setErase` is a toggle and is called only while the eraser is
    // on.
    setTool(shape: Shape | '', options: MarkOptions = {}) {
      if (!shape) return
      this.drawShape = shape
      if (!empty(options)) this.drawOpt[shape] = options
      if (this.eraseable) this.setErase()
    },

    // By default only tells whether this shape is the current one. With `compares` false it
    // returns the shape with its stored options instead, leaving out `option` if there are none.
    getTool(shape: Shape | '', compares = true): boolean | { shape: Shape; option?: MarkOptions } {
      if (!shape || compares) return shape === this.drawShape
      const option = this.drawOpt[shape]
      return { shape, ...(option && { option }) }
    },

    /** Switches the eraser on or off. */
    setErase(size: Amount = 0, shape = 'circle') {
      this.needContext()
      this.eraseable = !this.eraseable
      // Sizes are cut to whole numbers, so "15.7" becomes 15. A size of 0 or one that isn't a
      // number keeps the current size.
      this.eraseinfo = { size: Math.trunc(Number(size)) || this.eraseinfo.size, shape }
      this.$emit('erase', this.eraseable ? this.eraseStyle : {})
    },

    erase({ x, y }: Point) {
      if (!this.ctx || !this.drawShape) return
      const side = this.eraseinfo.size || USUAL_ERASER
      this.$emit('erasing', { x: x - side / 2, y: y - side / 2 })
      this.eraseSquare({ x, y }, side)
    },

    /** Erases along the whole way from the last point, as a fast finger reports only few points. */
    eraseTo(point: Point) {
      const side = this.eraseinfo.size || USUAL_ERASER
      const [width, height] = [point.x - this.startX, point.y - this.startY]
      // Puts the spots at most a quarter of the eraser's side apart. For a way of 100 and a side
      // of 20 that makes 20 steps of 5: the loop erases 19 spots, and `erase` the last. If the
      // finger hasn't moved, there are 0 steps and only `erase` acts.
      const steps = Math.ceil((4 * Math.hypot(width, height)) / side)
      for (let step = 1; step < steps; step++) {
        const part = step / steps
        this.eraseSquare({ x: this.startX + part * width, y: this.startY + part * height }, side)
      }
      this.erase(point)
      this.startX = point.x
      this.startY = point.y
    },

    eraseSquare({ x, y }: Point, side: number) {
      const { ctx } = this
      if (!ctx) return
      const corner = { x: x - side / 2, y: y - side / 2 }
      const trace = this.eraseinfo.shape === 'circle' ? traceCircle : traceRect
      // The clip must end with `restore`, or all later drawing would be confined to this spot.
      ctx.save()
      trace(ctx, corner, { x: corner.x + side, y: corner.y + side }, 'path')
      ctx.clip()
      ctx.clearRect(corner.x, corner.y, side, side)
      ctx.restore()
    },

    drawStart(points: Point[]) {
      if (!this.ctx || points.length !== 1) return
      const [point] = points
      const shape = this.drawShape
      // Must come before anything is drawn, as it copies the pixels that `takeBack` puts back.
      this.beginning = this.beginningAt(point)
      // Erasing is recorded as a figure, so that `undo` counts it, but it must not be redrawn as a mark.
      this.drawFigures.push({
        ...this.canvasOpt,
        shape,
        points: [point],
        ...(this.eraseable && { hide: true }),
      })
      this.startX = point.x
      this.startY = point.y
      if (this.eraseable) return
      // The pen starts with a line from the point to itself, which `traceLines` makes just long
      // enough to be a visible dot. A mark is complete at once. Other shapes need a second point
      // and wait for `drawEnd`.
      if (shape === 'curve') this.drawCurve(point)
      else if (isMark(shape)) this.drawMark(shape, point)
    },

    drawMove(points: Point[]) {
      if (points.length !== 1) return
      const { beginning } = this
      // Half the reach is the limit because the stroke's width must fit into the saved square too.
      // With a pen of 5 and an eraser of 10, the reach is 40, so moving more than 20 away makes
      // the stroke final.
      if (beginning && getDistance(beginning.point, points[0]) > beginning.reach / 2)
        this.beginning = undefined
      this.drawSwitch(points[0], true)
    },

    drawEnd(points: Point[]) {
      if (!this.ctx || points.length !== 1) return
      this.beginning = undefined
      this.drawSwitch(points[0], false)
      if (this.eraseable) this.$emit('erased', points[0])
    },

    beginningAt(point: Point): Beginning | undefined {
      const { drawOpt, drawShape, canvasOpt, eraseinfo } = this
      const size = Math.max(2 * canvasOpt.lineWidth, eraseinfo.size, Number(drawOpt[drawShape]?.size ?? 0))
      const reach = START_REACH * size
      // `getImageData` ignores the transformation, so the square is converted to canvas pixels
      // first. The corner is rounded down, and the extra pixel in `side` makes up for that. At
      // scale 2, a reach of 40 gives a side of 161. Using `a` for both directions presumes an even
      // scale without rotation.
      const place = this.needContext().getTransform()
      const { x, y } = place.transformPoint({ x: point.x - reach, y: point.y - reach })
      const corner = { x: Math.floor(x), y: Math.floor(y) }
      const side = Math.ceil(2 * reach * place.a) + 1
      const image = this.needContext().getImageData(corner.x, corner.y, side, side)
      return { point, reach, time: clock.now(), image, corner }
    },

    /** Removes a stroke that has just begun. Returns false if it is too late for that. */
    takeBack(): boolean {
      const { beginning } = this
      // Forgotten even if it is too late, so a second call returns false and can't remove an older
      // figure.
      this.beginning = undefined
      if (!beginning || clock.now() - beginning.time > SECOND_FINGER_TIME) return false
      this.needContext().putImageData(beginning.image, beginning.corner.x, beginning.corner.y)
      this.drawFigures.pop()
      return true
    },

    drawSwitch(point: Point, isMoving: boolean) {
      const figure = this.drawFigures.at(-1)
      if (this.eraseable) return this.eraseTo(point)
      if (!figure || isMark(figure.shape)) return
      // The pen's points are all kept, but the last one is only recorded, not drawn. Other shapes
      // aren't drawn while the finger moves; they appear when it is lifted.
      if (figure.shape === 'curve') {
        figure.points.push(point)
        if (isMoving) this.drawCurve(point)
      } else if (isMoving) this.addToPoints(figure, point)
      else this.drawAll()
    },

    addToPoints(figure: Figure, point: Point) {
      // Replaces the previous end, so the figure keeps just its start and its latest point.
      figure.points[1] = point
    },

    /** Draws the pen's line to this point. */
    drawCurve(point: Point) {
      this.setPropAll()
      this.drawLine({ x: this.startX, y: this.startY }, point)
      this.startX = point.x
      this.startY = point.y
    },
    drawCurveOnce(points: Point[]) {
      if (this.ctx && points.length) traceLines(this.ctx, points)
    },
    drawLine(from: Point, to: Point) {
      this.drawCurveOnce([from, to])
    },
    drawRect(from: Point, to: Point, paint: Paint = 'fill') {
      if (this.ctx) traceRect(this.ctx, from, to, paint)
    },
    drawCircle(from: Point, to: Point, paint: Paint = 'fill') {
      if (this.ctx) traceCircle(this.ctx, from, to, paint)
    },
    drawDuihao(point: Point, context?: Context, deg?: Amount, size?: Amount) {
      this.drawMark('duihao', point, context, { deg, size })
    },
    drawCuohao(point: Point, context?: Context, deg?: Amount, size?: Amount) {
      this.drawMark('cuohao', point, context, { deg, size })
    },

    drawMark(mark: keyof typeof MARKS, point: Point, given?: Context, { deg, size }: MarkOptions = {}) {
      const context = given ?? this.ctx
      if (!context) return
      const options = this.drawOpt[mark]
      context.save()
      this.setPropAll()
      context.strokeStyle = MARKS[mark].color
      context.beginPath()
      // Options from `setTool` win over the arguments, and those over the defaults. With a pen of
      // 5 and no size given, the side is 10.
      const side = numberOr(options?.size, size ?? 2 * this.canvasOpt.lineWidth)
      MARKS[mark].trace(context, point, side, numberOr(options?.deg, deg ?? this.deg))
      context.stroke()
      context.restore()
    },

    /** Redraws a figure, by default the last one. A boolean is accepted, but has no effect. */
    draw(given?: Figure | boolean) {
      const figure = typeof given === 'object' ? given : this.drawFigures.at(-1)
      if (figure && empty(figure.hide)) attempt(() => this.drawFigure(figure), undefined)
    },

    drawFigure(figure: Figure) {
      const { shape, points } = figure
      const [from, to] = points
      this.setPropAll(figure)
      if (shape === 'curve') return this.drawCurveOnce(points)
      if (from && isMark(shape)) return this.drawMark(shape, from)
      if (!to) return
      // The shape's name decides: "hollow-rect" is stroked and ends in "rect", so it becomes an
      // outlined rectangle. What is neither line nor rectangle is a circle. A shape that was only
      // tapped has no second point and has already been left out above.
      const paint = shape.startsWith('hollow') ? 'stroke' : 'fill'
      if (shape === 'line') this.drawLine(from, to)
      else if (shape.endsWith('rect')) this.drawRect(from, to, paint)
      else this.drawCircle(from, to, paint)
    },

    // Draws the oldest figure first, so that later ones lie on top. It doesn't wipe the canvas;
    // `moveFigure` does that beforehand.
    drawAll() {
      for (const figure of this.drawFigures) this.draw(figure)
      this.setPropAll()
    },

    // True if there is nothing to undo and nothing to redo.
    getDrawFigures(): boolean {
      return !this.drawFigures.length && !this.drawFigures2.length
    },

    /** Clears the canvas. Without `reset`, the figures are remembered. */
    async clear(reset = true): Promise<void> {
      this.wipe(this.needContext())
      // `drawImage` compares this count before and after loading, and gives up if it has changed.
      // Undo and redo call `wipe` directly, so they don't stop a picture that is loading.
      this.clearings++
      if (reset) this.drawFigures.length = this.drawFigures2.length = 0
    },

    /** Clears the whole canvas, regardless of the zoom. */
    wipe(context: Context) {
      context.save()
      context.resetTransform()
      context.clearRect(0, 0, context.canvas.width, context.canvas.height)
      context.restore()
    },

    undo() {
      this.moveFigure(this.drawFigures, this.drawFigures2)
    },
    redo() {
      this.moveFigure(this.drawFigures2, this.drawFigures)
    },
    // Both lists are used from their end. After A, B and C, undoing twice leaves A in the first
    // and C, B in the second, so redoing brings back B before C.
    moveFigure(from: Figure[], to: Figure[]) {
      if (!this.ctx || !from.length) return
      to.push(...from.splice(-1))
      this.wipe(this.ctx)
      this.drawAll()
    },
  },
})
