import type { ObjectDirective } from 'vue'
import { swallowClick } from '../swallow-click'

const COLUMN = '.van-picker-column'
const OPTION = '.van-picker-column__item'
const SELECTED = '.van-picker-column__item--selected'
/** In px. The height of a line on a wheel. */
export const LINE_HEIGHT = 44
/** In px. A shorter movement is a click. */
const DRAG_START = 5
/** By how many lines each key turns the focused wheel. */
const KEYS: Record<string, number | undefined> = {
  ArrowUp: -1,
  ArrowDown: 1,
  PageUp: -5,
  PageDown: 5,
  Home: -Infinity,
  End: Infinity,
}

function columnAt({ target }: Event): Element | null {
  return target instanceof Element ? target.closest(COLUMN) : null
}

function linesOf(column: Element) {
  const options = [...column.querySelectorAll<HTMLElement>(OPTION)]
  return { options, chosen: options.findIndex((option) => option.matches(SELECTED)) }
}

/** Returns a function that turns the wheel by a number of lines from its current position. */
function grip(column: Element): (lines: number) => void {
  const { options, chosen } = linesOf(column)
  return (lines) => options[Math.min(Math.max(chosen + lines, 0), options.length - 1)]?.click()
}

let scrolled = 0

function wheel(event: WheelEvent): void {
  const column = columnAt(event)
  if (!column) return
  event.preventDefault()
  // Touchpads send many small steps, a mouse one large step for each notch.
  scrolled += event.deltaMode === WheelEvent.DOM_DELTA_PIXEL ? event.deltaY : event.deltaY * LINE_HEIGHT
  if (Math.abs(scrolled) < LINE_HEIGHT) return
  grip(column)(Math.sign(scrolled))
  scrolled = 0
}

function pointerdown(down: PointerEvent): void {
  let hasDragged = false
  const column = columnAt(down)
  if (!column || down.pointerType !== 'mouse' || down.button !== 0) return
  const turn = grip(column)
  const move = ({ clientY }: PointerEvent) => {
    hasDragged ||= Math.abs(down.clientY - clientY) > DRAG_START
    if (hasDragged) turn(Math.round((down.clientY - clientY) / LINE_HEIGHT))
  }
  addEventListener('pointermove', move)
  const end = () => {
    removeEventListener('pointermove', move)
    if (hasDragged) swallowClick()
  }
  addEventListener('pointerup', end, { once: true })
}

function keydown(event: KeyboardEvent): void {
  const column = columnAt(event)
  const lines = KEYS[event.key]
  if (!column || !lines) return
  event.preventDefault()
  grip(column)(lines)
}

const names = new WeakMap<Element, string[]>()
const watchers = new WeakMap<Element, MutationObserver>()

/** Makes each wheel a single Tab stop that announces the chosen line. Vant makes every line a button instead. */
function describe(place: HTMLElement): void {
  for (const [index, column] of place.querySelectorAll(COLUMN).entries()) {
    const { options, chosen } = linesOf(column)
    const facts = {
      role: 'slider',
      tabindex: '0',
      'aria-orientation': 'vertical',
      'aria-label': names.get(place)?.[index] ?? `第${index + 1}项`,
      'aria-valuemin': '1',
      'aria-valuemax': String(options.length),
      'aria-valuenow': String(chosen + 1),
      'aria-valuetext': options[chosen]?.textContent?.trim() ?? '',
    }
    for (const [name, value] of Object.entries(facts)) column.setAttribute(name, value)
    column.firstElementChild?.setAttribute('aria-hidden', 'true')
    for (const option of options) option.tabIndex = -1
  }
}

/**
 * Used as `v-turn="['年', '月']"` around Vant's wheels, which only support touch. It adds support for mouse and keyboard.
 */
export const turn: ObjectDirective<HTMLElement, string[]> = {
  mounted(place, { value }) {
    names.set(place, value)
    place.addEventListener('wheel', wheel)
    place.addEventListener('pointerdown', pointerdown)
    place.addEventListener('keydown', keydown)
    const watcher = new MutationObserver(() => describe(place))
    watcher.observe(place, { subtree: true, childList: true, attributeFilter: ['class'] })
    watchers.set(place, watcher)
    describe(place)
  },
  updated(place, { value }) {
    names.set(place, value)
  },
  unmounted: (place) => watchers.get(place)?.disconnect(),
}
