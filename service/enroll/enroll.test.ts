/*
 * Drives the enrolment operations over the demo service, as accounts with different rights. One
 * test follows an application through withdrawal and re-entry, the other through an auditor's
 * decisions and the messages these leave with the person who entered it.
 */
import { expect, test } from 'vitest'
import { useService } from '../core/testing.ts'

const demo = useService()

const APPLICANT = { name: '程小满', idcard: '34050320140509008X', grade_id: 8, mobile: '13912345678' }
const post = (account: string, action: string, fields: object) =>
  demo.as(account).post(`/Unit.Enroll/${action}`, fields)
const search = (account: string, filter = {}) =>
  demo.as(account).get('/Unit.Enroll/index', { search: '程小满', ...filter })

test('a child is entered once, withdrawn into the history and entered again', async () => {
  const { id } = (await post('teacher', 'add', APPLICANT)).data
  expect((await post('leader', 'add', APPLICANT)).msg).toBe('该身份证已报名')
  await post('teacher', 'delete', { ids: id })
  expect((await search('teacher')).data.rows).toEqual([])
  expect((await search('teacher', { is_show: 0 })).data.rows).toMatchObject([{ id }])
  await post('teacher', 'reAdd', { ids: id })
  expect((await search('teacher')).data.rows).toMatchObject([{ id, status: 0 }])
})

test('only an auditor sees and decides the applications of others', async () => {
  // The status of 4 sent with the form must have no effect: the auditor's listing below still
  // finds the application at 0, waiting.
  const { id } = (await post('teacher', 'add', { ...APPLICANT, status: 4 })).data
  const refused = [
    await post('parent', 'add', APPLICANT),
    await post('teacher', 'verify', { id, status: 1 }),
    await post('leader', 'delete', { ids: id }),
    await search('teacher', { check: 1 }),
  ]
  expect(refused.map(({ status }) => status)).toEqual([400, 400, 400, 400])
  expect((await search('admin', { check: 1 })).data).toMatchObject({ audit: 1, rows: [{ id, status: 0 }] })
  // Two decisions in a row, 3 and then 1, must leave one unread message, the one about the pass.
  // That pass also locks the application, so the update after it is refused.
  await post('admin', 'verify', { id, status: 3 })
  await post('admin', 'verify', { id, status: 1 })
  expect((await post('teacher', 'update', { ...APPLICANT, id })).status).toBe(400)
  const news = async () =>
    (await demo.pending('teacher')).flatMap(({ title, content }) => (title === '报名审核' ? content : []))
  expect(await news()).toEqual(['程小满通过面试。'])
  // Going back to 3 unlocks the application for its owner, whose withdrawal then clears the unread
  // message.
  await post('admin', 'verify', { id, status: 3 })
  await post('teacher', 'delete', { ids: id })
  expect(await news()).toEqual([])
})
