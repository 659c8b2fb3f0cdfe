/*
 * Checks how the component answers a back navigation. The mocked `addBackGuard` catches its guard
 * as `back`, which the tests call as if the person went back. True means that the navigation is
 * handled, false lets it go on.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { feedback } from '@/runtime/feedback'
import { pages } from '@/runtime/pages'
import { show } from '../testing'
import QorInterceptBack from './qor-intercept-back.vue'

let back: () => boolean | Promise<boolean>
let told: string[]
let shown: ReturnType<typeof show>
/**
 * Stands for the function that removes the guard, so its calls show when the guard ends.
 */
const stopGuarding = vi.fn()

beforeEach(() => {
  told = []
  stopGuarding.mockClear()
  vi.spyOn(pages, 'addBackGuard').mockImplementation((guard) => {
    back = guard
    return stopGuarding
  })
})
afterEach(() => shown.close())

function open(props: object = {}) {
  shown = show(QorInterceptBack, {
    onConfirm: () => told.push('confirm'),
    onCancel: () => told.push('cancel'),
    ...props,
  })
}

it('asks with its question each time until the person wants to leave', async () => {
  const modal = vi.spyOn(feedback, 'modal')
  // Each answer serves one question only, so every attempt to go back has to ask anew.
  const answer = (confirm: boolean) => modal.mockResolvedValueOnce({ errMsg: '', confirm, cancel: !confirm })
  open({ content: '还没有保存，确定返回吗？' })
  answer(false)
  expect(await back()).toBe(true)
  answer(true)
  expect(await back()).toBe(false)
  expect(told).toEqual(['cancel', 'confirm'])
  expect(modal).toHaveBeenLastCalledWith(
    expect.objectContaining({ title: '系统提示', content: '还没有保存，确定返回吗？' }),
  )
})

// A check that says no and one that rejects both end in 'cancel'. On a yes, 'confirm' comes before
// the page's own way.
it('stays when the page’s own check says no or fails, and leaves the page’s own way', async () => {
  const beforeIntercept = vi.fn().mockResolvedValueOnce(false).mockRejectedValueOnce(new Error('offline'))
  open({ beforeIntercept, customBack: () => told.push('own way') })
  expect([await back(), await back()]).toEqual([true, true])
  beforeIntercept.mockResolvedValueOnce(true)
  // The component closes the page itself, so the back navigation counts as handled.
  expect(await back()).toBe(true)
  expect(told).toEqual(['cancel', 'cancel', 'confirm', 'own way'])
})

// While hidden, the guard stays registered but returns false without running the check. Only
// closing removes it.
it('guards only while it is shown, and goes with its page', async () => {
  const beforeIntercept = vi.fn(async () => false)
  open({ show: false, beforeIntercept })
  expect(await back()).toBe(false)
  await shown.set({ show: true })
  expect(await back()).toBe(true)
  expect(beforeIntercept).toHaveBeenCalledOnce()
  expect(stopGuarding).not.toHaveBeenCalled()
  shown.close()
  expect(stopGuarding).toHaveBeenCalledOnce()
})
