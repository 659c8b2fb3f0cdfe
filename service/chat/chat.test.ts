// @vitest-environment node
import { expect, test } from 'vitest'
import { useService, type Json } from '../core/testing.ts'

const demo = useService()

const code = (account: string) => demo.member(account).uniquecode
/**
 * The student's first class is the conversation that the helpers below use unless a test names
 * another.
 */
const classId = () => demo.member('student').classes[0].fromid

function act(account: string, operation: string, fields: object = {}) {
  return demo.as(account).post(`/Chat/${operation}`, { mid: code(account), sid: classId(), ...fields })
}

function history(account: string, fields: object = {}) {
  return demo
    .as(account)
    .get('/Chat/getChatList', { mid: code(account), sid: classId(), limit: 15, ...fields })
}

/**
 * A new uuid for each call keeps equal texts from being taken for a repetition, which would only
 * be echoed.
 */
function write(account: string, content: string, msg = 1, id = classId()) {
  const mine = { id: code(account), uuid: crypto.randomUUID(), content, msg }
  return demo.as(account).post('/Chat/chatMessage', { mine, to: { id } })
}

const cids = (reply: Json): number[] => reply.data.map(({ cid }: Json) => cid)

async function entry(account: string, id = classId()) {
  const { data } = await demo.as(account).get('/Chat/getMsgList')
  return data.res.find((row: Json) => row.id === id)
}

// Rows come oldest first, so the first row's cid is the startid for the page before it. Pages of
// 15 with chatmore true, true, false mean that the student sees 31 to 45 messages here.
test('history comes in pages before startid, whatever page says, and by filter', async () => {
  const first = await history('student', { page: 1 })
  const second = await history('student', { page: 7, startid: first.data[0].cid })
  const third = await history('student', { page: 1, startid: second.data[0].cid })
  expect([first, second, third].map(({ chatmore }) => chatmore)).toEqual([true, true, false])
  const all = [third, second, first].flatMap(cids)
  expect(all).toEqual(cids(await history('student', { limit: 100 })))
  expect(first.data.at(-1)).toMatchObject({
    id: classId(),
    send: code('teacher'),
    fromid: code('teacher'),
    read: false,
  })
  // A flag that isn't recognised lets everything through and would fill the page with 15 rows, so
  // fewer than 5 shows that the filter worked.
  for (const flag of ['email', 'notice', 'noread', 'voice', 'audio', 'video', 'image', 'file']) {
    const { length } = cids(await history('student', { flag }))
    expect(length > 0 && length < 5, flag).toBe(true)
  }
})

test('the seed has a group too large for one screen of members', () => {
  const { fromid } = demo.school.groups.find(
    ({ headercode, grouptype }) => headercode === code('teacher') && grouptype === 1,
  )!
  expect(
    demo.school.members.filter(({ groupes }) => groupes.some((place) => place.fromid === fromid)),
  ).toHaveLength(16)
})

test('only members read a conversation, and only in their own name', async () => {
  expect((await history('office')).msg).toBe('不是该群成员')
  expect((await history('student', { mid: code('teacher') })).status).toBe(400)
  // Unlike the class, a person's conversation isn't refused here: with no messages between the
  // two, it is just empty.
  expect((await history('office', { sid: code('parent') })).data).toEqual([])
})

test('positions never go back, and a voice is read only by its own id, but counts only until it is passed', async () => {
  expect(await entry('student')).toMatchObject({ num: 4 })
  const { data: cid } = await write('teacher', '明天九点到校')
  const [voice] = cids(await history('student', { flag: 'voice' }))
  await act('student', 'setChatRead', { cid })
  expect(cids(await history('student', { flag: 'noread' }))).toContain(voice)
  // The 4 unread ones and the new message make 5. Reading up to cid leaves 2, the notice and the
  // mail, which reading past them doesn't settle; the voice has been passed and no longer counts,
  // though noread still lists it.
  expect(await entry('student')).toMatchObject({ num: 2 })
  expect((await act('student', 'setChatRead', { cid: voice })).data).toBe(1)
  // The older voice was read last, yet the position stays at the newer cid.
  expect((await history('teacher', { mems: code('student') })).readids).toEqual({ [code('student')]: cid })
  expect(await entry('student')).toMatchObject({ num: 2, notice: 1, email: 1 })
})

test('a family signs a notice once, and staff do not count', async () => {
  const { data: cid } = await write('teacher', 'notice[带雨具]', 8)
  for (const account of ['parent', 'admin']) await act(account, 'setChatRead', { cid, key: 'notice' })
  // Takes no cid and signs all the student's notices in the class, so that the count at the end
  // can be 0.
  expect((await act('student', 'setNoticeAllRead')).data).toBe(true)
  // Three people have signed, but this counts by student: parent and child make one, and the admin
  // is neither.
  expect((await history('teacher')).data.at(-1).readernum).toBe(1)
  const signers = await demo
    .as('teacher')
    .get('/Chat/getChatRead', { mid: code('teacher'), sid: classId(), cid })
  expect(signers.data).toBe(['parent', 'admin', 'student'].map(code).join())
  expect((await entry('student')).notice).toBe(0)
})

// Kind and tag both matter, since the history's filter accepts either: the student's row has a
// notice's tag under kind 1, the parent's has kind 8 without the tag. The teacher's shows that
// staff can't send a mail to the class.
test.each([
  ['student', 'notice[放假]', 1],
  ['parent', '放假', 8],
  ['teacher', 'email[你好]', 9],
])('%s may not send %s as kind %i', async (account, content, msg) => {
  expect((await write(account, content, msg)).status).toBe(400)
})

