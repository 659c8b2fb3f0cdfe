// @vitest-environment node
import { expect, test } from 'vitest'
import { DAY, entryId, HOUR, moment } from '../core/index.ts'
import { useService } from '../core/testing.ts'
import type { Json } from '../core/testing.ts'

const demo = useService('2026-03-02 08:00')
/**
 * The default start of the student's leaves. Tests that need a second leave beside an approved one
 * pass another start, because overlapping times are refused.
 */
const START = '2026-03-02 09:00'
/**
 * The tabs of an answer list as a client sends them: value 0 holds what is pending, value 1 what
 * was agreed or refused. The server reports the matching tab by its value.
 */
const ANSWER_TABS = [
  { value: 0, result: '0' },
  { value: 1, result: '-1,1' },
]

const post = (account: string, operation: string, fields: object) =>
  demo.as(account).post(`/Electronic.Leave/${operation}`, fields)

const index = async (account: string, params: Record<string, unknown>) =>
  (await demo.as(account).get('/Electronic.Leave/index', params)).data

/**
 * Tells whether a leave appears in one tab of an account's list. The flag names the list, and
 * result 0 asks for what still awaits an answer, 1 for the rest.
 */
const lists = async (account: string, flag: string, result: number, id: number) =>
  (await index(account, { flag, result })).rows.some((row: Json) => row.id === id)

/**
 * Builds a list as the forms send it, a JSON string. The account name serves as the entry's name,
 * so that expectations can read "teacher 1". A result other than 0 imitates a client that tries to
 * set answers.
 */
function entries(accounts: string[], result = 0): string {
  // Guardians are stored under their member code and staff under their member id, so the ids sent
  // here equal the ids that end up in the store.
  const idOf = (account: string) => demo.member(account)[account === 'parent' ? 'uniquecode' : 'mem_id']
  return JSON.stringify(accounts.map((account) => ({ id: String(idOf(account)), name: account, result })))
}

const resultsOf = (list: string) => JSON.parse(list).map(({ name, result }: Json) => `${name} ${result}`)

/**
 * Sends a valid application for the student, in which any field can be overridden because the
 * given ones are spread last. With an id among them, the same call edits that leave. The default
 * 1.2d means 1 day and 2 hours, and the class teacher stands first because a student's chain has
 * to begin there.
 */
function ask(account: string, fields: object = {}) {
  const student = demo.member('student')
  return post(account, 'stuLeave', {
    memcode: student.uniquecode,
    class_id: student.classes[0].class_id,
    leavetype: entryId('学生请假类型', '发热'),
    start_time: START,
    duration: '1.2d',
    approver: entries(['teacher', 'leader']),
    ccer: entries(['parent', 'gate']),
    ...fields,
  })
}

/**
 * Agrees as the account itself, without naming an entry. Pass "approver2" to answer for the
 * extension instead of the application.
 */
const agree = (account: string, id: number, list = 'approver') =>
  post(account, 'approve', { id, [list]: { result: 1 } })

/**
 * Yields a leave with status 2 after a single answer: the teacher who applies counts as having
 * agreed, so just the leader is left.
 */
async function approved(): Promise<number> {
  const { id } = (await ask('teacher', { temperature: '38' })).data
  await agree('leader', id)
  return id
}

/**
 * Reads the record in the store, where the lists are arrays and an extension is nested, unlike the
 * flattened view with JSON strings that operations return.
 */
const stored = (id: number) => demo.school.leave.leaves.find((leave) => leave.id === id)!

test('a sent list sets no answer but that of the teacher who asks, and holds each person once', async () => {
  const forged = {
    approver: entries(['teacher', 'leader', 'teacher'], 1),
    ccer: entries(['parent', 'gate'], 1),
  }
  // New entries start with result 0 whatever was sent, and the second "teacher" is skipped because
  // that member is already in the list.
  const byParent = (await ask('parent', forged)).data
  expect(resultsOf(byParent.approver)).toEqual(['teacher 0', 'leader 0'])
  expect(resultsOf(byParent.ccer)).toEqual(['parent 0', 'gate 0'])
  // The applying teacher's entry is set to 1, yet the status stays 0 until somebody answers
  // through the approve operation.
  const byTeacher = (await ask('teacher', forged)).data
  expect([byTeacher.status, ...resultsOf(byTeacher.approver)]).toEqual([0, 'teacher 1', 'leader 0'])
  // With nobody else in the chain, that automatic answer completes it, and the leave is approved
  // (2) at once.
  expect((await ask('teacher', { approver: entries(['teacher']) })).data.status).toBe(2)
})

