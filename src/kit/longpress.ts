import type { ObjectDirective } from 'vue'
import { clock } from '@/runtime/clock'

/** In ms. How long a finger has to stay in place for a long press. */
export const LONG_PRESS_TIME = 400
/** In px. How far the finger may move, as nobody can hold it perfectly still. */
const MOVE_TOLERANCE = 10
/** In ms. How long after the finger is lifted a click may follow. */
const CLICK_DELAY = 100

type Press = (event: PointerEvent) => void
interface PressOptions {
  press?: Press
  /** Lets the long press through to the elements that contain this one. */
  bubble?: boolean
}
type PressValue = Press | PressOptions | undefined

const settings = new WeakMap<EventTarget, PressOptions>()
const taken = new WeakSet<Event>()

function read(value: PressValue): PressOptions {
  if (typeof value === 'function') return { press: value }
  return value ?? { bubble: true }
}

/** Ignores the click at the end of a long press, which was already handled. */
function swallowClick(): void {
  const listening = new AbortController()
  const swallow = (event: Event) => {
    event.stopPropagation()
    event.preventDefault()
  }
  const lifted = () => clock.setTimeout(() => listening.abort(), CLICK_DELAY)
  addEventListener('click', swallow, { capture: true, signal: listening.signal })
  // Stop ignoring clicks as soon as the next tap begins.
  addEventListener('pointerdown', () => listening.abort(), { capture: true, once: true })
  addEventListener('pointerup', lifted, { once: true })
  addEventListener('pointercancel', lifted, { once: true })
}

function startPress(start: PointerEvent, press: Press): void {
  const listening = new AbortController()
  const { signal } = listening
  const timer = clock.setTimeout(() => {
    listening.abort()
    swallowClick()
    press(start)
  }, LONG_PRESS_TIME)
  const end = () => {
    clock.clearTimeout(timer)
    listening.abort()
  }
  const move = ({ clientX, clientY }: PointerEvent) => {
    if (Math.hypot(clientX - start.clientX, clientY - start.clientY) > MOVE_TOLERANCE) end()
  }
  addEventListener('pointermove', move, { signal })
  addEventListener('pointerup', end, { signal })
  addEventListener('pointercancel', end, { signal })
}

function down(event: PointerEvent): void {
  const options = event.currentTarget && settings.get(event.currentTarget)
  if (!options || event.button > 0 || taken.has(event)) return
  if (!options.bubble) taken.add(event)
  if (options.press) startPress(event, options.press)
}

/** Treats a right click or the menu key as a long press. */
function menu(event: PointerEvent): void {
  const options = event.currentTarget && settings.get(event.currentTarget)
  if (!options) return
  // The phone's own menu would interrupt the gesture.
  if (options.press) event.preventDefault()
  // On touch screens, holding a finger still also opens the menu, but was already handled as a long press.
  if (taken.has(event) || event.pointerType === 'touch') return
  if (!options.bubble) taken.add(event)
  options.press?.(event)
}

/** Treats Enter as a long press, on elements that can have the focus but aren't buttons. */
function enter(event: KeyboardEvent): void {
  const { currentTarget: element, target, key } = event
  if (key !== 'Enter' || target !== element || !(element instanceof HTMLElement)) return
  const press = settings.get(element)?.press
  if (!press || element.matches('button, a, input, textarea, [role="button"]')) return
  event.preventDefault()
  const { left, top, width, height } = element.getBoundingClientRect()
  press(new PointerEvent('contextmenu', { clientX: left + width / 2, clientY: top + height / 2 }))
}

function apply(element: HTMLElement, value: PressValue): void {
  const options = read(value)
  settings.set(element, options)
  if (!options.press) return
  // Selecting text would interrupt the gesture. Safari only knows the property with its prefix.
  element.style.userSelect = 'none'
  element.style.setProperty('-webkit-user-select', 'none')
  element.style.setProperty('-webkit-touch-callout', 'none')
}

declare module 'vue' {
  interface GlobalDirectives {
    vLongpress: typeof longpress
  }
}

/**
 * `v-longpress="fn"` handles long presses. Only the innermost element that listens gets one, and it isn't followed by a
 * click. Give elements that aren't buttons `tabindex="0"`, so that they can be reached by keyboard as well.
 */
export const longpress: ObjectDirective<HTMLElement, PressValue> = {
  mounted(element, { value }) {
    apply(element, value)
    element.addEventListener('pointerdown', down)
    element.addEventListener('contextmenu', menu)
    element.addEventListener('keydown', enter)
  },
  updated(element, { value }) {
    apply(element, value)
  },
}
