import { beforeEach, expect, test, vi } from 'vitest'
import { $uStore } from '@/store'
import type { Lesson } from './record'
import { WatchRecords } from './watching'

const { lessonLookAdd: add, lessonLookUpdate: update } = vi.hoisted(() => ({
  lessonLookAdd: vi.fn(),
  lessonLookUpdate: vi.fn(),
}))
vi.mock('@/lib/api', () => ({ api: { lessonLookAdd: add, lessonLookUpdate: update } }))

const report = (looktime: number) => ({ lesson_id: 1, looktime, total: 12, memcode: 'stu1' })

function watchFirst(list: Lesson[] = [{ id: 1 }, { id: 2 }]) {
  const records = new WatchRecords(() => list)
  records.start(list[0])
  return { records, list }
}

beforeEach(() => {
  add.mockReset().mockResolvedValue({ status: 200, data: 70 })
  update.mockReset()
  $uStore('vuex_user.userInfo', { uniquecode: 'stu1' })
})

test('adds one record past three seconds, and the latest position follows its reply', async () => {
  const { records, list } = watchFirst()
  records.advance(3, 11.5)
  expect(add).not.toHaveBeenCalled()
  records.advance(3.1, 11.5)
  records.advance(6, 11.5)
  records.report()
  records.advance(9.2, 11.5)
  records.start(list[1])
  await vi.waitFor(() => expect(update.mock.calls).toEqual([[{ id: 70, ...report(10) }]]))
  expect(add.mock.calls).toEqual([[report(4)]])
  expect(list[0]).toMatchObject({ lookid: 70, looknum: 1 })
})

test('adds again after a failed first report', async () => {
  add.mockResolvedValueOnce({})
  const { records, list } = watchFirst()
  for (const position of [4, 5]) records.advance(position, 12)
  records.start(list[1])
  await vi.waitFor(() => expect(add.mock.calls).toEqual([[report(4)], [report(5)]]))
})

test('only updates the record of a history row, and sends nothing for a lesson that never ran', () => {
  const { records, list } = watchFirst([
    { id: 2, lesson_id: 1, lookid: 2 },
    { id: 1, lesson_id: 2 },
  ])
  records.advance(5, 12)
  records.start(list[0])
  expect(update).not.toHaveBeenCalled()
  records.start(list[1])
  records.start(list[0])
  expect([add.mock.calls, update.mock.calls]).toEqual([[], [[{ id: 2, ...report(5) }]]])
})
