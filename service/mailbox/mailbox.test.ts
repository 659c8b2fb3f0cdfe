/*
 * Checks the mailbox by sending requests as different accounts. One test covers who can learn of
 * an anonymous letter, the other the order in which a letter may be changed, answered and rated.
 */
import { expect, test } from 'vitest'
import { useService } from '../core/testing.ts'

const demo = useService()
/**
 * Here 0 means anonymous and 1 public.
 */
const LETTER = { title: '午餐', content: '<p>汤太凉</p>', type: 4, anonymous: 0 }

const post = (account: string, action: string, fields: object) =>
  demo.as(account).post(`/Electronic.Suggest/${action}`, fields)
const list = async (account: string, query = {}) =>
  (await demo.as(account).get('/Electronic.Suggest/index', query)).data

test('an anonymous letter reaches the answerers alone, without a trace of its writer', async () => {
  const office = await demo.connect('office')
  const { uniquecode, name } = demo.member('parent')
  const { id } = (await post('parent', 'add', { ...LETTER, memcode: uniquecode })).data
  expect(await office.hears('server')).toMatchObject({ type: 'Suggest' })
  const received = await list('admin', { title: '午餐' })
  expect(received).toMatchObject({ total: 1, access: 1 })
  await post('admin', 'receipt', { id, receipt: '已加保温桶' })
  const { send } = (await demo.as('admin').get('/Message/index')).data
  // Looks for the writer's code and name in the three places an answerer sees: the list, the sent
  // messages and the pushed frames.
  expect(JSON.stringify([received, send, office.frames])).not.toMatch(new RegExp(`${uniquecode}|${name}`))
  // A teacher who can't answer sees just their own letters, whatever code the query names.
  expect(await list('teacher', { title: '午餐', uniquecode })).toMatchObject({ total: 0, access: 0 })
})

test('only the writer changes a letter, until it is answered, and rates the answer once', async () => {
  const { id } = (await post('parent', 'add', LETTER)).data
  // The steps share one letter and build on each other, so their order matters. An `add` with an
  // id is an edit, which works before the reply and fails after it.
  const steps: [account: string, action: string, fields: object, status: number][] = [
    ['office', 'add', LETTER, 400],
    ['office', 'delete', {}, 400],
    ['parent', 'add', LETTER, 200],
    ['parent', 'addDegree', { satisfaction: 5 }, 400],
    ['parent', 'receipt', { receipt: '好' }, 400],
    ['office', 'receipt', { receipt: '已加保温桶' }, 200],
    ['parent', 'add', LETTER, 400],
    ['parent', 'delete', {}, 400],
    ['office', 'addDegree', { satisfaction: 5 }, 400],
    ['parent', 'addDegree', { satisfaction: 5 }, 200],
    ['parent', 'addDegree', { satisfaction: 1 }, 400],
  ]
  for (const [account, action, fields, status] of steps)
    expect((await post(account, action, { id, ids: id, ...fields })).status, `${account} ${action}`).toBe(
      status,
    )

  // Nobody has a letter before them that is answered and rated.
  for (const account of ['admin', 'office', 'parent'])
    expect(JSON.stringify(await demo.pending(account))).not.toContain(`msgid=${id}`)

  // Tab 1 holds answered letters without a rating, tab 2 the rated ones.
  const tabs = ['0', '1,2,3,4,5'].map((satisfaction, at) => ({ value: at + 1, receipt: '1', satisfaction }))
  // The filters ask for unanswered letters, but the linked letter is rated, so msgid has to switch
  // to tab 2.
  const linked = await list('parent', { msgid: id, receipt: '-1', satisfaction: '0', tabs })
  expect([linked.msgidstatus, linked.rows[0].id]).toEqual([2, id])
})
