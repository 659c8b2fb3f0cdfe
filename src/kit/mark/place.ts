import type { CSSProperties } from 'vue'

type Length = number | string

export interface BoardRect {
  left?: Length
  top?: Length
  width?: Length
  height?: Length
}

export interface Insets {
  left?: Length
  top?: Length
  right?: Length
  bottom?: Length
}

interface Size {
  width: number
  height: number
}

const whole = (length: Length = 0) => Math.trunc(Number(length)) || 0

/** The board's style. Without a given size, it fills the page. */
export function boardStyle(rect: BoardRect, insets: Insets): CSSProperties {
  const side = (size: Length | undefined, taken: number) =>
    size ? `${Number(size) - taken}px` : `calc(100% - ${taken}px)`
  return {
    left: `${(Number(rect.left) || 0) + whole(insets.left)}px`,
    top: `${(Number(rect.top) || 0) + whole(insets.top)}px`,
    width: side(rect.width, whole(insets.left) + whole(insets.right)),
    height: side(rect.height, whole(insets.top) + whole(insets.bottom)),
  }
}

/** Whether the board leaves room beside it, and so needs a visible edge. */
export function isPart(rect: BoardRect, insets: Insets, window: Size): boolean {
  const isShorter = (size: Length | undefined, taken: number, all: number) =>
    (Number(size) || all - taken) < all
  return (
    isShorter(rect.width, whole(insets.left) + whole(insets.right), window.width) ||
    isShorter(rect.height, whole(insets.top) + whole(insets.bottom), window.height)
  )
}

/** The quadrant that contains a point, numbered as in mathematics: 1 is the upper right. */
export function quadrantOf(x: number, y: number, { width, height }: Size): 1 | 2 | 3 | 4 {
  if (x > width / 2) {
    if (y < height / 2) return 1
    if (y > height / 2) return 4
  }
  return x < width / 2 && y < height / 2 ? 2 : 3
}

export type Side = 'left' | 'center' | 'right'

/** The third of the board in which a stroke has ended. */
export function sideOf(x: number, width: number): Side {
  if (x <= width / 3) return 'left'
  return x < (width * 2) / 3 ? 'center' : 'right'
}

export function barStyle(side: Side, edge: 'top' | 'bottom', distance: string): CSSProperties {
  const across = side === 'center' ? { left: '50%', transform: 'translateX(-50%)' } : { [side]: distance }
  return { ...across, [edge]: distance, maxWidth: `calc(100% - 2 * ${distance})` }
}
