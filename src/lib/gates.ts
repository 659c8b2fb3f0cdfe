import { nextTick } from 'vue'
import { clock, type Timer } from '@/runtime/clock'
import { toNumber } from './coerce'

/** In ms. Longer than the time between the taps of a double tap. */
const TAP_WAIT = 500

type Handler = () => unknown

/** Runs a handler. Errors are logged, and don't affect the caller. */
export function run(handler: Handler): void {
  try {
    handler()
  } catch (error) {
    console.error(error)
  }
}

let closed = false

/** Runs the handler, unless another one ran less than `wait` ago. This is shared by the whole app. */
export function throttle(handler: Handler, wait = TAP_WAIT): void {
  if (closed) return
  closed = true
  clock.setTimeout(() => (closed = false), toNumber(wait))
  run(handler)
}

let delayed: Timer | undefined

/** Runs the handler once there has been no further call for `wait` ms. */
export function debounce(handler: Handler, wait = TAP_WAIT): void {
  clock.clearTimeout(delayed)
  delayed = clock.setTimeout(() => run(handler), toNumber(wait))
}

/** Updates the component on which it is called, then runs the handler. */
export function doFn(this: unknown, handler?: Handler): boolean {
  if (typeof handler !== 'function') return false
  if (typeof this === 'object' && this !== null && '$forceUpdate' in this) run(this.$forceUpdate as Handler)
  void nextTick(() => run(handler))
  return true
}
