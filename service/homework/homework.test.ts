/*
 * Tests homework from publishing to grading, through the same requests the app sends. The helpers
 * publish a task, hand in work and read lists as a given account, while `stored` and `demo.school`
 * look directly at the data behind them. The clock stands at nine in the morning, and the start,
 * end and answer times in the tests are chosen around that. Other tests cover rights, reminders,
 * changes of class, statistics and turned pictures.
 */
import { deflateSync, inflateSync } from 'node:zlib'
import { expect, it } from 'vitest'
import { useService, type Json } from '../core/testing.ts'

const demo = useService('2026-03-10 09:00')
/**
 * Two files, separated by a bar, each with its address and name separated by a comma.
 */
const PAGES = '/uploads/a.jpg,a.jpg|/uploads/b.jpg,b.jpg'
const MARKS = JSON.stringify([{ url: '/uploads/a.jpg', check: '/uploads/c.png', result: '/uploads/r.png' }])

const onTask = (account: string, action: string, fields: object) =>
  demo.as(account).post(`/Course.Homework/${action}`, fields)
const onWork = (account: string, action: string, fields: object) =>
  demo.as(account).post(`/Course.HomeworkStudent/${action}`, fields)
/**
 * A function, so the code is read from the demo data at the time of use and not once while the
 * module loads.
 */
const stuid = () => demo.member('student').uniquecode
/**
 * Reads the record itself, so a test can check values as they are stored and not as a response
 * shapes them.
 */
const stored = (id: number) => demo.school.homework.submissions.find((work) => work.id === id)

async function publish(fields: object = {}): Promise<number> {
  const classids = demo.member('student').classes[0].class_id
  // The window from 08:00 to 20:00 contains the clock's time, so work can be handed in unless a
  // test overrides it.
  const times = { starttime: '2026-03-10 08:00', endtime: '2026-03-10 20:00' }
  return (
    await onTask('teacher', 'add', {
      type: 1,
      title: '抄写',
      content: '抄写两遍',
      subjectid: 1,
      classids,
      ...times,
      ...fields,
    })
  ).data
}

/**
 * The work is always the student's, even if the parent's account sends it.
 */
const handIn = (homeworkid: number, account = 'student') =>
  onWork(account, 'submit', { homeworkid, stuid: stuid(), annexlist: PAGES })

async function listed(account: string, fields: object): Promise<Json> {
  return (await demo.as(account).get('/Course.Homework/index', { memcode: stuid(), limit: 50, ...fields }))
    .data
}

it('work goes from handing in over a return to a grade, and each side hears of the other', async () => {
  const [teacher, parent] = [await demo.connect('teacher'), await demo.connect('parent')]
  const task = await publish()
  // The tabs differ only in the list of states they ask for, so a task is looked up in each list
  // by its id.
  const isOnTab = async (status: string) =>
    (await listed('parent', { status })).rows.some(({ id }: Json) => id === task)
  // Before handing in, the task shows up under "1,3,4" only; afterwards under "1,3" only.
  expect([await isOnTab('1,3,4'), await isOnTab('1,3')]).toEqual([true, false])
  const { data: id } = await handIn(task, 'parent')
  expect([await isOnTab('1,3,4'), await isOnTab('1,3')]).toEqual([false, true])

  await onWork('teacher', 'repulse', { id, repulse: '漏了一句' })
  // The link in the notice carries the id of the task, not that of the returned work.
  expect(await parent.hears('notice')).toMatchObject({
    content: expect.stringContaining(`${demo.member('student').name}的作业「抄写」：漏了一句`),
    query: `msgid=${task}&memcode=${stuid()}`,
  })
  // Marks may still be added to returned work, which stays in state 2 without a level. A level,
  // however, is refused until the student has revised it.
  await onWork('teacher', 'check', { id, checkes: MARKS })
  expect(stored(id)).toMatchObject({ status: 2, level: null, checkes: MARKS })
  expect((await onWork('teacher', 'check', { id, level: 3 })).msg).toBe('作业已打回，请等待学生订正')
  expect((await onWork('student', 'withdraw', { id })).status).not.toBe(200)

  await onWork('student', 'revise', { id, annexlist1: '/uploads/d.jpg' })
  // Level 0 is a real grade and must not be treated as missing. The false `checker` in the request
  // is ignored in favour of the account that sent it, and the earlier marks stay because the
  // request does not mention them.
  await onWork('colleague', 'check', { id, level: 0, reviewlist: '/uploads/e.jpg', checker: 'usr0' })
  expect(stored(id)).toMatchObject({
    status: 4,
    repulse: '',
    level: 0,
    checkes: MARKS,
    checker: demo.member('colleague').uniquecode,
  })
  // An explicit null clears the marks, while `reviewlist`, which is not sent, keeps its value.
  await onWork('teacher', 'check', { id, level: 2, checkes: null })
  expect(stored(id)).toMatchObject({ checkes: '', reviewlist: '/uploads/e.jpg' })

  // Events without an action are dropped, so that just the names of the actions are compared.
  const actions = async (device: typeof teacher) =>
    (await device.heard('server')).flatMap(({ action }) => action ?? [])
  expect(await actions(teacher)).toEqual(['submit', 'revise'])
  // Three checks succeeded: the marks and the two grades. The refused one in between sent nothing.
  expect(await actions(parent)).toEqual(['add', 'repulse', 'check', 'check', 'check'])
})

