/*
 * Sends pointer, menu and key events to an element inside a row, both of which have the long press
 * directive, and counts the calls of their handlers. Fake timers stand in for holding the finger
 * down, so a press lasts exactly as long as a test advances the clock.
 */
import { h, withDirectives } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { LONG_PRESS_TIME, longpress } from './longpress'
import { show } from './testing'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * The events have to bubble, because the directive listens for moves and lifts on the window and
 * the row listens around the button.
 */
const touch = (element: Element, type: string, clientX = 0) =>
  element.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX }))

/**
 * The inner element is a `b`, not a real button, so the directive answers Enter on it too.
 */
function rowWithButton(bubble: boolean) {
  const row = vi.fn()
  const press = vi.fn()
  const Row = {
    render: () =>
      withDirectives(h('p', withDirectives(h('b'), [[longpress, { press, bubble }]])), [[longpress, row]]),
  }
  return { button: show(Row).find('b'), row, press }
}

it.each([
  [false, 0],
  [true, 1],
])('reaches the row around a button with bubble %s %i times', (bubble, times) => {
  const { button, row, press } = rowWithButton(bubble)
  touch(button, 'pointerdown')
  vi.advanceTimersByTime(LONG_PRESS_TIME)
  expect([press.mock.calls.length, row.mock.calls.length]).toEqual([1, times])
})

it('is none while the finger scrolls, though a finger is never quite still', () => {
  const { button, press } = rowWithButton(false)
  // Moving 4 px is within the tolerance of 10 and 40 is not, so only the first round is a press.
  for (const way of [4, 40]) {
    touch(button, 'pointerdown')
    touch(button, 'pointermove', way)
    vi.advanceTimersByTime(LONG_PRESS_TIME)
    touch(button, 'pointerup')
  }
  expect(press).toHaveBeenCalledOnce()
})

it('swallows the click that ends it, but not the tap that follows at once', () => {
  const { button } = rowWithButton(false)
  const clicked = vi.fn()
  button.addEventListener('click', clicked)
  touch(button, 'pointerdown')
  vi.advanceTimersByTime(LONG_PRESS_TIME)
  touch(button, 'pointerup')
  touch(button, 'click')
  expect(clicked).not.toHaveBeenCalled()
  // The fake clock hasn't moved since the finger was lifted, so the new pointerdown must end the
  // ignoring of clicks, not the delay of 100 ms.
  for (const type of ['pointerdown', 'pointerup', 'click']) touch(button, type)
  expect(clicked).toHaveBeenCalledOnce()
})

it('answers a right click and the menu key too, but not the menu that a resting finger brings', () => {
  const { button, row, press } = rowWithButton(false)
  // The empty type is for the menu key. All three menus are prevented, but the one from touch
  // calls no handler, which leaves two presses.
  for (const pointerType of ['mouse', '', 'touch']) {
    const asked = new PointerEvent('contextmenu', { bubbles: true, cancelable: true, pointerType })
    button.dispatchEvent(asked)
    expect(asked.defaultPrevented).toBe(true)
  }
  expect([press.mock.calls.length, row.mock.calls.length]).toEqual([2, 0])
})

it('answers Enter where no button does', () => {
  const { button, row, press } = rowWithButton(true)
  const enter = () => new KeyboardEvent('keydown', { key: 'Enter', bubbles: true })
  button.dispatchEvent(enter())
  // The row gets this event as well, but ignores it despite `bubble`, since it isn't the target.
  expect([press.mock.calls.length, row.mock.calls.length]).toEqual([1, 0])
  button.parentElement?.dispatchEvent(enter())
  expect(row).toHaveBeenCalledOnce()
})

it("keeps Safari's text selection away as well", () => {
  const set = vi.spyOn(CSSStyleDeclaration.prototype, 'setProperty')
  rowWithButton(false)
  expect(set).toHaveBeenCalledWith('-webkit-user-select', 'none')
})
