import { expect, test, vi } from 'vitest'
import { $uStore } from '@/store'
import { toggleFavourite } from './marks'

const { remove } = vi.hoisted(() => ({ remove: vi.fn() }))
vi.mock('@/lib/api', () => ({ api: { lessonCollectDelete: remove } }))

test('a favourite whose removal got no reply is gone if the next try is refused, and not otherwise', async () => {
  $uStore('vuex_user.userInfo', { uniquecode: 'stu1' })
  const refusal = { status: 400, msg: '收藏不存在' }
  const toggle = () => toggleFavourite({ id: 1, memcode: 'usr1', collectid: 7 })
  // Neither a failure of the service in between nor a double tap may forget the lost reply.
  for (const reply of [refusal, { isLost: true }, { status: 500 }]) {
    remove.mockResolvedValueOnce(reply)
    expect(await toggle()).toBeUndefined()
  }
  remove.mockResolvedValue(refusal)
  expect(await Promise.all([toggle(), toggle()])).toEqual([{ lessonid: 1, collectid: 0 }, undefined])
})