it('rights come from the token, whatever codes a request carries', async () => {
  const task = await publish()
  const { data: id } = await handIn(task)
  const code = demo.member('teacher').uniquecode
  // Most of these requests name a code that would have the right, such as the teacher's as
  // `sender` or `checker`. They must fail all the same, because the account behind the token lacks
  // it.
  const refused = [
    await onTask('colleague', 'update', { id: task, title: '改', sender: code }),
    await onTask('colleague', 'delete', { ids: task, memcode: code }),
    await onTask('student', 'add', { sender: code }),
    await onWork('office', 'check', { id, level: 3, checker: code }),
    await onWork('student', 'check', { id, level: 3, checker: code }),
    await onWork('teacher', 'withdraw', { id, stuid: stuid() }),
    await demo
      .as('student')
      .get('/Course.HomeworkStudent/index', { homeworkid: task, classid: stored(id)?.classid }),
    await demo.as('colleague').get('/Course.Homework/schoolStat'),
  ]
  // Filtering for successes means that a failing test shows exactly which request got through.
  expect(refused.filter(({ status }) => Number(status) === 200)).toEqual([])
})

// At 09:00 an end at 08:30 has passed, so only `delay` still allows handing in. A start at 10:00
// has not come yet.
it.each([
  [{ endtime: '2026-03-10 08:30' }, '已过截止时间,不支持补交'],
  [{ endtime: '2026-03-10 08:30', delay: 1 }, '提交成功'],
  [{ starttime: '2026-03-10 10:00' }, '未开始!'],
])('handing in a task with %o: %s', async (fields, msg) => {
  expect((await handIn(await publish(fields))).msg).toBe(msg)
})

// The three expected values are what the family sees before handing in, after handing in and after
// grading. With flag 0 the answer appears after grading, with 1 after handing in, and with 2 from
// `answertime` on, whatever the state of the work. An `answertime` equal to the current time
// already counts as reached.
it.each([
  [{ answerflag: 0 }, ['', '', '见附页']],
  [{ answerflag: 1 }, ['', '见附页', '见附页']],
  [{ answerflag: 2, answertime: '2026-03-10 10:00' }, ['', '', '']],
  [{ answerflag: 2, answertime: '2026-03-10 09:00' }, ['见附页', '见附页', '见附页']],
])('a task with %o gives a family its answer when it is due', async (fields, seen) => {
  const id = await publish({ ...fields, answer: '见附页' })
  const row = async (account: string) =>
    (await listed(account, {})).rows.find((task: Json) => task.id === id) as Json
  // Evaluated before the work is handed in, so this is the first of the three moments.
  const answers = [(await row('parent')).answer]
  const { data: work, answer } = await handIn(id)
  answers.push((await row('student')).answer)
  await onWork('teacher', 'check', { id: work, level: 3 })
  const view = await demo
    .as('student')
    .get('/Course.HomeworkStudent/view', { homeworkid: id, stuid: stuid() })
  expect([...answers, view.data.answer]).toEqual(seen)
  // The response to handing in already follows the same rule as the list. `hasanswer` is 1 even
  // while the answer itself is held back, and the teacher sees the answer in each case.
  expect([answer, (await row('student')).hasanswer, (await row('teacher')).answer]).toEqual([
    seen[1],
    1,
    '见附页',
  ])
})