test('an approver whom a family knows only by the department gets their own name too', async () => {
  // The first name is complete and stays as it is. The second matches the end of a department's
  // name, so the member's name is appended to it.
  const approver = JSON.stringify([
    { id: demo.member('teacher').mem_id, name: '班主任林晓琳' },
    { id: demo.member('leader').mem_id, name: '德育处' },
  ])
  expect(resultsOf((await ask('parent', { approver })).data.approver)).toEqual([
    '班主任林晓琳 0',
    '德育处周志明 0',
  ])
})

test.each([
  ['teachLeave', '教职工请假类型', '事假'],
  ['publicLeave', '出差类型', '会议'],
])(
  'nobody approves their own %s alone, not even by striking the others out',
  async (operation, group, type) => {
    // A member can belong to several departments, with the ids separated by commas. The form takes
    // one, here the first.
    const { depart_id } = demo.member('teacher')
    const form = { depart_id: depart_id.split(',')[0], leavetype: entryId(group, type), start_time: START }
    const send = (...approvers: string[]) =>
      post('teacher', operation, { ...form, duration: '1d', approver: entries(approvers) })
    // Being listed for one's own leave is allowed, but at least one approver must have another
    // member code than the person on leave.
    expect((await send('teacher')).msg).toBe('本人的申请还需他人审批')
    const { id } = (await send('teacher', 'leader')).data
    // The leader hasn't answered yet and so isn't kept when left out. The list would shrink to the
    // teacher alone, which the same check refuses.
    expect((await post('teacher', 'updateLeave', { id, approver: entries(['teacher']) })).status).toBe(400)
    await agree('teacher', id)
    // The teacher's own agreement moves the leave to running (1), not to approved, since the
    // leader's answer is still due.
    expect(stored(id).status).toBe(1)
  },
)

// Each row breaks one rule of an otherwise valid form. "0.0d" has no digit above zero and counts
// as not set, "1.234d" has three digits after the dot where two are allowed, and the uncounted
// time "1d" must not carry a unit. The broken JSON "[" ends up like an empty list.
test.each([
  ['office', {}, '不能为该学生请假'],
  ['parent', { duration: '0.0d' }, '未设置请假时长'],
  ['parent', { duration: '1.234d' }, '请假时长格式不对,请核对规则'],
  ['parent', { durationno: '1d' }, '不计时长格式不对,请核对规则'],
  ['parent', { temperature: '46' }, '体温在30-45之间,可保留一位小数'],
  ['parent', { start_time: '明天' }, '开始时间不能为空'],
  ['parent', { leavetype: entryId('出差类型', '会议') }, '请假类型不能为空'],
  ['parent', { approver: '[' }, '未选择主送人'],
  ['parent', { approver: '[{"id":"1002"}]' }, '学生请假第一审批人是班主任'],
  ['parent', { ccer: '[{"id":"7"}]' }, '审批人或抄送人不存在'],
])('%s is refused with %o', async (account, fields, msg) => {
  // The message alone wouldn't show whether a record was added before the refusal, so the size of
  // the store is compared too.
  const count = demo.school.leave.leaves.length
  expect(await ask(account, fields)).toMatchObject({ status: 400, msg })
  expect(demo.school.leave.leaves).toHaveLength(count)
})

