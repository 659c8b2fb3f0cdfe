/*
 * Checks through requests and live connections who can read, write and hear of the boards'
 * articles, how searching works, and what a class and its terminal receive. The accounts, ids and
 * titles come from the seeded school, so the expected lists change with that data. Refusals are
 * checked by status or message.
 */
import { expect, test } from 'vitest'
import { useService } from '../core/testing.ts'

/**
 * The class test below asks for the lessons of this same day.
 */
const demo = useService('2026-05-20 10:00')

/**
 * Type 31 belongs to the Notice board. Another board refuses it, which the test of adding uses for
 * Safety, while Check gets type 51 instead.
 */
const WRITTEN = { title: '周五开放日', content: '<p>欢迎参加</p>', type_id: 31 }

/**
 * An empty account stands for a visitor who isn't signed in. `params` comes last, so that a test
 * can ask for another school than 101.
 */
const index = (board: string, account = '', params = {}) =>
  demo.as(account).get(`/Electronic.${board}/index`, { schoolid: 101, ...params })
const titles = async (...asked: Parameters<typeof index>): Promise<string[]> =>
  (await index(...asked)).data.rows.map(({ title }: { title: string }) => title)

test('each board opens to those whom it is for', async () => {
  const open = await titles('Notice')
  expect(open).toContain('家长开放日邀请函')
  expect(open).not.toContain('教职工例会调整')
  expect(await titles('Notice', 'teacher')).toContain('教职工例会调整')
  // A parent, and the newcomer further down, get exactly the public list: signing in alone adds
  // nothing.
  expect(await titles('Notice', 'parent')).toEqual(open)
  expect(await titles('Notice', 'teacher', { schoolid: 102 })).toEqual([])
  expect(await titles('Notice', 'newcomer')).toEqual(open)
  expect(await titles('Circle')).toHaveLength(4)
  // The last two ask for single articles by id. They show that `view` also refuses what the caller
  // can't read, not just that the index leaves it out.
  const refused = [
    index('Check', 'parent'),
    index('Safety', 'student'),
    index('Check', 'newcomer'),
    index('BureauNotice', 'teacher'),
    demo.as().get('/Electronic.Notice/view', { id: 501 }),
    demo.as('parent').get('/Electronic.Check/view', { id: 601 }),
  ]
  expect((await Promise.all(refused)).map(({ status }) => status)).toEqual([400, 400, 400, 400, 400, 400])
  // Without signing in, a closed board answers 102; a signed-in account without the right to read
  // gets 400 as above.
  expect((await index('Check')).status).toBe('102')
  expect((await index('BureauNotice', 'bureau2')).data).toMatchObject({ total: 6, types: { length: 3 } })
})

// After the parameters, each row lists the expected titles. toEqual compares their order too, so
// the calendar row also proves that the newest comes first.
test.each([
  [{ yearmonth: '2025-11' }, '秋季运动会圆满落幕'],
  [{ title: '读书节' }, '校园读书节活动方案'],
  [{ typeid: 34, typegroup: 1 }, '5月行事历', '4月行事历', '3月行事历', '2月行事历'],
])('searching %o', async (params, ...found) =>
  expect(await titles('Notice', 'teacher', params)).toEqual(found),
)