it('a class that leaves a task hides its works, and brings them back', async () => {
  const own = demo.member('student').classes[0].class_id
  const other = demo.member('teacher').classes.find(({ class_id }) => class_id !== own)!.class_id
  // The task starts with both classes, but only the student's own class has work for it.
  const id = await publish({ classids: `${own},${other}` })
  await handIn(id)
  // Changes the classes of the task and returns the counts by class that the teacher then sees.
  const countsAfter = async (classids: string) => {
    await onTask('teacher', 'update', { id, classids })
    return (await listed('teacher', {})).rows.find((task: Json) => task.id === id).student
  }
  expect(await countsAfter(`${other}`)).toEqual([])
  // The same count returns without handing in again, so the update must not delete the works of a
  // class that leaves.
  expect(await countsAfter(`${own},${other}`)).toEqual([{ classid: own, status: 1, total: 1 }])
})

it.each([
  ['is handed in', (id: number) => handIn(id)],
  ['ends', (id: number) => onTask('teacher', 'setend', { id, status: 1 })],
  ['is deleted', (id: number) => onTask('teacher', 'delete', { ids: id })],
])('a reminder waits until the work %s, unless it was dismissed', async (_when, happens) => {
  const id = await publish()
  // Narrows the waiting messages to this task and student, so other messages in the demo data do
  // not matter.
  const pending = async (account: string) =>
    (await demo.pending(account)).filter(({ query }) => query === `msgid=${id}&memcode=${stuid()}`)
  await onTask('teacher', 'remind', { id, stuid: stuid() })
  const [reminder] = await pending('parent')
  expect(await pending('student')).toHaveLength(1)
  // Only the parent dismisses the reminder. The student's copy is the one that must disappear
  // through the event.
  await demo.as('parent').post('/Message/update', { id: reminder.id, reader: 1 })
  expect(await pending('parent')).toEqual([])
  await happens(id)
  expect(await pending('student')).toEqual([])
})

it('a student in two classes of a task is reminded once', async () => {
  const student = demo.member('student')
  const [own] = student.classes
  const other = demo.member('teacher').classes.find(({ class_id }) => class_id !== own.class_id)!
  // Both classes receive the task, so going through them class by class finds this student twice.
  // The message must still count one student.
  student.classes.push({ ...own, class_id: other.class_id, fromid: other.fromid })
  const id = await publish({ classids: `${own.class_id},${other.class_id}` })
  expect((await onTask('teacher', 'remind', { id, stuid: stuid() })).msg).toBe('已提醒1名学生')
})

// Late work is accepted with `delay`, so a reminder still makes sense after the end. Without it,
// the reminder is refused.
it.each([
  [{ endtime: '2026-03-10 08:30' }, '已过截止时间，发布人修改后才能提醒'],
  [{ endtime: '2026-03-10 08:30', delay: 1 }, '已提醒1名学生'],
])('reminding students of a task with %o: %s', async (fields, msg) => {
  expect((await onTask('teacher', 'remind', { id: await publish(fields), stuid: stuid() })).msg).toBe(msg)
})

it('nobody is reminded of work that was handed in since, nor of a finished task', async () => {
  const id = await publish()
  const remind = async () => (await onTask('teacher', 'remind', { id, stuid: stuid() })).msg
  // Handing in removes the only student who was asked for, so nobody is left to remind.
  await handIn(id)
  expect(await remind()).toBe('没有可以提醒的学生')
  // Ending the task changes the reason given, which shows that this state is checked before the
  // students are.
  await onTask('teacher', 'setend', { id, status: 1 })
  expect(await remind()).toBe('任务已完成，发布人重置后才能提醒')
})

