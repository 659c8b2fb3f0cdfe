// @vitest-environment node
import { expect, it } from 'vitest'
import { MINUTE } from '../core/index.ts'
import { useService, type Json } from '../core/testing.ts'

const demo = useService()
/**
 * Here `draft: 1` is a lesson meant for publication and `draft: 0` one that stays a draft.
 */
const CLIP = {
  video: '/uploads/video/sun.mp4',
  description: '日出的成因',
  subject_id: 12,
  label: '物理',
  draft: 1,
}

/**
 * Returns the whole answer, so that tests can check `status` as well as `data`; `get` below
 * returns only the data.
 */
const post = (account: string, path: string, fields: object) =>
  demo.as(account).post(`/Course.${path}`, fields)
const get = async (account: string, path: string, params = {}) =>
  (await demo.as(account).get(`/Course.${path}`, params)).data
const idsOf = ({ rows }: Json) => rows.map(({ id }: Json) => id)
/**
 * The view operation accepts the caller's own member code in place of an author id.
 */
const ownRecord = (account: string) => get(account, 'Lecturer/view', { id: demo.member(account).uniquecode })
const isInFeed = async (id: number) => idsOf(await get('', 'Lesson/index')).includes(id)

it('serves the feed without a sign-in, by channel and by word', async () => {
  const feed = await get('', 'Lesson/index', { page: 1, limit: 12, subject_id: -2 })
  expect([feed.rows.length, feed.total, feed.subjectes.length]).toEqual([12, 27, 4])
  expect((await get('', 'Lesson/index', { subject_id: 2 })).total).toBe(8)
  // This channel depends on the member: it is empty without a sign-in but has six lessons for the
  // teacher.
  expect((await get('', 'Lesson/index', { subject_id: -1 })).total).toBe(0)
  expect((await get('teacher', 'Lesson/index', { subject_id: -1 })).total).toBe(6)
  expect((await get('', 'Lesson/index', { searchtxt: '方法' })).total).toBeGreaterThan(10)
})

it('reviews a lesson for a minute, again for a new video, and never a draft', async () => {
  // The `status` sent along must not publish the lesson, which the feed check below confirms.
  const { data: id } = await post('teacher', 'Lesson/add', { ...CLIP, status: 3 })
  const { data: draft } = await post('teacher', 'Lesson/add', { ...CLIP, draft: 0 })
  expect(await isInFeed(id)).toBe(false)
  expect(idsOf(await get('teacher', 'Lesson/auditlist'))).toContain(id)
  // Reviews follow the school's clock, so moving it forward replaces a real wait.
  demo.school.clock.advance(MINUTE)
  expect([await isInFeed(id), await isInFeed(draft)]).toEqual([true, false])

  // A new description leaves the lesson published, while a new video takes it out of the feed
  // again.
  await post('teacher', 'Lesson/update', { id, description: '日出' })
  expect(await isInFeed(id)).toBe(true)
  await post('teacher', 'Lesson/update', { id, video: '/uploads/video/pendulum.mp4', status: 3 })
  expect(await isInFeed(id)).toBe(false)
})

it('grants the appeals of a rejected lesson and of a suspended author', async () => {
  const { id } = demo.school.lessons.lessons.find(({ status }) => status === 2)!
  // The second appeal arrives while the first is still under review, and has to be accepted too.
  for (const appeal of ['已更改', '已更改配音'])
    expect((await post('teacher', 'Lesson/appeal', { id, appeal })).status).toBe(200)
  // The `status` sent along must not lift the suspension: adding a lesson still fails until the
  // minute has passed.
  await post('office', 'Lecturer/appeal', { id: (await ownRecord('office')).id, status: 3 })
  expect((await post('office', 'Lesson/add', CLIP)).status).toBe(400)
  demo.school.clock.advance(MINUTE)
  expect(await isInFeed(id)).toBe(true)
  expect((await post('office', 'Lesson/add', CLIP)).status).toBe(200)
})

