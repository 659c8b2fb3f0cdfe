import { clock } from '@/runtime/clock'

const COLUMN = '.van-picker-column'
const OPTION = '.van-picker-column__item'
const SELECTED = '.van-picker-column__item--selected'
/** In px: a shorter drag is a click. */
const DRAG_START = 5

function columnAt({ target }: Event): Element | null {
  return target instanceof Element ? target.closest(COLUMN) : null
}

/** Returns a function that moves the column by a number of lines from its present position. */
function grip(column: Element): (lines: number) => void {
  const options = [...column.querySelectorAll<HTMLElement>(OPTION)]
  const start = options.findIndex((option) => option.matches(SELECTED))
  return (lines) => options[Math.min(Math.max(start + lines, 0), options.length - 1)]?.click()
}

/** Ignores the click at the end of a drag, which would pick a line or close the panel. */
function swallowClick(): void {
  const swallow = (event: Event) => event.stopPropagation()
  addEventListener('click', swallow, true)
  clock.setTimeout(() => removeEventListener('click', swallow, true), 0)
}

/** Vant's picker only handles touch. These listeners add the mouse wheel and dragging. */
export function mouseListeners(lineHeight: number) {
  let scrolled = 0

  function wheel(event: WheelEvent) {
    const column = columnAt(event)
    if (!column) return
    event.preventDefault()
    // A touchpad sends many small steps, a mouse one large step a notch.
    scrolled += event.deltaMode === WheelEvent.DOM_DELTA_PIXEL ? event.deltaY : event.deltaY * lineHeight
    if (Math.abs(scrolled) < lineHeight) return
    grip(column)(Math.sign(scrolled))
    scrolled = 0
  }

  function pointerdown(down: PointerEvent) {
    let hasDragged = false
    const column = columnAt(down)
    if (!column || down.pointerType !== 'mouse' || down.button !== 0) return
    const turn = grip(column)
    const move = ({ clientY }: PointerEvent) => {
      hasDragged ||= Math.abs(down.clientY - clientY) > DRAG_START
      if (hasDragged) turn(Math.round((down.clientY - clientY) / lineHeight))
    }
    addEventListener('pointermove', move)
    const end = () => {
      removeEventListener('pointermove', move)
      if (hasDragged) swallowClick()
    }
    addEventListener('pointerup', end, { once: true })
  }

  return { wheel, pointerdown }
}