it('a reminder links to the task and its tab, until the task is deleted', async () => {
  const id = await publish()
  await onTask('teacher', 'remind', { id, stuid: stuid() })
  // One reminder is written for the student and one for the parent, both with the same link.
  const receivers = demo.school.notices
    .filter(({ query }) => query === `msgid=${id}&memcode=${stuid()}`)
    .map(({ receive }) => receive)
  expect(receivers).toEqual(expect.arrayContaining([stuid(), demo.member('parent').uniquecode]))
  await handIn(id)
  // The tabs are numbered 0, 1 and 2. After handing in, the task is on the one with the states
  // "1,3", so the expected `msgidstatus` is 1.
  const link = { msgid: id, tabs: ['1,3,4', '1,3', '4'].map((status, value) => ({ value, status })) }
  expect(await listed('student', link)).toMatchObject({ msgidable: 1, msgidstatus: 1 })
  await onTask('teacher', 'delete', { ids: id })
  // The old link no longer opens anything once the task is gone.
  expect(await listed('student', link)).toMatchObject({ msgidable: 0 })
})

it('an end date includes its day, and a synced task says so', async () => {
  const homeworkid = await publish()
  // Both limits are the same day. The task starts at 08:00, so it would be missed if the end date
  // meant midnight at the start of that day.
  const day = { title: '抄写', start_time_start: '2026-03-10', start_time_end: '2026-03-10' }
  const { evaluate } = await listed('teacher', day)
  // The list names the evaluation item to use, and the record created for it must then appear as
  // `resourceid` of the task.
  const { data } = await demo.as('teacher').post('/Electronic.EvaluateResource/add', { evaluate, homeworkid })
  expect((await listed('teacher', day)).rows[0]).toMatchObject({ id: homeworkid, resourceid: data })
})

it('the statistics name every publisher, whatever the limit', async () => {
  const { data } = await demo
    .as('admin')
    .get('/Course.Homework/schoolStat', { limit: 1, timeflag: 'semester' })
  // The totals by teacher must add up to the general ones. If the limit of 1 cut the teachers off,
  // the first sum would be smaller.
  const sum = (rows: Json[]) => rows.reduce((all, { total }) => all + total, 0)
  expect(data.teach.length).toBeGreaterThan(1)
  expect(sum(data.teach)).toBe(sum(data.stat))
})

// The second pixel has the value 2. It ends up on top for 90 and at the bottom for -90, and each
// row of the result starts with a filter byte of 0.
it.each([
  ['90', [0, 2, 2, 2, 0, 1, 1, 1]],
  ['-90', [0, 1, 1, 1, 0, 2, 2, 2]],
])('a picture uploaded with deg %s is turned back', async (deg, rows) => {
  // Builds a PNG chunk: length, name, data and four bytes for the checksum, which are left at
  // zero. The length is written into a single byte, so the data must stay below 256 bytes.
  const chunk = (name: string, bytes: Buffer) =>
    Buffer.concat([Buffer.from([0, 0, 0, bytes.length]), Buffer.from(name), bytes, Buffer.alloc(4)])
  // A picture of two pixels. The second one is stored as its difference from the first.
  const header = chunk('IHDR', Buffer.from([0, 0, 0, 2, 0, 0, 0, 1, 8, 2, 0, 0, 0]))
  // The compressed bytes are the filter that stores differences from the pixel to the left, the
  // first pixel 1, 1, 1 and a difference of 1, 1, 1, which makes the second pixel 2, 2, 2.
  const png = Buffer.concat([
    Buffer.alloc(8),
    header,
    chunk('IDAT', deflateSync(Buffer.from([1, 1, 1, 1, 1, 1, 1]))),
  ])
  const upright = demo.school.files.read((await demo.as('teacher').upload('a.png', png, { deg })).url)!
  // The picture was two wide and one high, and turning swaps the two. In a PNG, width and height
  // are at bytes 16 and 20.
  expect([upright.readUInt32BE(16), upright.readUInt32BE(20)]).toEqual([1, 2])
  // The compressed data begins at 41, after 8 bytes of signature, 25 of header chunk and 8 of
  // length and name. The last 16 bytes are its checksum and the 12 of the end chunk.
  expect([...inflateSync(upright.subarray(41, -16))]).toEqual(rows)
})