test('approvers decide in their turn, and each step reaches the next person', async () => {
  const [parent, leader, gate] = await Promise.all(
    ['parent', 'leader', 'gate'].map((name) => demo.connect(name)),
  )
  // The uncounted time has the unit of the duration and extends the absence: 1.2d is 1 day and 2
  // hours, 0.3 adds 3 hours, which makes 1 day and 5 hours.
  const { id, end_time } = (await ask('parent', { durationno: '0.3' })).data
  expect(end_time).toBe(moment(START) + DAY + 5 * HOUR)
  expect((await agree('leader', id)).msg).toBe('请等待前面的审批人')
  // Naming the teacher's entry doesn't let the office answer for it: the caller has to be an
  // approver.
  const asTeacher = { id, approver: { id: demo.member('teacher').mem_id, result: 1 } }
  expect((await post('office', 'approve', asTeacher)).msg).toBe('您不是该请假的审批人')
  // Neither the application nor the two failed attempts may reach the leader, whose turn comes
  // after the teacher's.
  expect(await leader.heard('server')).toEqual([])

  await agree('teacher', id)
  expect(stored(id).status).toBe(1)
  expect(await leader.hears('server')).toMatchObject({
    type: 'Leave',
    action: 'approve',
    total: expect.any(Number),
  })
  expect(await leader.hears('notice')).toMatchObject({
    url: '/pages_index/leave/approval',
    query: `msgid=${id}`,
  })
  // A member who works only at the gate is asked once the leave is approved, so status 1 brings
  // neither a message nor a list entry.
  expect(await gate.heard('server')).toEqual([])
  expect(await lists('gate', 'ccer', 0, id)).toBe(false)

  await agree('leader', id)
  expect(stored(id).status).toBe(2)
  // The guardian has to confirm it for the gate, even though he applied for it himself.
  expect(await parent.hears('notice')).toMatchObject({
    title: '请假审批通过，等待您确认后放行',
    url: '/pages_index/leave/ccer',
    query: `msgid=${id}`,
  })
  expect(await gate.hears('server')).toMatchObject({ action: 'ccer' })
  expect(await lists('gate', 'ccer', 0, id)).toBe(true)
})

test('a refusal closes the chain; a link finds the tab, or nothing', async () => {
  const { id } = (await ask('parent')).data
  await post('teacher', 'approve', { id, approver: { result: -1, idea: '请先就医' } })
  // The leader's entry keeps result 0, so an unanswered entry doesn't mean that an answer is due:
  // the status has to be open as well.
  expect(stored(id)).toMatchObject({ status: -1, approver: [{ idea: '请先就医' }, { result: 0 }] })
  expect((await agree('leader', id)).msg).toBe('该请假已不需要审批')
  expect(await lists('leader', 'approver', 0, id)).toBe(false)
  // The link asks for tab 0, but the teacher's answer of -1 has moved the leave to the other tab.
  // The reply names that tab in msgidstatus and puts the leave first.
  const link = { flag: 'approver', result: 0, tabs: ANSWER_TABS, msgid: id }
  const linked = await index('teacher', link)
  expect([linked.msgidable, linked.msgidstatus, linked.rows[0].id]).toEqual([1, 1, id])
  // The office has no part in this leave, so the same link leads to nothing.
  expect((await index('office', link)).msgidable).toBe(0)
})

test('the gate waits for a guardian, also when the leave was extended first', async () => {
  const id = await approved()
  const release = async () => (await post('gate', 'ccer', { id, ccer: { result: 1 } })).msg
  expect(await release()).toBe('需等待家长确认才可放行')
  await post('teacher', 'reLeave', { id, duration2: '1.0d' })
  // The guardian is listed by code but answers with the member id, and entries match either. The
  // confirmation is given on the extension, yet it also lets the gate release the student.
  await post('parent', 'ccer', { id, ccer2: { id: demo.member('parent').mem_id, result: 1 } })
  expect(await release()).toBe('处理成功')
  expect(await lists('gate', 'ccer', 1, id)).toBe(true)
})

