import { expect, it } from 'vitest'
import type { Reply } from '@/lib/http'
import { inAllTabs } from './newest'

const rows = (...ids: number[]) => ({
  status: 200,
  data: { rows: ids.map((id) => ({ id })), total: ids.length },
})

it.each<[string, Reply<ReturnType<typeof rows>['data']>, object]>([
  ['refuses an empty one', { status: 400, msg: '没有数据' }, rows(1, 2)],
  ["doesn't answer for one", { isLost: true }, { ...rows(1, 2), status: undefined, isLost: true }],
])('finds the rows of all tabs when the service %s', async (_, reply, found) => {
  expect(await inAllTabs([rows(1), reply, rows(2)], async (tab) => tab)).toEqual(found)
})