it('after a change of class, a student keeps what was handed in, and hands in to the new one', async () => {
  // These two go only to the class that the student will leave, while `early` and `late` also go
  // to class 15.
  const [done, open] = [await publish(), await publish()]
  const student = demo.member('student')
  const [place] = student.classes
  const classids = `${place.class_id},15`
  const [early, late] = [await publish({ classids }), await publish({ classids })]
  // Opening the task creates the record before the move. Handing in later must reuse it, which is
  // why its id is kept.
  const { data: id } = await onWork('student', 'look', { homeworkid: late, stuid: stuid() })
  for (const task of [done, early]) await handIn(task)
  student.classes = [{ ...place, class_id: 15 }]
  await handIn(late)
  // The same record now belongs to the new class.
  expect(stored(id)).toMatchObject({ classid: 15, status: 1 })
  const ids = (await listed('parent', { classid: 15 })).rows.map(({ id }: Json) => id)
  // Work that was handed in stays visible after the move, but a task of the old class that was
  // left open does not.
  expect([ids.includes(done), ids.includes(open)]).toEqual([true, false])
  const view = (homeworkid: number) =>
    demo.as('parent').get('/Course.HomeworkStudent/view', { homeworkid, stuid: stuid() })
  expect((await view(done)).data).toMatchObject({ annexlist: PAGES, classname: '七年级1班' })
  // The new class has this task too, but work handed in before the move remains with the old
  // class.
  expect((await view(early)).data).toMatchObject({ classid: place.class_id, classname: '七年级1班' })
  expect((await view(open)).msg).toBe('这不是本班的任务')
})

it('a grade’s task goes with the classes that had it when they move up', async () => {
  const id = await publish({ type: 2, classids: '', gradeid: '8' })
  // Starts at 19:00, so it has not begun when the classes move up. This decides how its classes
  // are treated below.
  const upcoming = await publish({ type: 2, classids: '', gradeid: '8', starttime: '2026-03-10 19:00' })
  await handIn(id)
  const moveUp = (classid: number, grade_id: number) =>
    demo
      .as('admin')
      .post('/Unit.SchoolClass/add', { id: classid, grade_id, year: '2026-2027', class_name: 9 })
  const { class_id } = demo.member('student').classes[0]
  const younger = demo.school.classes.find(({ grade_id }) => grade_id === 7)!
  for (const one of [younger, demo.school.classes.find((row) => row.id === class_id)!])
    Object.assign(one, { masterid: demo.member('admin').mem_id })
  // The student's class leaves grade 8 before the younger one enters it, so the two are not in
  // that grade together.
  for (const [classid, grade] of [
    [class_id, 9],
    [younger.id, 8],
  ])
    expect((await moveUp(classid, grade)).msg).toBe('修改成功')

  const row = async (account: string) =>
    (await listed(account, {})).rows.find((task: Json) => task.id === id) as Json
  for (const account of ['teacher', 'parent']) {
    const { classids, gradeid, gradename } = await row(account)
    // The task had begun, so it keeps classes 14 and 15 and the name of the grade at that time,
    // although class 14 is now in grade 9.
    expect([classids, gradeid, gradename]).toEqual(['14,15', '8', '七年级'])
  }
  expect((await row('teacher')).student).toEqual([{ classid: class_id, status: 1, total: 1 }])
  const view = await demo.as('parent').get('/Course.HomeworkStudent/view', { homeworkid: id, stuid: stuid() })
  expect(view.data.annexlist).toBe(PAGES)

  // Sends a `classids` that must have no effect, because the task is addressed to a grade.
  const classesAfterEdit = async (task: number) => {
    await onTask('teacher', 'update', { id: task, content: '默写两遍', gradeid: '8', classids: '1' })
    return demo.school.homework.tasks.find((one) => one.id === task)?.gradeclasses
  }
  // An edit leaves the classes of the task that has begun as they were. The upcoming one gets
  // those now in grade 8: class 15, which did not move, and the younger class.
  expect(await classesAfterEdit(id)).toBe('14,15')
  expect(await classesAfterEdit(upcoming)).toBe([15, younger.id].join(','))
})