test('an extension takes only its own fields and goes through the chain again', async () => {
  const id = await approved()
  // Mixes the extension's fields with some of the application's. A duration of "9" lacks a unit
  // and would be refused if it were read, and status 4 would end the leave. The temperature log is
  // the exception: it belongs to the whole leave and is taken over.
  const fields = {
    id,
    duration2: '2.30h',
    duration: '9',
    reason: '改写',
    status: 4,
    temperature: '38,5|37.5',
  }
  const { data } = await post('parent', 'reLeave', fields)
  expect(data).toMatchObject({
    status: 2,
    status2: 0,
    duration: '1.2d',
    reason: '',
    temperature: '38,5|37.5',
  })
  // The part after the dot counts minutes when the unit is hours: "2.30h" is 2 hours and 30
  // minutes, not 2.3 hours. The extension adds to end_time2, while end_time stays the end of the
  // original leave.
  expect(data.end_time2 - data.end_time).toBe(2.5 * HOUR)
  // No lists were sent, so they derive from the application's, with the answers cleared and
  // without the gate, which answers on the leave itself.
  expect([...resultsOf(data.approver2), ...resultsOf(data.ccer2)]).toEqual([
    'teacher 0',
    'leader 0',
    'parent 0',
  ])
  // The leave's own status is 2 by now, so the filter for 0 finds it through the status of its
  // extension.
  expect((await index('student', { flag: 'leave', leaveclass: 1, status: '0' })).rows[0].id).toBe(id)

  // Once there is an extension, an answer addressed to the application's chain no longer counts.
  expect((await agree('teacher', id)).status).toBe(400)
  const family = await demo.connect('parent')
  for (const account of ['teacher', 'leader']) await agree(account, id, 'approver2')
  expect(await family.hears('notice')).toMatchObject({
    title: '续假审批通过',
    query: `leaveclass=1&msgid=${id}`,
  })
  expect((await post('parent', 'reLeave', fields)).msg).toBe('只能续假一次')
  // Sending approver2 marks the request as an edit of the existing extension; without it, the
  // request asks for a new one. Hence the two different refusals.
  const edit = { ...fields, approver2: data.approver2 }
  expect((await post('parent', 'reLeave', edit)).msg).toBe('续假已在审批，不能修改')
  expect((await post('parent', 'endLeave', { id })).msg).toBe('请找审批人销假')
  // Ending changes the status of the leave alone. The extension keeps 2, which still tells that it
  // was approved.
  expect((await post('leader', 'endLeave', { id })).data).toMatchObject({ status: 4, status2: 2 })
  expect((await index('student', { flag: 'leave', leaveclass: 1, status: '4' })).rows[0].id).toBe(id)
})

test('only the approver in turn changes the lists, and no answer is lost', async () => {
  // The teacher's automatic agreement makes the leader the approver in turn, who may therefore
  // change the lists below.
  const { id } = (await ask('teacher')).data
  await post('parent', 'ccer', { id, ccer: { result: 1 } })
  expect((await post('parent', 'updateLeave', { id, approver: entries(['teacher']) })).status).toBe(400)
  const offered = (await demo.as('leader').get('/Electronic.Leave/getCcer', { id })).data
  expect(offered.map(({ role_name }: Json) => role_name)).toEqual([
    '爸爸',
    '妈妈',
    '分管领导',
    '门卫',
    '宿管',
  ])

  // Leaves out the teacher and the parent, who have answered, and the gate, which hasn't. The
  // forged results of 1 should have no effect.
  const change = { id, approver: entries(['leader', 'admin'], 1), ccer: entries(['dorm'], 1) }
  const { data } = await post('leader', 'updateLeave', change)
  // Answered entries that are missing from the sent list are put back in front. The leader's
  // stored entry keeps its 0, and the new one starts with 0.
  expect(resultsOf(data.approver)).toEqual(['teacher 1', 'leader 0', 'admin 0'])
  // The parent's confirmation survives, whereas the gate had given no answer and is dropped.
  expect(resultsOf(data.ccer)).toEqual(['parent 1', 'dorm 0'])
})

test('an edit clears what it leaves out, but keeps the reports and the chain', async () => {
  const { id } = (await ask('parent', { temperature: '38,5|37.5', annex: 'image|/a.png|5|', reason: '发烧' }))
    .data
  const { data } = await ask('parent', { id, approver: entries(['teacher']) })
  // The form didn't send a temperature, so the first reading is cleared, but the later report
  // "5|37.5" stays behind its comma.
  expect(data).toMatchObject({ id, temperature: ',5|37.5', annex: '', reason: '' })
  // The edit sent the teacher alone, yet the leader remains: an applicant can't shorten the chain
  // this way.
  expect(resultsOf(data.approver)).toHaveLength(2)
  await agree('teacher', id)
  expect((await ask('parent', { id })).msg).toBe('请假已在审批，不能修改')
  expect((await post('office', 'revokeLeave', { id })).status).toBe(400)
  // Withdrawing is still possible for the family while the chain is running, although editing no
  // longer is.
  expect((await post('parent', 'revokeLeave', { id })).data.status).toBe(3)
})