test('adding takes the node, changing the author, and readers hear of it', async () => {
  // Both connect before anything is published, because they are to hear the announcements as they
  // are sent.
  const [parent, teacher] = [await demo.connect('parent'), await demo.connect('teacher')]
  const admin = demo.as('admin')
  expect((await demo.as('teacher').post('/Electronic.Notice/add', WRITTEN)).msg).toBe('没有发布权限')
  expect((await admin.post('/Electronic.Safety/add', WRITTEN)).msg).toBe('类型不能为空')
  const { data: check } = await admin.post('/Electronic.Check/add', { ...WRITTEN, type_id: 51 })
  const { data: id } = await admin.post('/Electronic.Notice/add', { ...WRITTEN, attach: '/a.pdf,名单.pdf' })
  // toMatchObject also compares the length of an array. The parent's single entry therefore proves
  // that the check published just before wasn't announced to families, while the teacher hears
  // both in order.
  expect(await parent.heard('server')).toMatchObject([{ type: 'Notice', id }])
  expect(await teacher.heard('server')).toMatchObject([{ type: 'Check', id: check }, { type: 'Notice' }])

  // The office is refused because admin wrote the notice; being on the staff of the school isn't
  // enough to change it.
  expect((await demo.as('office').post('/Electronic.Notice/update', { ...WRITTEN, id })).status).toBe(400)
  expect((await demo.as('office').post('/Electronic.Notice/delete', { ids: id })).status).toBe(400)
  // An empty `attach` removes the files that were added with the notice. Leaving the field out
  // would keep them.
  await admin.post('/Electronic.Notice/update', { ...WRITTEN, id, attach: '', upfrom: 41 })
  expect((await demo.as().get('/Electronic.Notice/view', { id })).data).toMatchObject({
    attach: '',
    upfrom: 41,
  })
  await admin.post('/Electronic.Notice/delete', { ids: id })
  expect(await titles('Notice')).not.toContain(WRITTEN.title)
})

// Each row adds readers to the one before. The parent is asked every time and never expected,
// since a bureau's notice is for employees.
test.each([
  [0, []],
  [1, ['leader', 'bureau2']],
  [2, ['leader', 'bureau2', 'teacher']],
])('a bureau notice of scope %i reaches %o', async (scope, readers) => {
  const { data: id } = await demo
    .as('bureau')
    .post('/Electronic.BureauNotice/add', { ...WRITTEN, depart: 52, scope })
  const reached = []
  // The notice is read through the school's own Notice board, where notices from above are mixed
  // in. A refused request doesn't carry the department's name, so the account isn't counted.
  // Asking one by one keeps `reached` in the order that toEqual expects.
  for (const account of ['leader', 'bureau2', 'teacher', 'parent'])
    if ((await demo.as(account).get('/Electronic.Notice/view', { id })).data?.departname === '人事科')
      reached.push(account)
  expect(reached).toEqual(readers)
})

test('a class’s day holds what was published for it and that day', async () => {
  const day = async (path: string, params = {}) =>
    (await demo.as('teacher').get(path, { classid: 14, gradeid: 8, date: '2026-05-20', ...params })).data.rows
  expect(await day('/Electronic.ClassNotice/index')).toHaveLength(4)
  expect(await day('/Electronic.ClassNotice/index', { classid: 11, gradeid: 4 })).toMatchObject([{ type: 2 }])
  const lessons: { subject_id: number }[] = await day('/Course.PlanRes/prepare', { resgroup: '1,3' })
  // Several lessons can share a subject, so sets are compared: what counts is which subjects
  // occur, not how often.
  expect(new Set(lessons.map(({ subject_id }) => subject_id))).toEqual(new Set([1, 2, 3]))
  expect(await day('/Course.PlanRes/prepare', { date: '2026-07-01' })).toEqual([])
})

test('a terminal that got a class with its password answers to the class’s code', async () => {
  const [teacher, terminal] = [await demo.connect('teacher'), await demo.connect()]
  const { id: classid, fromid, tmppwd } = demo.school.classes[3]
  const command = (mid: string, data: object) => teacher.send('cmd', { mid, type: 'cmdMessage', data })
  // The wrong password must leave the class without a terminal. The first `online` question, sent
  // between the two commands, catches that state as an empty string.
  command(terminal.id, { classid, tmppwd: 'wrong' })
  teacher.send('online', fromid)
  command(terminal.id, { classid, tmppwd })
  teacher.send('online', fromid)
  expect([await teacher.hears('online'), await teacher.hears('online', 2)]).toEqual([
    { [fromid]: '' },
    { [fromid]: [terminal.id] },
  ])
  command(fromid, { type: 'file' })
  // This is the third command the terminal hears, since both attempts with a password were
  // delivered to it as well. It was sent to the class's code, not to the terminal's id.
  expect(await terminal.hears('cmdMessage', 3)).toEqual({ type: 'file' })
})
