import { expect, it } from 'vitest'
import type { Reply } from '@/lib/http'
import { deferred, mountPage } from './page.fixture'
import { readRecord } from './stored-record'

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
