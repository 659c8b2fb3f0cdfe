import { clock, type Timer } from '@/runtime/clock'

interface Point {
  x: number
  y: number
}

interface Swipe {
  start: Point
  end: Point
  direction: 'left' | 'right' | 'top' | 'bottom'
}

/** In ms. How long to wait for a second tap. */
export const DOUBLE_TAP_TIME = 200
/** In ms. Shorter touches are taps, however far the finger has moved. */
const LEAST_SWIPE_TIME = 100
const LEAST_SWIPE_WAY = 20

export interface GestureEvents {
  click: Point[]
  dblclick: Point[]
  touchstart: Point[]
  touchmove: Point[]
  touchend: Point[]
  swipe: Swipe
}

export function pointsOf({ changedTouches }: TouchEvent): Point[] {
  return Array.from(changedTouches, ({ clientX, clientY }) => ({ x: clientX, y: clientY }))
}

/** The direction of a swipe. A diagonal one counts as vertical. */
export function swipeOf(start: Point, end: Point): Swipe | undefined {
  const across = end.x - start.x
  const down = end.y - start.y
  if (Math.abs(down) > LEAST_SWIPE_WAY) return { start, end, direction: down > 0 ? 'bottom' : 'top' }
  if (Math.abs(across) > LEAST_SWIPE_WAY) return { start, end, direction: across > 0 ? 'right' : 'left' }
  return undefined
}

/** Recognises taps and swipes. */
export class Gestures {
  private waitingTap?: Timer
  private touch?: { time: number; point: Point }

  constructor(
    private readonly tell: <E extends keyof GestureEvents>(event: E, value: GestureEvents[E]) => void,
  ) {}

  /** Only called for clicks, since a touch is followed by a click. */
  tap(points: Point[]): void {
    const isSecond = this.waitingTap !== undefined
    this.forget()
    if (isSecond) return this.tell('dblclick', points)
    this.waitingTap = clock.setTimeout(() => {
      this.waitingTap = undefined
      this.tell('click', points)
    }, DOUBLE_TAP_TIME)
  }

  start(points: Point[]): void {
    this.touch = { time: clock.now(), point: points[0] }
    this.tell('touchstart', points)
  }

  move(points: Point[]): void {
    if (this.touch) this.tell('touchmove', points)
  }

  end(points: Point[]): void {
    if (!this.touch) return
    const { time, point } = this.touch
    this.touch = undefined
    this.tell('touchend', points)
    const swipe = clock.now() - time > LEAST_SWIPE_TIME && swipeOf(point, points[0])
    if (swipe) this.tell('swipe', swipe)
  }

  /** Called when the browser takes over the gesture, to scroll. */
  cancel(): void {
    this.touch = undefined
  }

  forget(): void {
    clock.clearTimeout(this.waitingTap)
    this.waitingTap = undefined
  }
}
