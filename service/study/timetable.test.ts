import { expect, test } from 'vitest'
import { DAY } from '../core/index.ts'
import { useService } from '../core/testing.ts'

const demo = useService()
const [CLOSED, OPEN, UPCOMING] = [1, 3, 4]

const view = async (account: string, id: number | string, more = {}) =>
  (await demo.as(account).get('/Course.Timetable/view', { id, ...more })).data
const ids = (rows: { id: number }[]) => rows.map(({ id }) => id)
/** Saves the first days of a timetable. */
const save = (account: string, pid: number, ...days: string[]) => {
  const items = days.map((numtext, day) => ({ numth: day + 1, numtext }))
  return demo.as(account).post('/Course.TimetableItem/add', { pid, items, clientid: 'c1' })
}

test('timetables in force come without names, the others from the index', async () => {
  const active = await view('teacher', 'active')
  expect(ids(active)).toEqual([CLOSED, OPEN])
  expect(Object.keys(active[0])).not.toContain('classname')
  expect(Object.keys(active[0])).not.toContain('memname')
  const { data } = await demo.as('teacher').get('/Course.Timetable/index', { id: '1,3', page: 1, limit: 20 })
  expect(data.rows).toMatchObject([{ id: UPCOMING, classname: '七年级1班', memname: '沈静怡' }])
  expect(ids(await view('teacher', 'active', { homework: 'active' }))).toEqual([1, 2, 3])

  demo.school.clock.advance(15 * DAY)
  expect(ids(await view('teacher', 'active'))).toEqual([OPEN, UPCOMING])
  demo.school.clock.advance(-60 * DAY)
  expect(await view('teacher', 'active')).toMatchObject([{ memname: '沈静怡' }, {}, {}])
  expect(await view('teacher', 'active', { homework: 'active' })).toEqual([])
})

test('a colleague changes only free periods and their own, and only while that is allowed', async () => {
  const [me, other] = [demo.member('teacher').mem_id, demo.member('colleague').mem_id]
  await save('admin', UPCOMING, `1,${me}|3,${other}|3,${other}`)
  const admin = await demo.connect('admin')
  await save('teacher', UPCOMING, `|||1,${me}|3,${other}`)
  const { items } = await view('admin', UPCOMING)
  expect(items[0].numtext).toBe(`|3,${other}|3,${other}|1,${me}|||`)
  expect(items.map(({ numth }: { numth: number }) => numth)).toEqual([1, 2, 3, 4, 5, 6, 7])
  expect(await admin.hears('server')).toMatchObject({
    _type: 'Course.TimetableItem',
    id: UPCOMING,
    clientid: 'c1',
  })

  expect((await save('teacher', CLOSED, '')).msg).toBe('不可编辑')
  expect((await save('student', OPEN, '')).msg).toBe('不可编辑')
})

test('nothing is stored for a colleague who was slower, not even on other days', async () => {
  const [me, other] = [demo.member('teacher').mem_id, demo.member('colleague').mem_id]
  await save('colleague', UPCOMING, '', `3,${other}`)
  expect((await save('teacher', UPCOMING, `1,${me}`, `1,${me}`)).msg).toBe('不可编辑其它人')
  const { items } = await view('admin', UPCOMING)
  expect(items).toMatchObject([{ numtext: '' }, { numtext: `3,${other}||||||` }, {}, {}, {}, {}, {}])
})

test('only the publisher changes, switches and deletes; creating takes the permission', async () => {
  const record = { ...(await view('teacher', OPEN)), ids: OPEN, title: '冬季' }
  const post = (account: string, action: string, more = {}) =>
    demo.as(account).post(`/Course.Timetable/${action}`, { ...record, ...more })
  for (const action of ['update', 'updateExt', 'delete', 'add', 'copy'])
    expect((await post('teacher', action)).status, action).toBe(400)
  expect((await post('admin', 'update', { nums: 8 })).msg).toBe('课程时间不能为空')

  const copy = await view('admin', (await post('admin', 'copy')).data)
  expect(copy).toMatchObject({ title: '冬季', status: 0, items: { 1: { numtext: record.items[1].numtext } } })
  await post('admin', 'updateExt')
  await post('admin', 'update', { items: [] })
  expect(await view('admin', OPEN)).toMatchObject({ title: '冬季', status: 0, items: record.items })
  await post('admin', 'delete')
  expect(await view('admin', OPEN)).toBeUndefined()
})
