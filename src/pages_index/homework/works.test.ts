import { afterEach, expect, it, vi } from 'vitest'
import { api } from '@/lib/api'
import { feedback, type ModalOptions } from '@/runtime/feedback'
import { $uStore } from '@/store'
import { getAnnexList, type Submission } from './record'
import { sendDecision, type Decision } from './works'

afterEach(() => vi.restoreAllMocks())

const READ: Submission = { id: 7, username: '陈雨桐', status: 1, content: '抄好了', annexlist: '/a.jpg,a' }
const GRADE = { status: 4, level: 3, review: '很好' }

/** Decides on `READ`, while the stored submission differs from it by `changes`. */
async function decideOver(changes: Submission, decision: Decision = GRADE, confirm = false) {
  $uStore('vuex_contact', { mems: [{ fromid: 'usr2', username: '王敏' }] })
  vi.spyOn(api, 'homeworkStudentIndex').mockResolvedValue({
    status: 200,
    data: { rows: [{ id: 6 }, { ...READ, ...changes }] },
  })
  const asked = vi
    .spyOn(feedback, 'modal')
    .mockImplementation(async (_options: ModalOptions) => ({ errMsg: '', confirm, cancel: !confirm }))
  const send = vi.fn(async () => ({ status: 200 }))
  const show = vi.fn()
  const reply = await sendDecision(getAnnexList(READ), decision, send, show)
  const question = asked.mock.calls[0]?.[0].content
  return { question, isSent: send.mock.calls.length > 0, shown: show.mock.calls[0]?.[0].id, reply }
}

it.each<[string, Submission]>([
  ["one's own marks", { checker: 'usr1', checkes: '[{"url":"/a.jpg","result":"/r.png"}]' }],
  ['nothing', { review: null, content1: '' }],
  ['an earlier try whose answer was lost', { ...GRADE, checker: 'usr1' }],
])('a grade goes out after %s', async (_change, changes) => {
  expect(await decideOver(changes)).toMatchObject({ question: undefined, isSent: true })
})

it.each<[Submission, string]>([
  [{ annexlist: '/b.jpg,a' }, '学生修改了提交的内容'],
  [{ content: '改好了' }, '学生修改了提交的内容'],
  [{ status: 0, content: '', annexlist: '' }, '学生已撤回作业'],
  [{ status: 4, level: 0, checker: 'usr2' }, '王敏老师已批改为不及格'],
  [{ status: 4, level: 0, checker: 'usr2', content: '改好了' }, '王敏老师已批改为不及格'],
  [{ status: 2, checkname: '李强' }, '李强老师已打回'],
])('%o stops a grade until the teacher has seen it', async (changes, question) => {
  expect(await decideOver(changes)).toMatchObject({ question, isSent: false, shown: 7, reply: {} })
})

it('a teacher may insist, but not on work that was taken back', async () => {
  expect((await decideOver({ annexlist: '/b.jpg' }, GRADE, true)).isSent).toBe(true)
  vi.restoreAllMocks()
  expect((await decideOver({ status: 0, annexlist: '' }, GRADE, true)).isSent).toBe(false)
})

it('a return that has arrived without its answer counts as sent', async () => {
  const decision = { status: 2, repulse: '看不清' }
  const { question, isSent, reply } = await decideOver(decision, decision)
  expect([question, isSent, reply.status]).toEqual([undefined, false, 200])
})

it("a corrected grade goes out after the first one's reply got lost", async () => {
  await decideOver({})
  expect(await decideOver(GRADE, { ...GRADE, level: 2 })).toMatchObject({ question: undefined, isSent: true })
})

it('without an answer about the stored work nothing is sent', async () => {
  vi.spyOn(api, 'homeworkStudentIndex').mockResolvedValue({ status: 500, msg: '请稍后再试' })
  const send = vi.fn()
  expect(await sendDecision(getAnnexList(READ), GRADE, send, vi.fn())).toEqual({ msg: '请稍后再试' })
  expect(send).not.toHaveBeenCalled()
})
