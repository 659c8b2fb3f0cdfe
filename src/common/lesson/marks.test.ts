import { expect, test, vi } from 'vitest'
import { $uStore } from '@/store'
import { toggleFavourite } from './marks'

const { remove } = vi.hoisted(() => ({ remove: vi.fn() }))
vi.mock('@/lib/api', () => ({ api: { lessonCollectDelete: remove } }))

test('a favourite whose removal got no reply is gone if the next try is refused, and not otherwise', async () => {
  $uStore('vuex_user.userInfo', { uniquecode: 'stu1' })
  const refusal = { status: 400, msg: '收藏不存在' }
  const toggle = () => toggleFavourite({ id: 1, memcode: 'usr1', collectid: 7 })
  remove.mockResolvedValueOnce(refusal).mockResolvedValueOnce({ isLost: true }).mockResolvedValue(refusal)
  expect(await toggle()).toBeUndefined()
  expect(await toggle()).toBeUndefined()
  expect(await toggle()).toEqual({ lessonid: 1, collectid: 0 })
})
