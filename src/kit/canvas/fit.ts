import type { Point } from './shapes'

export type Size = { width: number; height: number }
export type FitMode = 'native' | 'auto' | 'middle'

/** `width` and `height` are the size on the screen. `x` and `y` move the picture, in its rotated coordinates. */
type Fit = Size &
  Partial<Point> & { deg?: number; ratio?: number; ratio1?: number; width1?: number; height1?: number }

export type Fits = Record<FitMode, Fit>

function scaled({ width, height }: Size, room: Size, { x, y }: Partial<Point>): Fit {
  const ratio = Math.min(room.width / width, room.height / height)
  const fit = { ratio, width: width * ratio, height: height * ratio }
  if (!x || !y) return fit
  const ratio1 = Math.min((room.width - x) / width, (room.height - y) / height)
  return { ...fit, ratio1, width1: width * ratio1, height1: height * ratio1 }
}

function turnFor(picture: Size, room: Size): number {
  const isWide = picture.width >= picture.height
  if (room.width < room.height) return isWide ? 90 : 0
  return isWide ? 0 : -90
}

/**
 * The ways to fit a picture: `native` only scales it; `auto` also rotates it if that fits better; `middle` also centres
 * it.
 */
export function fitsOf(picture: Size, room: Size, position: Partial<Point> = {}): Fits {
  const native = scaled(picture, room, position)
  const deg = turnFor(picture, room)
  const box = deg ? scaled({ width: picture.height, height: picture.width }, room, position) : native
  const { width, height } = box
  const margin = Math.trunc(room.width) > Math.trunc(width) ? (room.width - width) / 2 : 0
  if (!deg)
    return { native, auto: { ...native }, middle: { width, height, ...(margin > 0 && { x: margin }) } }
  const turn = deg === 90 ? { deg, x: 0, y: -width } : { deg, x: -height, y: 0 }
  return {
    native,
    auto: { ...box, ...turn },
    middle: { width, height, ...turn, y: deg === 90 ? -width - margin : 0 },
  }
}
