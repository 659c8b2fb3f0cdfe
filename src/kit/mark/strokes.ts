/**
 * Describes strokes as plain data, draws them on a 2D canvas and checks stored ones. `takePen`
 * must come before `drawShape`, which gets no colour or width itself: it looks up the shape in
 * `shapes`, lets its function trace a path, and then fills or strokes it. Tracing relies on a
 * known shape and at least one point, and `areStrokes` tests for both.
 */
export interface Point {
  x: number
  y: number
}

export type Shape = 'curve' | 'line' | 'rect' | 'hollow-rect' | 'circle' | 'hollow-circle'

export interface Pen {
  shape: Shape
  lineColor: string
  lineWidth: number
}

/** A curve keeps all its points; the other shapes need only their start and end. */
export interface Stroke extends Pen {
  points: Point[]
}

/** In px. Lines without a length aren't drawn, so a tap draws one with this length. */
const DOT = 0.01

type Trace = (context: CanvasRenderingContext2D, points: Point[]) => void

const traceLine: Trace = (context, [start, ...rest]) => {
  context.moveTo(start.x, start.y)
  context.lineTo(start.x + DOT, start.y)
  for (const { x, y } of rest) context.lineTo(x, y)
}

/**
 * A tap has no end, so the start is used for both and the size is 0. Dragging up or left still
 * gives positive sides.
 */
const traceRectangle: Trace = (context, [start, end = start]) => {
  const [left, top] = [Math.min(start.x, end.x), Math.min(start.y, end.y)]
  context.rect(left, top, Math.abs(end.x - start.x), Math.abs(end.y - start.y))
}

/**
 * The two points are the ends of a diameter, so the circle doesn't grow around its start.
 */
const traceCircle: Trace = (context, [start, end = start]) => {
  const radius = Math.hypot(end.x - start.x, end.y - start.y) / 2
  context.arc((start.x + end.x) / 2, (start.y + end.y) / 2, radius, 0, 2 * Math.PI)
}

const shapes: Record<Shape, { trace: Trace; filled?: boolean }> = {
  curve: { trace: traceLine },
  line: { trace: traceLine },
  rect: { trace: traceRectangle, filled: true },
  'hollow-rect': { trace: traceRectangle },
  circle: { trace: traceCircle, filled: true },
  'hollow-circle': { trace: traceCircle },
}

export function takePen(context: CanvasRenderingContext2D, { lineColor, lineWidth }: Pen): void {
  context.lineCap = context.lineJoin = 'round'
  context.strokeStyle = context.fillStyle = lineColor
  context.lineWidth = lineWidth
}

/** Draws a shape with the canvas's current pen. */
export function drawShape(context: CanvasRenderingContext2D, shape: Shape, points: Point[]): void {
  const { trace, filled } = shapes[shape]
  // Without this, the path would still contain the shapes drawn before, and they would be drawn
  // again.
  context.beginPath()
  trace(context, points)
  if (filled) context.fill()
  else context.stroke()
}

/**
 * `Object` turns null into an empty object, on which `Reflect.get` doesn't throw. Numbers stored
 * as text are refused.
 */
const isPoint = (value: unknown): value is Point =>
  Number.isFinite(Reflect.get(Object(value), 'x')) && Number.isFinite(Reflect.get(Object(value), 'y'))

function isStroke(value: unknown): value is Stroke {
  const { shape, lineColor, lineWidth, points }: Record<keyof Stroke, unknown> = Object(value)
  const hasPen = typeof lineColor === 'string' && Number.isFinite(lineWidth)
  // Looks at own keys only, so that an inherited name such as 'toString' doesn't pass as a shape.
  const isKnown = typeof shape === 'string' && Object.hasOwn(shapes, shape)
  return isKnown && hasPen && Array.isArray(points) && points.length > 0 && points.every(isPoint)
}

/** Whether these are valid strokes. Stored data may come from anywhere. */
export function areStrokes(value: unknown): value is Stroke[] {
  return Array.isArray(value) && value.every(isStroke)
}
