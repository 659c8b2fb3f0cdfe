import { expect, test, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import { installHooks } from '@/runtime/pages/hooks'
import SentTime from './SentTime.vue'

test('the time of a message follows the clock, also after the phone was asleep', async () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 2, 8, 0) })
  const app = createApp(SentTime, { timestamp: Date.now() / 1000 })
  installHooks(app)
  const root = document.createElement('div')
  app.mount(root)
  const texts = [root.textContent]
  await vi.advanceTimersByTimeAsync(7 * 60_000)
  texts.push(root.textContent)
  vi.setSystemTime(new Date(2026, 2, 2, 9, 0))
  document.dispatchEvent(new Event('visibilitychange'))
  await nextTick()
  texts.push(root.textContent)
  app.unmount()
  expect([texts, vi.getTimerCount()]).toEqual([['刚刚', '7分钟前', '08:00'], 0])
  vi.useRealTimers()
})
