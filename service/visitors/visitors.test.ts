/*
 * Plays visits through as visitor, host and gate keeper. Most cases get a key with `keyOf`,
 * announce a visit to the teacher with it, and then compare what each side may do, see and hear.
 * Visitors call without an account, so their key is all that ties them to a visit.
 */
import { expect, test } from 'vitest'
import { useService } from '../core/testing.ts'
import { GATE_CODES } from './seed.ts'

/**
 * The visits announced below start at 09:00 on the following day, so they still lie ahead.
 */
const demo = useService('2026-03-10 10:00')
const VISIT = '/Electronic.Visit'
/**
 * The tabs as the app sends them: undecided, decided but not arrived, and arrived.
 */
const TABS = [
  { value: 0, status: '0', result: '0' },
  { value: 1, status: '1,2', result: '0' },
  { value: 2, status: '1', result: '1,2' },
]

const keyOf = async (code: string, openid?: string) =>
  (await demo.as().get('/Base/getOpenidkey', { code, openid })).data.wxkey

/**
 * A complete, valid announcement. `more` is spread last, so a case can replace or blank any field.
 */
const announce = (openid: string, more = {}) =>
  demo.as().post(`${VISIT}/add`, {
    ...{ openid, name: '魏青', visittype: '55', visittext: '送书', recepttel: demo.member('teacher').mobile },
    ...{ photo: 'image|/uploads/a.jpg|正面', start_time: '2026-03-11 09:00', ...more },
  })

test('a key belongs to the identity that the code proves, and opens only its own visits and uploads', async () => {
  const key = await keyOf('wei')
  const other = await keyOf('zhao', key)
  // Sending the first visitor's key along with another code must not hand that key over.
  expect(other).not.toBe(key)
  expect(await keyOf('wei')).toBe(key)

  const { id, photo } = (await announce(key)).data
  // The stored photo gains a run of digits before its caption.
  expect(photo).toMatch(/^image\|\/uploads\/a.jpg\|\d+\|正面$/)
  const rowsOf = async (query: object) =>
    (await demo.as().get(`${VISIT}/index`, { status: 0, ...query })).data.rows
  expect(await rowsOf({ openid: key })).toMatchObject([{ id, visittype: '拜访(送书)', recept: '林晓琳' }])
  const { uniquecode } = demo.member('teacher')
  // None of these may reveal the visit: no key, another visitor's key, or the host's code in three
  // different fields.
  for (const query of [
    {},
    { openid: other },
    { openid: uniquecode },
    { memcode: uniquecode },
    { receptcode: uniquecode },
  ])
    expect(await rowsOf(query)).toEqual([])
  expect((await announce(other, { id })).status).toBe(400)
  expect((await demo.as().post(`${VISIT}/delete`, { ids: id, openid: other })).status).toBe(400)
  // The host sees the visit but must not see the key, since whoever holds it can change or
  // withdraw the visit.
  expect(
    JSON.stringify(await demo.as('teacher').get(`${VISIT}/index`, { receptcode: uniquecode })),
  ).not.toContain(key)
  expect((await demo.as().post(`${VISIT}/delete`, { ids: id, openid: key })).status).toBe(200)

  expect((await demo.as().upload('a.png', 'x', { openid: key })).status).toBe(200)
  expect((await demo.as().upload('a.png', 'x', { openid: 'guessed' })).status).toBe('102')
})

test('a visit needs a key and a host, except at a bureauable unit', async () => {
  const key = await keyOf('wei')
  expect((await announce('guessed')).msg).toBe('未登录需要授权')
  expect((await announce(key, { recepttel: '19900000000' })).msg).toBe('被访人不存在')
  // The phone number is real but belongs to another unit than the scanned code, so the host isn't
  // found.
  const elsewhere = { uniquecode: GATE_CODES.school, recepttel: demo.member('bureau').mobile }
  expect((await announce(key, elsewhere)).msg).toBe('被访人不存在')
  // Connected before the announcement, to be listening when the notice goes out.
  const head = await demo.connect('bureau')
  // Host and photo may both be blank here, because the bureau's code needs no approval.
  const { data } = await announce(key, { uniquecode: GATE_CODES.bureau, recepttel: '', photo: '' })
  expect(data).toMatchObject({ status: 1, number: 1, recept: demo.member('bureau').name, recepttel: '' })
  expect(await head.hears('notice')).toMatchObject({ title: '来访提醒', query: `msgid=${data.id}&act=add` })
  const query = { receptcode: 'any', ...TABS[1], tabs: TABS }
  // Looks for the visit among others, as the seed also contains an agreed visit to the bureau.
  expect((await demo.as('bureau').get(`${VISIT}/index`, query)).data.rows).toContainEqual(
    expect.objectContaining({ id: data.id }),
  )
})