test('a removed guardian has nothing to do with a leave, which another one then edits, confirms or withdraws', async () => {
  const student = demo.member('student')
  const { firstparent } = student
  // The second guardian has no short account name here, so the member code is used to act as her.
  const mother = demo.school.members.find(({ mem_id }) => mem_id === student.secondparent)!.uniquecode
  // Gives a pair, father first: whose list of pending confirmations shows the leave.
  const awaits = (id: number) =>
    Promise.all(['parent', mother].map((account) => lists(account, 'ccer', 0, id)))
  const { id } = (await ask('parent')).data
  for (const account of ['teacher', 'leader']) await agree(account, id)
  expect(await awaits(id)).toEqual([true, false])

  student.firstparent = 0
  // The father's unanswered entry is handed to a guardian who isn't listed yet, so the mother is
  // asked in his place.
  expect(await awaits(id)).toEqual([false, true])
  expect((await index('parent', { flag: 'leave', leaveclass: 1 })).rows).toEqual([])
  const later = { start_time: '2026-03-09 09:00' }
  // A new leave has no stored entries that would let a former guardian through, so the default
  // reader list is refused.
  expect((await ask('teacher', later)).msg).toBe('审批人或抄送人不存在')

  student.firstparent = firstparent
  // The replacement is worked out on reading and not stored, so restoring the link brings back the
  // father's entry.
  expect(await awaits(id)).toEqual([true, false])
  const next = (await ask('parent', later)).data.id
  student.firstparent = 0
  const confirmation = { id, ccer: { result: 1 } }
  const refused = [
    await post('parent', 'ccer', confirmation),
    await post('parent', 'revokeLeave', { id: next }),
    await post('gate', 'ccer', confirmation),
  ]
  // To a former guardian the leave looks deleted, while the gate can see it but still lacks a
  // confirmation.
  expect(refused.map(({ msg }) => msg)).toEqual(['请假已经删除', '请假已经删除', '需等待家长确认才可放行'])
  const edited = await ask(mother, { ...later, id: next })
  expect(resultsOf(edited.data.ccer)).toEqual(['妈妈夏婉清 0', 'gate 0'])
  // The order matters: the mother has to confirm before the gate may answer. The array's awaits
  // run one after the other.
  const accepted = [
    await post(mother, 'revokeLeave', { id: next }),
    await post(mother, 'ccer', confirmation),
    await post('gate', 'ccer', confirmation),
  ]
  expect(accepted.map(({ status }) => status)).toEqual([200, 200, 200])
})

test('an edit of the terms asks everybody again but the editor; other edits ask nobody', async () => {
  const asked = { reason: '去医院拿药', duration: '1.0d', start_time: START }
  const { id } = (await ask('teacher', asked)).data
  const confirmed = () => post('parent', 'ccer', { id, ccer: { result: 1 } })
  await confirmed()
  const answers = ({ approver, ccer }: Json) => [...resultsOf(approver), ...resultsOf(ccer)]
  const other = { ...asked, id, annex: 'image|/a.png|5|' }
  // An attachment isn't one of the terms, so the parent's confirmation stands.
  expect(answers((await ask('teacher', other)).data)).toEqual(['teacher 1', 'leader 0', 'parent 1', 'gate 0'])

  const parent = await demo.connect('parent')
  // The changes pile up in the same object, so each round differs from the stored leave in a
  // single field. The confirmation at the end of a round restores the 1 that the next one has to
  // clear.
  for (const change of [{ duration: '5.0d' }, { reason: '随表哥去外地' }, { location: '外地' }]) {
    const { data } = await ask('teacher', Object.assign(other, change))
    expect(answers(data)).toEqual(['teacher 1', 'leader 0', 'parent 0', 'gate 0'])
    await confirmed()
  }
  expect(await parent.hears('notice')).toMatchObject({ url: '/pages_index/leave/ccer', query: `msgid=${id}` })

  const leader = await demo.connect('leader')
  const { data } = await ask('parent', { ...other, start_time: '2026-03-04 09:00' })
  // Now the parent edits: the teacher's automatic agreement is cleared, and the parent's own
  // confirmation is kept. The turn goes back from the leader to the teacher.
  expect(answers(data)).toEqual(['teacher 0', 'leader 0', 'parent 1', 'gate 0'])
  expect(await leader.hears('server')).toMatchObject({ action: 'approve' })
  expect((await agree('leader', id)).msg).toBe('请等待前面的审批人')
})

