/*
 * Mounts the pop-up and the mask and drives them with clicks and made-up touch events. `openPopup`
 * opens a pop-up by reference and records in `told` what it emits, in order. The drag tests start
 * from a fixed rectangle for the panel, so the expected shifts can be calculated. The state of
 * dragging belongs to the module, not to a pop-up, so it carries over from one test to the next
 * unless a drag is ended.
 */
import { nextTick } from 'vue'
import { afterEach, expect, it, vi } from 'vitest'
import QorMask from '../mask/qor-mask.vue'
import { show } from '../testing'
import QorPopup from './qor-popup.vue'

afterEach(() => document.body.replaceChildren())

const WINDOW = { width: innerWidth, height: innerHeight }
const dialog = () => document.querySelector<HTMLElement>('[role="dialog"]')
const title = () => document.querySelector<HTMLElement>('[role="dialog"] h2')!

/**
 * Builds a plain event and adds the touch lists to it. At `touchend` the finger is gone from
 * `touches`, so the position has to come from `changedTouches`.
 */
function touch(type: string, x: number, y: number) {
  const point = { clientX: x, clientY: y }
  const event = new Event(type, { bubbles: true, cancelable: true })
  Object.assign(event, { touches: type === 'touchend' ? [] : [point], changedTouches: [point] })
  title().dispatchEvent(event)
}

async function openPopup(props: Record<string, unknown> = {}) {
  const told: unknown[] = []
  const popup = show(QorPopup, {
    title: '自定义评语',
    width: '200px',
    'onUpdate:modelValue': (isOpen: unknown) => told.push(isOpen),
    onDragstart: () => told.push('start'),
    onDragend: () => told.push('end'),
    ...props,
  })
  const vm = popup.vm as unknown as InstanceType<typeof QorPopup>
  vm.open()
  await nextTick()
  const panel = dialog()?.querySelector<HTMLElement>('.panel')
  if (!panel) throw new Error('no panel')
  // The panel starts at left 100, top 300 and measures 200 by 160. This has to be set before the
  // first `touchstart`, which reads the rectangle once for the whole drag.
  vi.spyOn(panel, 'getBoundingClientRect').mockReturnValue(new DOMRect(100, 300, 200, 160))
  return { popup, vm, told, panel }
}

it('opens and closes by reference, by its button and beside it', async () => {
  const { popup, vm, told } = await openPopup()
  expect(dialog()?.getAttribute('aria-label')).toBe('自定义评语')
  document.querySelector<HTMLElement>('[aria-label="关闭"]')?.click()
  vm.open()
  await nextTick()
  dialog()?.click()
  vm.open()
  await nextTick()
  const veil = document.querySelector<HTMLElement>('.layer:last-of-type')
  veil?.click()
  await nextTick()
  // Tap again while it is closing.
  veil?.click()
  // Three openings and three closings: the second tap on the veil adds nothing.
  expect(told).toEqual([true, false, true, false, true, false])
  popup.close()
})

it('follows a finger on its title, as far as the window reaches', async () => {
  const { popup, told, panel } = await openPopup()
  touch('touchstart', 150, 310)
  touch('touchend', 150, 310)
  await nextTick()
  // A touch without a movement leaves the panel in place, and it reports a start but no end.
  expect(panel.style.transform).toBe('')
  touch('touchstart', 150, 310)
  touch('touchmove', 160, 330)
  await nextTick()
  expect(panel.style.transform).toBe('translate(10px, 20px)')
  touch('touchmove', WINDOW.width * 2, -50)
  touch('touchend', WINDOW.width * 2, -50)
  await nextTick()
  // The left edge stops at the window's width - 200, which is a shift of width - 300 from 100. The
  // top edge stops at 0, a shift of -300. The `touchend` at the same point adds nothing.
  expect(panel.style.transform).toBe(`translate(${WINDOW.width - 300}px, -300px)`)
  expect(told).toEqual([true, 'start', 'start', 'end'])
  popup.close()
})

it('a touch on a title that can’t be dragged keeps no other from being dragged', async () => {
  const fixed = await openPopup({ qorDragable: false })
  // No `touchend` follows here. If this touch had changed the shared state from "idle", the second
  // pop-up's `touchstart` would be ignored.
  touch('touchstart', 150, 310)
  touch('touchmove', 160, 330)
  expect(fixed.told).toEqual([true])
  fixed.popup.close()
  const { popup, told } = await openPopup()
  touch('touchstart', 150, 310)
  touch('touchmove', 160, 330)
  touch('touchend', 160, 330)
  expect(told).toEqual([true, 'start', 'end'])
  popup.close()
})

it('a mask tells of taps beside its box, when asked to', async () => {
  const clicked = vi.fn()
  const mask = show(QorMask, { show: true, onClick: clicked }, { default: () => '说明' })
  dialog()?.click()
  expect(clicked).not.toHaveBeenCalled()
  await mask.set({ maskClose: true })
  // A click inside the box bubbles up to the dialog, but must not count as one beside it.
  dialog()?.querySelector<HTMLElement>('.box')?.click()
  expect(clicked).not.toHaveBeenCalled()
  dialog()?.click()
  expect(clicked).toHaveBeenCalledOnce()
  mask.close()
})
