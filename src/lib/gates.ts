import { nextTick } from 'vue'
import { clock, type Timer } from '@/runtime/clock'
import { toNumber } from './coerce'

/** Longer than the pause of a double tap. */
const TAP_WAIT = 500

type Handler = () => unknown

/** A handler that fails is reported, and its caller goes on. */
export function run(handler: Handler): void {
  try {
    handler()
  } catch (error) {
    console.error(error)
  }
}

let closed = false

/** Runs the handler at once, unless another ran within the wait: one gate for the whole app. */
export function throttle(handler: Handler, wait = TAP_WAIT): void {
  if (closed) return
  closed = true
  clock.setTimeout(() => (closed = false), toNumber(wait))
  run(handler)
}

let delayed: Timer | undefined

/** Runs the handler when no further call has come for the wait. */
export function debounce(handler: Handler, wait = TAP_WAIT): void {
  clock.clearTimeout(delayed)
  delayed = clock.setTimeout(() => run(handler), toNumber(wait))
}

/** Called on a component: updates it, then runs the handler. */
export function doFn(this: unknown, handler?: Handler): boolean {
  if (typeof handler !== 'function') return false
  if (typeof this === 'object' && this !== null && '$forceUpdate' in this) run(this.$forceUpdate as Handler)
  void nextTick(() => run(handler))
  return true
}