test('an edited extension is confirmed anew, also for the gate', async () => {
  const id = await approved()
  const extend = (duration2: string, more = {}) => post('teacher', 'reLeave', { id, duration2, ...more })
  await extend('1.0d')
  await post('parent', 'ccer', { id, ccer2: { result: 1 } })
  // The number of replaced lessons can change without a new confirmation; the longer duration in
  // the next step can't.
  expect(resultsOf((await extend('1.0d', { num2: '2', approver2: '[]' })).data.ccer2)).toEqual(['parent 1'])
  expect(resultsOf((await extend('5.0d', { approver2: '[]' })).data.ccer2)).toEqual(['parent 0'])
  expect((await post('gate', 'ccer', { id, ccer: { result: 1 } })).msg).toBe('需等待家长确认才可放行')
})

test('a refused or revoked leave asks nobody any more, and everybody who was asked hears of it', async () => {
  const ccer = entries(['parent', 'dorm', 'gate'])
  const refused = (await ask('parent', { ccer })).data.id
  const phones = await Promise.all(['dorm', 'teacher', 'leader', 'gate'].map((name) => demo.connect(name)))
  const [dorm, teacher, leader, gate] = phones
  await agree('teacher', refused)
  await post('leader', 'approve', { id: refused, approver: { result: -1 } })
  expect(await dorm.hears('notice')).toMatchObject({ title: '请假审批拒绝', url: '/pages_index/leave/ccer' })
  expect(await teacher.hears('notice')).toMatchObject({ url: '/pages_index/leave/approval' })
  // The leave was refused before approval, so the gate was never asked and needn't hear of the
  // refusal.
  expect(await gate.heard('notice')).toEqual([])
  expect((await post('dorm', 'ccer', { id: refused, ccer: { result: 1 } })).status).toBe(400)

  const withdrawn = (await ask('parent', { ccer })).data.id
  await post('parent', 'revokeLeave', { id: withdrawn })
  const { id } = (await ask('teacher', { ccer })).data
  await agree('leader', id)
  await post('teacher', 'revokeLeave', { id })
  // The phones have collected news of earlier leaves, so the last notice is the one to look at.
  // The teacher is left out as the one who withdrew.
  for (const phone of [dorm, leader, gate]) {
    const news = (await phone.heard('notice')).at(-1)
    expect(news).toMatchObject({ title: '请假已撤回', query: `msgid=${id}` })
  }

  const tabsOf = async (account: string, flag: string, leave: number) =>
    Promise.all([0, 1].map((tab) => lists(account, flag, tab, leave)))
  // What somebody was asked moves to the second tab even without an answer. The gate was reached
  // just by the leave that had been approved, and the leader by the two in which the teacher had
  // agreed.
  for (const leave of [refused, withdrawn, id]) {
    expect(await tabsOf('dorm', 'ccer', leave)).toEqual([false, true])
    expect(await tabsOf('teacher', 'approver', leave)).toEqual([false, true])
    expect(await tabsOf('gate', 'ccer', leave)).toEqual([false, leave === id])
    expect(await tabsOf('leader', 'approver', leave)).toEqual([false, leave !== withdrawn])
  }
})

test('after a refused extension the gate still waits for a guardian, who can still confirm', async () => {
  const id = await approved()
  await post('parent', 'reLeave', { id, duration2: '1.0d' })
  await post('teacher', 'approve', { id, approver2: { result: -1 } })
  // With the extension refused, the pending confirmation is that of the leave itself, which
  // remains approved.
  expect(await lists('parent', 'ccer', 0, id)).toBe(true)
  expect((await post('parent', 'ccer', { id, ccer2: { result: 1 } })).status).toBe(200)
  expect(await lists('parent', 'ccer', 1, id)).toBe(true)
  expect((await post('gate', 'ccer', { id, ccer: { result: 1 } })).status).toBe(200)
})

