/*
 * Tests the office operations through requests made as different accounts, and looks into the
 * stored tables where an answer wouldn't show the effect. The small helpers send a task step, read
 * a task board, or find an account's latest letter and its manager row. Most of the tests follow a
 * task from publishing through handing in to finishing, stopping or changing; the rest cover the
 * checklist, work logs, deletion rights, chapter titles, view counts and quotations.
 */
import { expect, it } from 'vitest'
import { messagesFor } from '../core/index.ts'
import { useService, type Json } from '../core/testing.ts'

/**
 * A Tuesday in the week that holds New Year's Day, which the work log tests depend on. The period
 * in `order` starts an hour before this time.
 */
const demo = useService('2026-12-29 09:00')

/**
 * A refusal doesn't throw but comes back as an answer with a `msg`, so a preparing step that is
 * refused shows up only in later expectations.
 */
const step = (account: string, name: string, fields: object) =>
  demo.as(account).post(`/Electronic.Task/${name}`, fields)
/**
 * Asks for status 0 unless the parameters say otherwise, as they are spread last.
 */
const board = async (account: string, params = {}): Promise<Json[]> =>
  (await demo.as(account).get('/Electronic.Task/index', { status: 0, ...params })).data.rows

/**
 * Expects `messagesFor` to put the newest letter first.
 */
const lastLetter = (account: string) => messagesFor(demo.school, demo.member(account))[0]
/**
 * Tasks are addressed to rows of `taskManagers`, whose ids differ from those of members; the
 * `uniquecode` links the two.
 */
const managerOf = (account: string) =>
  demo.school.office.taskManagers.find(({ uniquecode }) => uniquecode === demo.member(account).uniquecode)!

/**
 * A task for one receiver, named by account. Tests spread it and then replace single fields, such
 * as `receiver` or `id`.
 */
function order(account: string) {
  const multiArr = [[0, '', '<p>写总结</p>', '2026-12-29 08:00', '2026-12-31 18:00', '']]
  return { title: '期末总结', tasktype: 1, receiver: managerOf(account).id, multiArr, publishable: 1 }
}

it('a task goes down two levels, and each step belongs to one person', async () => {
  // Connected before the task is added, so that the live message about it can be heard.
  const leader = await demo.connect('leader')
  // The leader may not start a task, yet the same order is accepted by `distribute` below, once it
  // carries the id of a share the leader has received.
  expect((await step('leader', 'add', order('office'))).msg).toBe('没有发布任务的权限')
  await step('admin', 'add', order('leader'))
  expect(await leader.hears('server')).not.toHaveProperty('id')

  const [{ children }] = await board('leader', { title: '期末总结' })
  await step('leader', 'distribute', { ...order('office'), id: children[0].id })
  // The leader's share is the parent row at the next level: the office sees it under the same id,
  // with its own step as the child.
  const [row] = await board('office', { title: '期末总结' })
  expect(row).toMatchObject({ id: children[0].id, tasktype: 1, children: [{ taskself: 1 }] })

  const { id } = row.children[0]
  const work = { id, note: '已写好', flag: 1 }
  expect((await step('leader', 'uploadTask', work)).msg).toBe('只能操作分配给自己的任务')
  await step('office', 'uploadTask', work)
  expect((await step('office', 'finishTask', { id, pid: id, rate: 5 })).msg).toBe('只能检查自己分配的任务')
  // Finishing has to repeat the work as it was handed in. The note here is 已写 instead of 已写好, so
  // the check is refused; the next call spreads `work` and passes.
  expect((await step('leader', 'finishTask', { id, pid: id, rate: 4, note: '已写' })).msg).toBe(
    '提交内容已变化，请重新查看',
  )
  await step('leader', 'finishTask', { ...work, pid: id, rate: 4, backinfo: '数据翔实' })
  expect(lastLetter('office')).toMatchObject({
    title: '任务已完成',
    content: expect.stringContaining('数据翔实'),
  })
  // A finished task leaves the board of status 0 and is found under status 1.
  expect(await board('office', { id })).toEqual([])
  expect(await board('office', { id, status: 1 })).toMatchObject([{ children: [{ rate: 4 }] }])
})

it.each([
  [false, [5, 5]],
  [true, [3, 3]],
])('ending all credits a leader whose office has delivered: %s', async (isDelivered, statuses) => {
  const { id: teacher } = managerOf('teacher')
  const { data: id } = await step('admin', 'add', {
    ...order('leader'),
    receiver: `${managerOf('leader').id},${teacher}`,
  })
  const { tasks } = demo.school.office
  // Relies on the shares being stored in the order of the receivers: leader first, then teacher.
  const [led, own] = tasks.filter(({ pid }) => pid === id)
  await step('leader', 'distribute', { ...order('office'), id: led.id })
  const below = tasks.find(({ pid }) => pid === led.id)!
  if (isDelivered) await step('office', 'uploadTask', { id: below.id, note: '已写好', flag: 1 })
  await step('teacher', 'uploadTask', { id: own.id, note: '已写好', flag: 1 })
  await step('admin', 'finishTask', { id })
  // These are the stored rows themselves, so they show the new status without another request.
  // Undelivered work below the leader gives both 5, as stopping does; delivered work gives both 3.
  expect([led.status, below.status]).toEqual(statuses)
  expect(own.status).toBe(3)
})