test('a mail reaches the child and staff who made the class public; only the child confirms it', async () => {
  const classmate = demo.school.members.findLast(
    ({ classes }) => classes[0]?.fromid === classId() && classes[0].role === 9,
  )!
  const accounts = ['student', 'teacher', 'admin', classmate.uniquecode]
  const devices = await Promise.all(accounts.map((account) => demo.connect(account)))
  await act('teacher', 'setChatTop', { flag: 'top' })
  // The reply carries both settings, so making the class public must not undo the top one set just
  // before.
  expect((await act('teacher', 'setChatPublic', { flag: 'public' })).data).toMatchObject({
    top: classId(),
    public: classId(),
  })
  const { data: cid } = await write('parent', 'email[早点回家]', 9)
  const heard = await Promise.all(devices.map(async (device) => (await device.heard('chat')).length))
  const listed = await Promise.all(
    accounts.map(async (account) => Number(cids(await history(account)).includes(cid))),
  )
  // In the order of accounts: the student and the teacher hear and see the mail, the admin and the
  // classmate do neither. What is sent live and what the history lists have to agree.
  expect([heard, listed]).toEqual([
    [1, 1, 0, 0],
    [1, 1, 0, 0],
  ])
  expect((await act('teacher', 'setChatRead', { cid, key: 'email' })).data).toBe(0)
  expect((await act('student', 'setChatRead', { cid, key: 'email' })).data).toBe(1)
  // One confirmation by the child makes the mail read for the teacher too, whose own attempt
  // changed nothing.
  expect((await history('teacher')).data.at(-1).read).toBe(true)
})

test('revoking is for the writer or the head, within its time', async () => {
  const revoke = async (account: string, cid: number, sid = classId()) =>
    (await act(account, 'setChatDel', { type: 'msg', cid, sid })).msg
  const { data: inClass } = await write('student', '发错了')
  const { data: direct } = await write('student', '发错了', 1, code('teacher'))
  // This moves the clock past the limit for the student's own message, but the teacher can still
  // recall the one in the class.
  demo.school.clock.advance(180)
  expect(await revoke('parent', inClass)).toBe('只能撤回自己的消息')
  expect(await revoke('student', direct, code('teacher'))).toBe('已超过可撤回的时间')
  await revoke('teacher', inClass)
  expect(cids(await history('student'))).not.toContain(inClass)
})

test('a repeated message is only echoed, also if it was recalled or the sender has left the class', async () => {
  const device = await demo.connect('teacher')
  const id = classId()
  const contents = ['明天带雨具', '发错了']
  // The text doubles as the uuid, so the second round repeats both messages exactly.
  const say = () => {
    for (const content of contents)
      device.send('chat', { mine: { id: code('teacher'), uuid: content, content }, to: { id } })
  }
  say()
  const { cid } = await device.hears('chat', 2)
  await act('teacher', 'setChatDel', { type: 'msg', cid })
  // A new message would now be refused; a repetition is found before the right to write is
  // checked.
  demo.member('teacher').classes = []
  say()
  await device.hears('chat', 4)
  const [first, second, ...repeated] = await device.heard('chat')
  // Both echoes equal the first answers, cid included, although the second message was recalled
  // and doesn't reappear in the history.
  expect(repeated).toEqual([first, second])
  expect((await history('student')).data.at(-1).content).toBe('明天带雨具')
})

test('clearing and unlisting concern the caller alone, until the next message', async () => {
  const sid = code('parent')
  const { cid } = await entry('teacher', sid)
  await act('teacher', 'setChatDel', { type: 'msglist', sid, cid })
  expect(await entry('teacher', sid)).toBeUndefined()
  expect((await history('teacher', { sid })).data).toHaveLength(3)
  await act('teacher', 'setChatDel', { type: 'msgclear', sid, cid })
  await write('parent', '在吗', 1, code('teacher'))
  expect(await entry('teacher', sid)).toMatchObject({ num: 1 })
  expect((await history('teacher', { sid })).data).toHaveLength(1)
  // The parent's side was not cleared: the 3 old messages and the new one make 4, where the
  // teacher sees 1.
  expect((await history('parent', { sid: code('teacher') })).data).toHaveLength(4)
})

test('only its head changes a group, and its members hear of it', async () => {
  const office = await demo.connect('office')
  const call = (account: string, operation: string, fields: object) =>
    demo.as(account).post(`/Chat/chatGroup${operation}`, { belong: code(account), ...fields })
  const memcodes = ['office', 'leader'].map(code).join()
  const { fromid: id } = (await call('teacher', 'Add', { memcodes, group_name: '读书会' })).data
  expect(await office.hears('group-add')).toMatchObject({ id })
  // In order: the student isn't staff; the office doesn't head the group (twice); belong isn't the
  // caller; removing somebody takes the head; without mid, member_id has to be the caller; the
  // head can't leave; and 2 isn't a kind that can be set.
  const refused = await Promise.all([
    call('student', 'Add', { memcodes, group_name: '小群' }),
    call('office', 'Add', { id, memcodes: code('gate') }),
    call('office', 'Update', { id, group_name: '改名' }),
    call('office', 'Delete', { id, belong: code('teacher') }),
    call('office', 'Exit', { group_id: id, member_id: code('leader'), mid: code('office') }),
    call('office', 'Exit', { group_id: id, member_id: code('leader') }),
    call('teacher', 'Exit', { group_id: id, member_id: code('teacher') }),
    call('teacher', 'Update', { id, grouptype: 2 }),
  ])
  expect(refused.map(({ status }) => status)).toEqual(refused.map(() => 400))
  await call('leader', 'Exit', { group_id: id, member_id: code('leader') })
  expect((await history('leader', { sid: id })).status).toBe(400)
  await call('teacher', 'Delete', { id })
  expect(await office.hears('group-delete')).toMatchObject({ id })
  expect((await history('office', { sid: id })).status).toBe(400)
})
