import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { mountPage } from '@/common/page.fixture'
import { api } from '@/lib/api'
import { feedback } from '@/runtime/feedback'
import { callHook } from '@/runtime/pages/hooks'
import { storage } from '@/runtime/storage'
import { codeFlow, linkText } from './code-flow'

function openPage() {
  const { page } = mountPage({ extends: codeFlow, render: () => null })
  callHook(page, 'onLoad')
  const flow = page as InstanceType<typeof codeFlow>
  const form = { verify_id: '' }
  return {
    form,
    link: () => linkText(flow.holdTime, flow.inited),
    tap: async () => flow.mayRequestCode() && flow.requestCode(form, {}),
  }
}

const answer = (reply: object) => vi.spyOn(api, 'sendSms').mockResolvedValue(reply)

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 2, 2, 22, 30) })
  storage.remove('cache.holdnum')
})

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it('counts ten minutes down to zero unless the service names a time, and asks once meanwhile', async () => {
  const sent = answer({ status: '200', key: 7 })
  const { form, link, tap } = openPage()
  const taps = [tap(), tap()]
  expect(link()).toBe('倒计时(00:00)')
  await Promise.all(taps)
  await tap()
  expect([link(), form.verify_id, sent.mock.calls.length]).toEqual(['倒计时(10:00)', '7', 1])
  vi.advanceTimersByTime(600_000)
  expect(link()).toBe('倒计时(00:00)')
  vi.advanceTimersByTime(1000)
  expect(link()).toBe('重新获取验证码')
  answer({ status: 200, interval: '90' })
  await tap()
  expect(link()).toBe('倒计时(01:30)')
  // The phone stopped the timer while the app was in the background.
  vi.setSystemTime(Date.now() + 60_000)
  vi.advanceTimersByTime(1000)
  expect(link()).toBe('倒计时(00:29)')
})

it('sends four codes a day over all pages, not counting failures', async () => {
  const toast = vi.spyOn(feedback, 'toast')
  answer({})
  await openPage().tap()
  const sent = answer({ status: 200 }).mockClear()
  for (let page = 0; page < 5; page++) await openPage().tap()
  expect(sent).toHaveBeenCalledTimes(4)
  expect(toast.mock.lastCall?.[0].title).toBe('今天短信验证已超3次,请明天再重置')
  vi.setSystemTime(new Date(2026, 2, 3, 0, 31))
  await openPage().tap()
  expect(sent).toHaveBeenCalledTimes(5)
})

it('leaves the link as it was when the request is rejected', async () => {
  vi.spyOn(api, 'sendSms').mockRejectedValue('超时')
  const { link, tap } = openPage()
  await tap()
  expect(link()).toBe('获取验证码')
})
