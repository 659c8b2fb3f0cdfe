/*
 * Checks the menu's geometry with plain numbers, then the mounted component with fake timers. The
 * geometry cases call the functions of `./place` directly. The last test collects what the
 * component emits in one list, so that the order of closing and choosing is checked too.
 */
import { nextTick } from 'vue'
import { afterEach, expect, it, vi } from 'vitest'
import { show } from '../testing'
import { areaOf, keepOff, placeMenu } from './place'
import QorPopmenu from './qor-popmenu.vue'

const PHONE = { width: 390, height: 844 }
const MENU = { width: 120, height: 100 }

afterEach(() => {
  vi.useRealTimers()
  // Removes what a test left in the document, since the tests look elements up in the whole
  // `document`.
  document.body.replaceChildren()
})

// Near the bottom right, the point is past half the height and within 150px of the side: top = 800
// - 9 - 100 = 691, left = 350 + 15 - 120 = 245. At x = 380 the menu would reach 485 of 390, so
// left becomes 390 - 5 - 120 = 265. An unknown placement such as "left" puts the menu's corner at
// the point itself, before it is pushed in.
it.each([
  ['near the top left', { x: 60, y: 200 }, 'default', { placement: 'top-start', top: 209, left: 45 }],
  ['in the middle', { x: 200, y: 422 }, 'default', { placement: 'top-center', top: 431, left: 155 }],
  ['near the bottom right', { x: 350, y: 800 }, 'default', { placement: 'bottom-end', top: 691, left: 245 }],
  ['as wanted', { x: 60, y: 200 }, 'bottom-center', { placement: 'bottom-center', top: 91, left: 15 }],
  ['pushed in at the right', { x: 380, y: 10 }, 'top-start', { placement: 'top-start', top: 19, left: 265 }],
  ['pushed in at the top', { x: 60, y: 20 }, 'bottom-start', { placement: 'bottom-start', top: 0, left: 45 }],
  ['anywhere else', { x: 60, y: 800 }, 'left', { placement: 'left', top: 739, left: 60 }],
])('places a menu %s', (_name, point, wanted, placed) => {
  expect(placeMenu(MENU, point, PHONE, wanted)).toEqual(placed)
})

it('knows the area, and keeps a finger’s point off its edges', () => {
  expect(areaOf([], PHONE)).toEqual({ top: 0, left: 0, ...PHONE })
  // A bottom edge above the top edge gives a height of 0 instead of -10.
  expect(areaOf([50, 300, 40, 10], PHONE)).toEqual({ top: 50, left: 10, width: 290, height: 0 })
  expect(keepOff({ x: 5, y: 900 }, 10, PHONE)).toEqual({ x: 10, y: 834 })
})

it('a tap beside it counts once the opening finger is lifted, a disabled entry never', async () => {
  vi.useFakeTimers()
  const told: unknown[] = []
  const entry = { title: '复制', flag: 'copy' }
  const menu = show(QorPopmenu, {
    modelValue: true,
    maskClose: true,
    popData: [entry, { title: '删除', disabled: true }],
    'onUpdate:modelValue': (isOpen: unknown) => told.push(isOpen),
    onTapPopup: (item: unknown) => told.push(item),
  })
  await nextTick()
  const tapBeside = () => document.querySelector<HTMLElement>('.ground')?.click()
  const items = document.querySelectorAll<HTMLElement>('[role="menuitem"]')
  tapBeside()
  // At exactly 500 ms a tap beside the menu is still ignored; one millisecond later it counts.
  vi.advanceTimersByTime(500)
  tapBeside()
  items[1].click()
  expect(told).toEqual([])
  vi.advanceTimersByTime(1)
  tapBeside()
  items[0].click()
  // Choosing an entry reports the entry first and then the closing. The test leaves `modelValue`
  // true, so the entry can still be chosen after the first `false`.
  expect(told).toEqual([false, entry, false])
  menu.close()
})