it('takes owners from the token', async () => {
  const memcode = demo.member('teacher').uniquecode
  // A deep copy, because the operations change the records in place and a mere reference would
  // always compare equal.
  const before = structuredClone(demo.school.lessons)
  // The leader names the teacher's records and member code. Both `id` and `ids` are sent, so one
  // set of fields suits all these paths, and the path is the message that identifies a failing
  // one.
  for (const path of [
    'Lesson/update',
    'Lesson/delete',
    'Lesson/updateExt',
    'Lecturer/update',
    'LessonCollect/delete',
    'LessonLook/delete',
  ])
    expect((await post('leader', path, { id: 1, ids: 1, memcode, nick: '某人' })).status, path).toBe(400)
  // The status isn't checked here; the comparison below shows that the teacher's searches are
  // still there.
  await post('leader', 'LessonSearch/delete', { ids: 1, memcode })
  expect(demo.school.lessons).toEqual(before)

  const { id } = await ownRecord('student')
  expect((await post('student', 'Lecturer/appeal', { id })).status).toBe(400)
  // Naming the teacher as owner doesn't help a student to add a lesson.
  expect((await post('student', 'Lesson/add', { ...CLIP, memcode })).status).toBe(400)
})

it('keeps one favourite and one watch record a member and lesson', async () => {
  const { looknum } = demo.school.lessons.lessons.find(({ id }) => id === 5)!
  // Counted beforehand, since the lesson may already have favourites from other members.
  const collectnum = demo.school.lessons.favourites.filter(({ lesson_id }) => lesson_id === 5).length
  // Both rounds concern the same lesson, so the counts may rise by just one, and the later
  // `looktime` of 9 has to replace 4.
  for (const looktime of [4, 9]) {
    await post('parent', 'LessonCollect/add', { lesson_id: 5 })
    await post('parent', 'LessonLook/add', { lesson_id: 5, looktime, total: 12 })
  }
  const [favourites, history] = [
    await get('parent', 'LessonCollect/index'),
    await get('parent', 'LessonLook/index'),
  ]
  // Each list has to give the ids of both records, so the id from one list is checked in the rows
  // of the other.
  const row = { lesson_id: 5, collectid: favourites.rows[0].id, lookid: history.rows[0].id, lectureid: 1 }
  expect(favourites.rows).toMatchObject([{ ...row, collectnum: collectnum + 1, looknum: looknum + 1 }])
  expect(history.rows).toMatchObject([row])
  expect(demo.school.lessons.looks[0]).toMatchObject({ looktime: 9 })
})

it('keeps follows in the author record of a parent too', async () => {
  // The repeated 2 must neither be added again nor move, which gives `2,1`.
  for (const id of [2, 1, 2]) await post('parent', 'Lecturer/focus', { id })
  const own = await ownRecord('parent')
  expect(own.focus).toBe('2,1')
  expect(await get('parent', 'Lecturer/view', { id: 1 })).toMatchObject({
    focusid: own.id,
    focusnum: 1,
    focus: '',
  })
  expect((await post('parent', 'Lecturer/cancelFocus', { id: 2 })).data).toBe('1')
  // The gate's author record isn't active, so it can't be followed.
  expect((await post('parent', 'Lecturer/focus', { id: (await ownRecord('gate')).id })).status).toBe(400)
})

it('remembers a search once, and forgets it by text, by id or with all', async () => {
  const history = () => get('student', 'LessonSearch/index')
  // Loading a second page repeats the search text, which must not add a second entry to the six
  // already there.
  for (const page of [1, 2]) await get('student', 'Lesson/index', { searchtxt: '光,影', page })
  expect((await history()).total).toBe(7)
  // The text contains a comma, so it has to be matched as a whole and not just as a list of ids.
  await post('student', 'LessonSearch/delete', { ids: '光,影' })
  await post('student', 'LessonSearch/delete', { ids: 2 })
  expect(idsOf(await history())).toEqual([1, 3, 4, 5, 6])
  await post('student', 'LessonSearch/delete', { ids: 'all' })
  // Deleting all concerns only the caller's searches: the parent keeps six.
  expect([(await history()).total, (await get('parent', 'LessonSearch/index')).total]).toEqual([0, 6])
})
