import { expect, test, vi } from 'vitest'
import type { Reply } from '@/lib/http'
import type { Row } from '@/lib/utils'
import { Playlist } from './playlist'
import type { LessonList } from './record'

const page = (total: number, ...ids: number[]) => ({
  status: 200,
  data: { total, rows: ids.map((id) => ({ id })) },
})
const idsOf = ({ list }: Playlist) => list.map(({ id }) => id)
const service = () => vi.fn<(query: Row) => Promise<Reply<LessonList>>>()

test('goes on after the opener, one request at a time, and asks again for a page that failed', async () => {
  const playlist = new Playlist(15)
  playlist.resume('{"page":1,"limit":2,"total":3,"searchtxt":"光"}')
  playlist.setList([{ id: 1 }, { id: 2 }])
  const request = service()
    .mockResolvedValueOnce({})
    .mockResolvedValue(page(3, 2, 3))
  await Promise.all([playlist.loadMore(request), playlist.loadMore(request)])
  expect(request).toHaveBeenCalledTimes(1)
  await playlist.loadMore(request)
  await playlist.loadMore(request)
  const query = { page: 2, limit: 2, total: 3, searchtxt: '光' }
  expect(request.mock.calls).toEqual([[query], [query]])
  expect(idsOf(playlist)).toEqual([1, 2, 3])
})

test('keeps its defaults for a query without page and limit', async () => {
  const playlist = new Playlist(15)
  playlist.resume('{"total":2}')
  playlist.setList([{ id: 9 }])
  const request = service().mockResolvedValue(page(2, 1, 2))
  await playlist.loadMore(request)
  expect(request).toHaveBeenCalledWith({ page: 1, limit: 15, refresh: 1, total: 2 })
  expect(idsOf(playlist)).toEqual([1, 2])
})

test('drops the late reply for an earlier channel', async () => {
  const playlist = new Playlist(12)
  let answer = (_reply: Reply<LessonList>) => {}
  const late = playlist.loadMore(() => new Promise<Reply<LessonList>>((resolve) => (answer = resolve)))
  playlist.reset()
  await playlist.loadMore(async () => page(1, 5))
  answer(page(1, 4))
  await late
  expect(idsOf(playlist)).toEqual([5])
})

test('a service that refuses to list no lessons has answered, one that is busy has failed', async () => {
  const playlist = new Playlist(12)
  const request = service()
    .mockResolvedValueOnce({ status: 500, msg: '服务器繁忙' })
    .mockResolvedValueOnce({ status: 400, msg: '没有数据' })
  await playlist.loadMore(request)
  expect(playlist.hasFailed).toBe(true)
  await playlist.loadMore(request)
  expect(playlist).toMatchObject({ inited: true, hasFailed: false, list: [] })
})
