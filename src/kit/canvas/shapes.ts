import { empty } from '@/lib/utils'

export type Point = { x: number; y: number }
export type Context = CanvasRenderingContext2D
export type Shape =
  'curve' | 'line' | 'rect' | 'hollow-rect' | 'circle' | 'hollow-circle' | 'duihao' | 'cuohao'

export type PenStyle = {
  lineWidth: number
  lineColor: string
  fillColor: string
  lineCap: CanvasLineCap
  lineJoin: CanvasLineJoin
  globalAlpha: number
}

/** A figure that was drawn with one gesture. */
export type Figure = PenStyle & { shape: Shape; points: Point[]; hide?: unknown }

export type MarkOptions = { deg?: number | string; size?: number | string }

/** How to draw a shape. "path" only creates the outline, for clipping. */
export type Paint = 'fill' | 'stroke' | 'path'

/** The length of a dot's line, as some browsers don't draw lines of length 0. */
const HAIR = 0.01

export function traceLines(context: Context, [first, ...rest]: Point[]): void {
  context.beginPath()
  context.moveTo(first.x, first.y)
  for (const { x, y } of rest) context.lineTo(x === first.x && y === first.y ? x + HAIR : x, y)
  context.stroke()
}

export function traceRect(context: Context, from: Point, to: Point, paint: Paint): void {
  context.beginPath()
  context.rect(from.x, from.y, to.x - from.x, to.y - from.y)
  if (paint !== 'path') context[paint]()
}

/** Draws the circle through the corners of a box. */
export function traceCircle(context: Context, from: Point, to: Point, paint: Paint): void {
  const { x, y } = getCenterPoint(from, to)
  context.beginPath()
  context.arc(x, y, getDistance(from, to) / 2, 0, 2 * Math.PI)
  if (paint !== 'path') context[paint]()
}

export const getDistance = (a: Point, b: Point): number => Math.hypot(a.x - b.x, a.y - b.y)

export const getCenterPoint = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 })

/** Returns a function that converts offsets, in mark sizes, to points. They are rotated together with the picture. */
function placer({ x, y }: Point, size: number, deg: number) {
  return (right: number, down: number): [number, number] => {
    if (deg === 90) return [x - down * size, y + right * size]
    return deg === -90 ? [x + down * size, y - right * size] : [x + right * size, y + down * size]
  }
}

export function traceTick(context: Context, point: Point, size: number, deg: number): void {
  const at = placer(point, size, deg)
  context.moveTo(point.x, point.y)
  context.lineTo(...at(1, 1))
  context.bezierCurveTo(...at(1, 1), ...at(2, -0.6), ...at(3, -1))
}

export function traceCross(context: Context, point: Point, size: number, deg: number): void {
  const at = placer(point, size, deg)
  context.moveTo(...at(-0.8, -0.8))
  context.bezierCurveTo(...at(-0.8, -0.8), ...at(0, -0.4), ...at(0.8, 0.8))
  context.moveTo(...at(0.7, -0.7))
  context.lineTo(...at(-0.7, 0.7))
}

export const numberOr = (value: unknown, fallback: number | string): number =>
  Number(empty(value) ? fallback : value)

/** Whether a point is inside a polygon: then an odd number of edges lies to its left. */
export function checkPointInPolyline({ x, y }: Point, polygon: [x: number, y: number][]): boolean {
  const passing = polygon.filter(([x1, y1], index) => {
    const [x2, y2] = polygon[(index + 1) % polygon.length]
    return y > Math.min(y1, y2) && y < Math.max(y1, y2) && Math.min(x1, x2) < x
  })
  return passing.length % 2 === 1
}
