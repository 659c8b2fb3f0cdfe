/*
 * Operates the slider by pointer and keyboard events and compares everything it tells. `open` puts
 * the name of each event before its values, so a single list shows how "changing" and "change"
 * follow each other. The mounted slider is shared through `shown`, which the touch helpers use and
 * which is closed after each test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { feedback } from '@/runtime/feedback'
import { show } from '../testing'
import QorSlider from './qor-slider.vue'

/**
 * The width every element reports, 20 px more than the track that `drag` counts on.
 */
const LENGTH = 220
let told: unknown[]
let shown: ReturnType<typeof show>

beforeEach(() => {
  told = []
  vi.spyOn(HTMLElement.prototype, 'clientWidth', 'get').mockReturnValue(LENGTH)
  // Events made by a script have no active pointer, for which the real method would throw.
  HTMLElement.prototype.setPointerCapture = () => {}
})
afterEach(() => shown.close())

function open(props: object) {
  const listen = (name: string) => (values: number[]) => told.push([name, ...values])
  shown = show(QorSlider, { ...props, onChanging: listen('changing'), onChange: listen('change') })
}

function touch(type: string, clientX: number, handle: number) {
  const event = new PointerEvent(type, { clientX, pointerId: 1 })
  shown.host.querySelectorAll('[role=slider]')[handle].dispatchEvent(event)
}

/** Drags a handle to these positions, in px from the start of the track, which is 200 px long. */
function drag(places: number[], { handle = 0, from = 0 } = {}) {
  // The finger lands 3 px beside the place and keeps that distance, so only the way it moves may
  // count. The release at 0 must not change the value either.
  touch('pointerdown', from + 3, handle)
  for (const place of places) touch('pointermove', place + 3, handle)
  touch('pointerup', 0, handle)
}

it('starts at the beginning of the track and gives whole numbers, whatever the step', () => {
  open({ min: 5, max: 20 })
  expect(shown.find('[role=slider]').getAttribute('aria-valuenow')).toBe('5')
  // The hook afterwards closes only the last slider opened.
  shown.close()
  open({ step: 10 })
  drag([74, 75, 900])
  // On 200 px for 0 to 100, 74 px is 37, and 75 px is 37.5, rounded to 38. The step of 10 has no
  // effect, and 900 px is limited to 100.
  expect(told).toEqual([
    ['changing', 37],
    ['changing', 38],
    ['changing', 100],
    ['change', 100],
  ])
})

it('tells of a release without a move, and of nothing while it is disabled', async () => {
  open({ value: 40 })
  drag([80], { from: 80 })
  expect(told).toEqual([['change', 40]])
  await shown.set({ disabled: true })
  drag([100], { from: 80 })
  expect(told).toHaveLength(1)
})

it('lets the handles of a range pass each other, with a warning', () => {
  const toast = vi.spyOn(feedback, 'toast').mockReturnValue()
  open({ mode: 'range', value: [30, 70] })
  drag([138, 160], { from: 60 })
  // The handle starts at 60 px, which is 30. At 138 px it is 69, still below 70; at 160 px it is
  // 80 and has passed the other.
  expect(told).toEqual([
    ['changing', 69, 70],
    ['changing', 80, 70],
    ['change', 80, 70],
  ])
  expect(toast).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ title: '提醒：区间最小值大于最大值' }),
  )
  drag([100], { handle: 1, from: 140 })
  expect(told.at(-1)).toEqual(['change', 80, 50])
  expect(toast).toHaveBeenLastCalledWith(expect.objectContaining({ title: '提醒：区间最大值小于最小值' }))
})

it('takes its value anew only with another look', async () => {
  open({ value: 10, showValue: true })
  await shown.set({ value: 60 })
  expect(shown.host.textContent).toBe('10')
  await shown.set({ valuePos: 'outer' })
  expect(shown.host.textContent).toBe('60')
})

it('follows the arrow keys as far as the track goes', () => {
  open({ min: 1, max: 3, value: 2 })
  for (const key of ['ArrowRight', 'ArrowUp', 'a', 'ArrowLeft'])
    shown.find('[role=slider]').dispatchEvent(new KeyboardEvent('keydown', { key }))
  // ArrowUp at the maximum changes nothing but still gives a "change"; the letter gives no event
  // at all.
  expect(told).toEqual([
    ['changing', 3],
    ['change', 3],
    ['change', 3],
    ['changing', 2],
    ['change', 2],
  ])
})
