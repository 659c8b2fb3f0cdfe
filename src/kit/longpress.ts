import type { ObjectDirective } from 'vue'
import { clock } from '@/runtime/clock'

/** How long a finger rests on its place before that is a long press. */
export const LONG_PRESS_TIME = 400
/** A finger never rests quite still. */
const MOVE_TOLERANCE = 10
/** A click may follow the lifting of the finger this much later. */
const CLICK_DELAY = 100

type Press = (event: PointerEvent) => void
interface PressOptions {
  press?: Press
  /** Elements around this one get the long press as well. */
  bubble?: boolean
}
type PressValue = Press | PressOptions | undefined

const settings = new WeakMap<EventTarget, PressOptions>()
const taken = new WeakSet<Event>()

function read(value: PressValue): PressOptions {
  if (typeof value === 'function') return { press: value }
  return value ?? { bubble: true }
}

/** The long press was the answer to this touch: the click that ends it must not be a second one. */
function swallowClick(): void {
  const listening = new AbortController()
  const swallow = (event: Event) => {
    event.stopPropagation()
    event.preventDefault()
  }
  const lifted = () => clock.setTimeout(() => listening.abort(), CLICK_DELAY)
  addEventListener('click', swallow, { capture: true, signal: listening.signal })
  // The next tap counts, however soon it comes.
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

/** A right click or the menu key does what a long press does. */
function menu(event: PointerEvent): void {
  const options = event.currentTarget && settings.get(event.currentTarget)
  if (!options) return
  // The phone's own menu would take the finger away.
  if (options.press) event.preventDefault()
  // A resting finger asks for the menu too, and has its long press already.
  if (taken.has(event) || event.pointerType === 'touch') return
  if (!options.bubble) taken.add(event)
  options.press?.(event)
}

/** So does Enter on what is no button, but can take the focus. */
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
  // Selected text would take the finger away. Safari knows the prefixed name alone.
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
 * `v-longpress="fn"`: the innermost element that listens gets the long press, and no click follows it. Give an element
 * that is no button `tabindex="0"`, so that it can be reached by keyboard as well.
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
