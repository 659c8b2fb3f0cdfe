/*
 * Checks with fake time how taps and swipes are told apart. `told` collects what a new `Gestures`
 * reports in each test, so whole lists of calls can be compared, including their order.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { DOUBLE_TAP_TIME, Gestures, swipeOf } from './gestures'

const told = vi.fn()
let gestures: Gestures
const at = (x: number, y = 0) => [{ x, y }]

beforeEach(() => {
  vi.useFakeTimers()
  told.mockReset()
  gestures = new Gestures(told)
})
afterEach(() => vi.useRealTimers())

it('waits with a tap for the second one', () => {
  gestures.tap(at(1))
  vi.advanceTimersByTime(DOUBLE_TAP_TIME - 1)
  expect(told).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(told.mock.calls).toEqual([['click', at(1)]])

  // The second tap comes 150 ms after the first, within the 200, so the waiting click is dropped.
  gestures.tap(at(2))
  vi.advanceTimersByTime(150)
  gestures.tap(at(3))
  vi.advanceTimersByTime(DOUBLE_TAP_TIME)
  expect(told.mock.calls.slice(1)).toEqual([['dblclick', at(3)]])
})

// 20 px are too few, and the vertical way is looked at first: 30 across and 25 down is 'bottom'.
it.each([
  [30, 0, 'right'],
  [-30, 20, 'left'],
  [30, 25, 'bottom'],
  [-90, -25, 'top'],
  [20, -20, undefined],
])('a finger that moves by %i and %i swipes %s', (x, y, direction) =>
  expect(swipeOf({ x: 0, y: 0 }, { x, y })?.direction).toBe(direction),
)

it('calls only what lasts a swipe', () => {
  // 80 ms stay under the limit of 100 and 300 exceed it, so only the second touch ends with a
  // swipe.
  for (const time of [80, 300]) {
    gestures.start(at(0))
    gestures.move(at(40))
    vi.advanceTimersByTime(time)
    gestures.end(at(90))
  }
  // Ignores a movement whose beginning it has missed.
  gestures.move(at(50))
  gestures.end(at(50))
  const names = told.mock.calls.map(([name]) => name)
  const touch = ['touchstart', 'touchmove', 'touchend']
  expect(names).toEqual([...touch, ...touch, 'swipe'])
})