it('a share that was handed in is so again after it was ended and resumed', async () => {
  const { data: id } = await step('admin', 'add', order('teacher'))
  const share = demo.school.office.tasks.find(({ pid }) => pid === id)!
  await step('teacher', 'uploadTask', { id: share.id, note: '已写好', flag: 1 })
  await step('admin', 'stopTask', { id: share.id, pid: share.id, status: 5 })
  expect(share.status).toBe(5)
  // The request sends 0, but the share returns to 2, because its work had been handed in before it
  // was stopped.
  await step('admin', 'stopTask', { id: share.id, pid: share.id, status: 0 })
  expect(share.status).toBe(2)
})

it('whoever works on a task hears that it was stopped, and nothing else about it waits', async () => {
  // The titles of an account's waiting letters about one share, found by the share's id in their
  // query.
  const pending = async (account: string, id: number) =>
    (await demo.pending(account)).filter(({ query }) => query === `msgid=${id}`).map(({ title }) => title)
  const { data: id } = await step('admin', 'add', order('teacher'))
  const share = demo.school.office.tasks.find(({ pid }) => pid === id)!
  expect(await pending('teacher', share.id)).toEqual(['新任务'])
  await step('teacher', 'uploadTask', { id: share.id, note: '已写好', flag: 1 })
  // Handing in clears the teacher's letter and gives the admin one; sending the work back does the
  // reverse. At each point just one letter about the share waits.
  expect([await pending('teacher', share.id), await pending('admin', share.id)]).toEqual([[], ['任务待检查']])
  await step('admin', 'backTask', { id: share.id, backinfo: '太短', note: '已写好', upattach: '' })
  expect([await pending('teacher', share.id), await pending('admin', share.id)]).toEqual([['任务被退回'], []])
  await step('admin', 'stopTask', { id: share.id, pid: share.id, status: 5 })
  expect([await pending('teacher', share.id), await pending('admin', share.id)]).toEqual([['任务已终止'], []])
  // The pattern ends at the task's title, so nothing may follow it when the admin gives no reason.
  expect(lastLetter('teacher').content).toMatch(/终止了任务「期末总结」$/)
  await step('admin', 'stopTask', { id: share.id, pid: share.id, status: 0 })
  expect(await pending('teacher', share.id)).toEqual(['任务已恢复'])
})

it('a changed task is told to those whom the change concerns', async () => {
  const [leader, teacher] = ['leader', 'teacher'].map((account) => managerOf(account).id)
  const sent = { ...order('leader'), receiver: `${leader},${teacher}` }
  const { data: id } = await step('admin', 'add', sent)
  // The added row starts with the teacher's manager id. Only the teacher is then told of a change,
  // while the leader's latest letter is still the one about the new task.
  const multiArr = [...sent.multiArr, [teacher, '', '<p>另附照片</p>', '', '', '']]
  await step('admin', 'update', { ...sent, id, multiArr })
  expect([lastLetter('leader').title, lastLetter('teacher').title]).toEqual(['新任务', '任务已修改'])

  const { query } = lastLetter('teacher')
  const isPending = async () => (await demo.pending('teacher')).some((letter) => letter.query === query)
  expect(await isPending()).toBe(true)
  // The teacher is no longer a receiver, so the letter remembered above must stop waiting.
  await step('admin', 'update', { ...order('leader'), id })
  expect(await isPending()).toBe(false)
})

it('the checklist is for staff', async () => {
  const index = (account: string) => demo.as(account).get('/Electronic.Tasklist/index')
  // Takes the id of an existing entry, so that the student is refused for the role and not for a
  // missing entry.
  const [{ id }] = (await index('teacher')).data.rows
  const refused = [await index('parent'), await demo.as('student').get('/Electronic.Tasklist/view', { id })]
  expect(refused.map(({ msg }) => msg)).toEqual(Array(2).fill('校务清单仅限教职工查看'))
})

it('a draft stays with its publisher, and only typical work is open to other receivers', async () => {
  expect(await board('office', { title: '假期值班' })).toEqual([])
  const [{ children }] = await board('teacher', { title: '校运动会' })
  expect(children.filter(({ note }: Json) => note)).toEqual([])
  const [review] = await board('teacher', { title: '阶段复习' })
  const { data } = await step('teacher', 'downloadTask', {
    id: review.children.find(({ share }: Json) => share).id,
  })
  // `data` is the path of the file that was made. A ZIP archive, and so also a .docx, begins with
  // the letters PK.
  expect(demo.school.files.read(data)?.subarray(0, 2).toString()).toBe('PK')
})

