import { expect, it, vi } from 'vitest'
import type { Reply } from '@/lib/http'
import { EventChannel } from '@/runtime/pages/channel'
import { deferred, mountPage } from './page.fixture'
import { readRecord, takeRecord } from './stored-record'

it('shows the record that was asked for last, however late another one comes', async () => {
  const { page } = mountPage()
  const [former, latter] = [deferred<Reply<string>>(), deferred<Reply<string>>()]
  const shown: string[] = []
  const reads = [former, latter].map(({ promise }) => readRecord(page, promise, (text) => shown.push(text)))
  latter.resolve({ status: 200, data: '第二周' })
  await reads[1]
  former.resolve({ msg: '网络连接不可用' })
  await reads[0]
  expect([shown, page.recordState]).toEqual([['第二周'], ''])
})

it.each<[string, Reply<string>, string]>([
  ['a dead spot', {}, 'failed'],
  ['a lost reply', { isLost: true }, 'failed'],
  ['a failed service', { status: 500, msg: '出错了' }, 'failed'],
  ['a renewed token', { status: '101' }, 'failed'],
  ['too many requests', { status: 1, statusCode: 429 }, 'failed'],
  ['a refusal', { status: '400', msg: '通知不存在' }, 'missing'],
  ['a missing resource', { isAbsent: true }, 'missing'],
  ['a success without data', { status: 200, data: '' }, 'missing'],
])('after %s it offers another try only if that can help', async (_case, reply, state) => {
  const { page } = mountPage()
  await readRecord(page, Promise.resolve(reply), () => undefined)
  expect(page.recordState).toBe(state)
})

it('keeps a record that is shown while it is read again, until it is gone', async () => {
  const { page } = mountPage()
  const states: string[] = []
  for (const reply of [{ status: 200, data: '第二周' }, {}, { status: 400 }]) {
    const read = readRecord(page, Promise.resolve(reply), () => undefined)
    states.push(page.recordState)
    await read
    states.push(page.recordState)
  }
  expect(states).toEqual(['loading', '', '', '', '', 'missing'])
})

it('offers the way back when nothing is handed over, and still shows a record that comes late', () => {
  vi.useFakeTimers()
  const { page } = mountPage()
  const shown: unknown[] = []
  const [opener, own] = EventChannel.pair()
  Object.assign(page, { eventChannel: own })
  takeRecord(page, 'payView', (bill) => shown.push(bill))
  expect(page.recordState).toBe('loading')
  vi.advanceTimersByTime(5000)
  expect(page.recordState).toBe('missing')
  opener.emit('payView', { id: 7 })
  expect([shown, page.recordState]).toEqual([[{ id: 7 }], ''])
  vi.useRealTimers()
})
