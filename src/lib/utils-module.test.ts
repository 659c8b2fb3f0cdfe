/*
 * Checks on a fake clock how `utils.does` holds back repeated calls, and that each component and
 * pair of field names has its own gate.
 */
import { createApp, h } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { feedback } from '@/runtime/feedback'
import { utils } from './utils-module'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('does turns a burst of loads into one later load', () => {
  const toast = vi.spyOn(feedback, 'toast').mockReturnValue()
  const page = createApp({ render: () => h('i') }).mount(document.createElement('div'))
  const loads: number[] = []
  const start = Date.now()
  const load = () => {
    // A true answer means that the call is held back, and `does` calls `load` itself later.
    if (utils.does.call(page, load, 3000, '切换是3秒')) return
    loads.push(Date.now() - start)
  }

  load()
  expect(toast).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1000)
  load()
  expect(toast).toHaveBeenCalledExactlyOnceWith({ title: '切换是3秒' })
  vi.advanceTimersByTime(1000)
  load()
  // The call at 2000 ms restarted the wait of 3000 ms, so the held load is due at 5000 ms, not at
  // 4000.
  vi.advanceTimersByTime(2999)
  expect(loads).toEqual([0])
  vi.advanceTimersByTime(1)
  expect(loads).toEqual([0, 5000])
  vi.advanceTimersByTime(3000)
  load()
  expect(loads).toEqual([0, 5000, 8000])
})

it('does keeps a gate for each component, and for each pair of fields', () => {
  // Plain objects can stand for components, since the gate hangs on `this`.
  const [one, other] = [{}, {}]
  const load = vi.fn()
  const answers = [
    utils.does.call(one, load),
    utils.does.call(other, load),
    utils.does.call(one, load),
    utils.does.call(one, load, 2000, '', 'time2', 'timer2'),
    utils.does.call(undefined, load),
  ]
  expect(answers).toEqual([false, false, true, false, false])
})