test('a second new extension, and a leave that overlaps an approved one, are refused', async () => {
  const id = await approved()
  const extend = (account: string, reason2: string) =>
    post(account, 'reLeave', { id, duration2: '1.0d', reason2 })
  await extend('teacher', '医生建议')
  expect((await extend('parent', '还没好')).msg).toBe('已有续假在等待审批，请刷新后修改')
  // The second request must not overwrite the first one's reason.
  expect(stored(id).extension).toMatchObject({ reason: '医生建议' })
  for (const account of ['teacher', 'leader']) await agree(account, id, 'approver2')

  // The approved extension counts: 1.2d and 1.0d make 2 days and 2 hours, from 09:00 on March 2 to
  // 11:00 on March 4.
  const overlap = '与已批准的请假时间重叠：发热，2026-03-02 09:00 至 2026-03-04 11:00'
  expect((await ask('parent', { start_time: '2026-03-04 10:59' })).msg).toBe(overlap)
  // A leave may begin at the very minute in which the other ends; one minute earlier was refused
  // above.
  const later = { start_time: '2026-03-04 11:00' }
  const next = (await ask('parent', later)).data.id
  expect((await ask('parent', { id: next, start_time: '2026-03-04 10:00' })).msg).toBe(overlap)
  // The check also covers edits, and a refused one must leave the stored start untouched.
  expect(stored(next).start_time).toBe(moment(later.start_time))
})

test('a message that asks for an answer stays pending until the leave is decided', async () => {
  const { id } = (await ask('parent')).data
  const phone = await demo.connect('teacher')
  const messages = async (msgstatus: number): Promise<Json[]> =>
    (await demo.as('teacher').get('/Message/index', { msgstatus, limit: 50 })).data.receive
  const asks = (rows: Json[]) => rows.filter(({ title, query }) => title && query === `msgid=${id}`)
  const [letter] = asks(await messages(0))
  const read = () =>
    demo.as('teacher').post('/Message/update', { id: letter.id, reader: 'any', msg_status: 2 })
  await read()
  expect(await phone.hears('server')).toMatchObject({ type: 'Message', total: expect.any(Number) })
  // Reading the message isn't enough to settle it, as the teacher's decision is still due.
  expect([asks(await messages(0)).length, asks(await messages(1)).length]).toEqual([1, 0])

  await agree('teacher', id)
  // The decision itself settles the message, without another reading.
  expect([asks(await messages(0)).length, asks(await messages(1)).length]).toEqual([0, 1])
  expect(await phone.hears('server', 2)).toMatchObject({ type: 'Message' })

  const other = (await ask('parent', { start_time: '2026-03-09 09:00' })).data.id
  const next = (await messages(0)).find(({ query }) => query === `msgid=${other}`)!
  await demo.as('teacher').post('/Message/delete', { id: next.id })
  // Deleting works even while the decision is pending, unlike marking as read.
  expect((await messages(0)).some(({ query }) => query === `msgid=${other}`)).toBe(false)
})

test('of the news about a leave, only the latest stays unread', async () => {
  const id = await approved()
  // Collects the titles for the applicant's page. The query is compared by its end because other
  // parameters can precede msgid.
  const news = async () =>
    (await demo.pending('student')).flatMap(({ url, query, title }) =>
      url.endsWith('/leave') && query.endsWith(`msgid=${id}`) ? title : [],
    )
  expect(await news()).toEqual(['请假审批通过'])
  await post('leader', 'endLeave', { id })
  expect(await news()).toEqual(['请假已销假'])
})

test('an approver adjusts and revokes an approved leave; the family cannot', async () => {
  const id = await approved()
  // The duration stays 1.2d, and 1.0 adds an uncounted day: 2 days and 2 hours from the new start
  // give 11:00 on March 5.
  const adjustment = { id, start_time: '2026-03-03 09:00', durationno: '1.0' }
  for (const operation of ['adjustLeave', 'revokeLeave'])
    expect((await post('parent', operation, adjustment)).status).toBe(400)
  expect((await post('leader', 'adjustLeave', adjustment)).data.end_time).toBe(moment('2026-03-05 11:00'))
  expect((await post('leader', 'revokeLeave', { id })).data.status).toBe(3)
  // The gate is asked while the status is exactly approved, so revoking takes the leave off its
  // list.
  expect(await lists('gate', 'ccer', 0, id)).toBe(false)
})