it('a bureau’s task goes through a school’s head to the school’s own staff', async () => {
  const [row] = await board('admin', { title: '阅读素养监测' })
  const own = row.children.find(({ taskself }: Json) => taskself)
  expect(own.taskman).toBe('青禾实验学校 沈静怡')
  // Until the school's head passes the task on, the leader neither sees it nor can confirm it; the
  // answer is the same as for a task that doesn't exist.
  expect(await board('leader', { title: '阅读素养监测' })).toEqual([])
  expect((await step('leader', 'confirmTask', { id: own.id })).msg).toBe('任务不存在')

  const times = ['2026-12-29 08:00', '2026-12-31 18:00']
  const given = { ...order('leader'), id: own.id, multiArr: [[0, '', '', ...times, '']] }
  expect((await step('admin', 'distribute', given)).msg).toBe('发布成功')
  const [{ children }] = await board('leader', { id: own.id })
  await step('leader', 'uploadTask', { id: children[0].id, note: '两个班已确定', flag: 1 })
  // The leader's work goes to the head, who then hands in the school's own share. Only that share
  // counts on the bureau's board.
  await step('admin', 'uploadTask', { id: own.id, note: '监测班级已确定', flag: 1 })
  expect(await board('bureau', { id: own.id })).toMatchObject([{ taskupload: 1 }])
})

it('the week of New Year is one log under both its numbers', async () => {
  const teacher = demo.as('teacher')
  // Week 53 of 2026 starts counting at 1 January plus 52 * 7 days, which is 31 December; week 1 of
  // 2027 starts at 1 January. Both days belong to the week of Monday, 28 December 2026, so both
  // entries land in one log.
  await teacher.post('/Electronic.Job/dayJob', { year: 2026, weeks: 53, week: 4, content: '周四', job_id: 0 })
  await teacher.post('/Electronic.Job/dayJob', { year: 2027, weeks: 1, week: 5, content: '周五', job_id: 0 })
  const query = { datestart: '2026-12-28', memcode: demo.member('teacher').uniquecode }
  const { data } = await demo.as('leader').get('/Electronic.Job/getMemJob', query)
  // Days are kept in order of the weekday, so the last two are Thursday and Friday, whatever the
  // log already held.
  expect(data.job.sub.slice(-2)).toMatchObject([{ content: '周四' }, { content: '周五' }])
  expect((await demo.as('parent').get('/Electronic.Job/getMemJob', query)).msg).toBe('没有查看该日志的权限')
})

it('a teacher whom no school has taken on yet keeps a log, which no other newcomer reads', async () => {
  const { uniquecode: memcode } = demo.member('newcomer')
  const week = { datestart: '2026-12-28', memcode }
  await demo.as('newcomer').post('/Electronic.Job/add', { ...week, content: '听课' })
  const { data } = await demo.as('newcomer').get('/Electronic.Job/getMemJob', week)
  expect(data.job).toMatchObject({ content: '听课' })
  // Puts the colleague at school 0 as well: having no school in common must not count as sharing
  // one.
  Object.assign(demo.member('colleague'), { school_id: 0 })
  expect((await demo.as('colleague').get('/Electronic.Job/getMemJob', week)).status).toBe(400)
})

it.each([
  ['/Electronic.ClassNotice/delete', 'classNotices'],
  ['/Course.Today/delete', 'topics'],
  ['/Course.Plan/delete', 'plans'],
  ['/Course.PlanRes/delete', 'resources'],
] as const)('%s is for the author alone', async (path, table) => {
  // The first row of each table must not be the admin's own. The messages differ in their endings,
  // so only the common part is matched.
  const [{ id }] = demo.school.office[table]
  expect((await demo.as('admin').post(path, { ids: id })).msg).toMatch('只能操作自己的')
})

it('asking for chapter titles stores nothing', async () => {
  // The titles are requested through the same path that adds a plan, so the count shows that no
  // plan was added.
  const before = demo.school.office.plans.length
  const { data } = await demo
    .as('teacher')
    .post('/Course.Plan/add', { act: 'getTitle', type: 1, grade_id: 8, subject_id: 1 })
  expect(data[0].title_name).toBe('春')
  expect(demo.school.office.plans).toHaveLength(before)
})

it('counts the views of a flipped-classroom video, in a chapter and in a course', async () => {
  const { office, study } = demo.school
  // Resources and course entries are separate tables, but one path counts the views of both. If no
  // video is found, the expectation fails, as `undefined` isn't 1.
  for (const rows of [office.resources, study.courses.flatMap(({ list }) => list)]) {
    const video = rows.find(({ fliped }) => fliped)
    await demo.as('student').post('/Course.PlanRes/look', { id: video?.id })
    expect(video?.looks).toBe(1)
  }
})

it('a quotation keeps its text when its description is changed', async () => {
  const quotation = demo.school.office.resources.find(({ quote }) => quote)!
  // Kept aside before the update, which changes the stored row in place: afterwards the row could
  // only be compared with itself.
  const { quote } = quotation
  await demo.as('teacher').post('/Course.PlanRes/update', { ...quotation, describtion: '导入' })
  expect(quotation).toMatchObject({ describtion: '导入', quote, type: '5' })
})