test('the host hears that an agreed visit was withdrawn, and is asked about it no longer', async () => {
  const key = await keyOf('wei')
  const { id } = (await announce(key)).data
  // Filters by the visitor's name, since the teacher may have other messages waiting.
  const pending = async () =>
    (await demo.pending('teacher')).flatMap(({ content, title }) => (content.includes('魏青') ? title : []))
  expect(await pending()).toEqual(['来访待审批'])
  await demo.as('teacher').post(`${VISIT}/agree`, { id, status: 1 })
  // Agreeing ends the request, so the list is empty before the withdrawal adds its own message.
  expect(await pending()).toEqual([])
  await demo.as().post(`${VISIT}/delete`, { ids: id, openid: key })
  expect(await pending()).toEqual(['来访已取消'])
})

test('the visitor no longer has the approval before them once they have arrived', async () => {
  const visit = demo.school.visitors.visits.find(({ visittext }) => visittext === '送课外读物样书')!
  // The seeded owner is an expired key without a member. An account has to own the visit for its
  // messages to be readable.
  visit.owner = demo.member('parent').uniquecode
  const pending = async (account: string) =>
    (await demo.pending(account)).flatMap(({ query, title }) =>
      query.startsWith(`msgid=${visit.id}&`) ? title : [],
    )
  await demo.as('teacher').post(`${VISIT}/agree`, { id: visit.id, status: 1 })
  expect(await pending('parent')).toEqual(['预约已通过'])
  await demo.as('gate').post(`${VISIT}/gate`, { id: visit.id, status: 1 })
  // Arrival ends the visitor's message. The host's remains, because it is sent after the old ones
  // are ended.
  expect([await pending('parent'), await pending('teacher')]).toEqual([[], ['来访提醒']])
})

test('whoever the gate turns away counts as refused, not as arrived', async () => {
  const { id } = (await announce(await keyOf('wei'))).data
  await demo.as('teacher').post(`${VISIT}/agree`, { id, status: 1 })
  await demo.as('gate').post(`${VISIT}/gate`, { id, status: 2 })
  const visit = demo.school.visitors.visits.find((one) => one.id === id)
  expect(visit).toMatchObject({ status: 2, result: 0, result_time: 0 })
  // Once turned away, a visitor can't be let in by a second decision on the same visit.
  expect((await demo.as('gate').post(`${VISIT}/gate`, { id, status: 1 })).status).toBe(400)
})

test('the host decides once, then the gate; a link follows the visit from tab to tab', async () => {
  const host = await demo.connect('teacher')
  const key = await keyOf('wei')
  const { id } = (await announce(key)).data
  expect(await host.hears('server')).toMatchObject({ type: 'visit' })
  expect((await host.hears('notice')).query).toBe(`msgid=${id}&act=add`)
  // `msgid` names the linked visit, and `msgidstatus` in the answer is the `value` of the tab that
  // holds it.
  const linked = async (account: string) =>
    (await demo.as(account).get(`${VISIT}/index`, { receptcode: 'any', ...TABS[0], tabs: TABS, msgid: id }))
      .data
  const decide = async (account: string, way: string) =>
    (await demo.as(account).post(`${VISIT}/${way}`, { id, status: 1 })).status

  // The gate can't act before the host has decided, the office isn't the host, and the teacher
  // doesn't keep the gate.
  expect([
    await decide('gate', 'gate'),
    await decide('office', 'agree'),
    await decide('teacher', 'gate'),
  ]).toEqual([400, 400, 400])
  expect([await decide('teacher', 'agree'), await decide('teacher', 'agree')]).toEqual([200, 400])
  expect((await announce(key, { id })).msg).toBe('已经审批，不可修改')
  // The same agreed visit is decided for the host but still waiting for the gate.
  expect([(await linked('teacher')).msgidstatus, (await linked('gate')).msgidstatus]).toEqual([1, 0])
  expect([await decide('gate', 'gate'), await decide('gate', 'gate')]).toEqual([200, 400])
  const { msgidstatus, rows } = await linked('teacher')
  // With `result` at 1, the visit has moved on to the tab of arrivals.
  expect(msgidstatus).toBe(2)
  expect(rows[0]).toMatchObject({ id, result: 1, result_time: expect.any(Number) })
})
