/*
 * Exercises the evaluation operations through the demo service: items, their rules and the
 * evidence filed under them. Each test changes data as one account and reads it back as another,
 * so that it covers both the result and who is let in. Accounts outside the school and its bureau,
 * such as bureau2 and parent, serve as the strangers who must get a 400. The small helpers add the
 * shared path prefix and look up items by name, since their ids come from the seed.
 */
import { expect, test } from 'vitest'
import { useService, type Json } from '../core/testing.ts'
import { itemNamed } from './tables.ts'

/**
 * The clock is fixed because the evidence searches below expect a record created now to fall in
 * May 2026.
 */
const demo = useService('2026-05-20 10:00')
const get = (account: string, path: string, params = {}) =>
  demo.as(account).get(`/Electronic.${path}`, params)
const post = (account: string, path: string, params = {}) =>
  demo.as(account).post(`/Electronic.${path}`, params)
const item = (name: string) => itemNamed(demo.school, demo.member('teacher'), name)!
/**
 * Serves rules and evidence, which have a title, as well as rows that have just a name.
 */
const titles = async (account: string, path: string, params: object) =>
  (await get(account, path, params)).data.rows.map(({ title, name }: Json) => title ?? name)

test('items hang below sub-projects, and only their bureau writes them', async () => {
  const { pid, id } = item('备课')
  const query = { school_id: 1, pid }
  expect((await get('teacher', 'Evaluate/index', query)).data).toMatchObject({
    total: 3,
    resourcenum: 0,
    rulenum: 1,
  })
  const fields = { pid, name: '校本研修', scores: 20 }
  for (const stranger of ['teacher', 'bureau2'])
    expect((await post(stranger, 'Evaluate/add', fields)).status).toBe(400)
  const { data: added } = await post('bureau', 'Evaluate/add', fields)
  // Sends the new score alone; the check that follows expects the name to have survived. It reads
  // rows[3] because the three existing items come before the added one.
  await post('bureau', 'Evaluate/update', { id: added, scores: 25 })
  expect((await get('teacher', 'Evaluate/index', query)).data.rows[3]).toMatchObject({
    name: '校本研修',
    scores: 25,
  })
  // Refused because evidence has been filed under this item, whereas the newly added one has none
  // and can go.
  expect((await post('bureau', 'Evaluate/delete', { ids: id })).msg).toMatch('已有材料')
  expect((await post('bureau', 'Evaluate/delete', { ids: added })).status).toBe(200)
})

test('rules come newest first, from their bureau alone', async () => {
  const rule = { evaluate: item('备课').id, title: '补充要求', school_id: 1 }
  expect((await post('teacher', 'EvaluateRule/add', rule)).status).toBe(400)
  const { data: id } = await post('bureau', 'EvaluateRule/add', rule)
  // The empty title replaces the one spread in from rule, which would otherwise be sent as a
  // search term and could hide the older rule.
  expect(await titles('teacher', 'EvaluateRule/index', { ...rule, title: '' })).toEqual([
    '补充要求',
    '教案检查要求',
  ])
  expect((await post('bureau2', 'EvaluateRule/delete', { ids: id })).status).toBe(400)
  expect((await get('parent', 'EvaluateRule/view', { id })).status).toBe(400)
})

test('evidence is changed by its author, field by field, and read by the school and its bureau', async () => {
  // Clears the seeded evidence so that the totals and search counts below come from the one record
  // added here.
  demo.school.evaluation.evidence = []
  const evaluate = item('公开课').id
  const form = {
    evaluate,
    year: '2025-2026',
    semester: 1,
    grade_id: 8,
    title: '示范课',
    attach: '/a.pdf,教案',
  }
  const { data: id } = await post('teacher', 'EvaluateResource/add', { ...form, mem_id: 1 })
  expect((await post('office', 'EvaluateResource/update', { id, title: '别人的' })).status).toBe(400)
  // Sends just attach, and sends it empty: the value must be cleared, not skipped, while the other
  // fields keep what the form gave them.
  await post('teacher', 'EvaluateResource/update', { id, attach: '' })
  expect((await get('bureau', 'EvaluateResource/view', { id })).data).toMatchObject({ ...form, attach: '' })
  for (const stranger of ['parent', 'bureau2'])
    expect((await get(stranger, 'EvaluateResource/view', { id })).status).toBe(400)
  expect(
    (await get('bureau', 'EvaluateResource/teachList', { evaluate, school_id: 101 })).data,
  ).toMatchObject([{ memname: '林晓琳', total: 1 }])
  // Each pair is a search and the number of rows expected. A semester of 0 must act as a filter
  // and find nothing, as the record has 1. The last three titles are dates, which “示范课” doesn't
  // contain, so they have to match by the time of the record. As search is spread last, its year
  // of “2026” replaces the form's “2025-2026”.
  for (const [search, count] of [
    [{ school_id: -1 }, 0],
    [{ semester: 0 }, 0],
    [{ title: '2026-05', yearmonth: '2026-5' }, 1],
    [{ title: '2026-04', yearmonth: '2026-4' }, 0],
    [{ title: '2026/5/1', year: '2026' }, 1],
  ] as const)
    expect(
      await titles('bureau', 'EvaluateResource/index', { evaluate, year: form.year, ...search }),
    ).toHaveLength(count)
})

test('a delete that names a record takes resources out of it, and never deletes evidence', async () => {
  const { evidence } = demo.school.evaluation
  const { id, plan_id, planres_ids } = evidence[0]
  const before = evidence.length
  // Reads the evidence anew on each call, so the resources listed follow from the planres_ids
  // stored at that moment.
  const shown = async () => {
    const { data } = await get('bureau', 'EvaluateResource/view', { id })
    return (
      await demo.as('bureau').get('/Course.PlanRes/prepare', { plan_id, planres_ids: data.planres_ids })
    ).data.rows
  }
  // Relies on the first seeded piece of evidence having a plan with resources of seven different
  // types; removing one must then leave six.
  expect(new Set((await shown()).map(({ type }: Json) => type)).size).toBe(7)
  // An id of 0 still counts as naming a record, so the evidence whose id is in ids must survive.
  // The length check at the end confirms it.
  await post('teacher', 'EvaluateResource/delete', { id: 0, ids: id })
  await post('teacher', 'EvaluateResource/delete', { id, ids: planres_ids[0] })
  expect(await shown()).toHaveLength(6)
  await post('teacher', 'EvaluateResource/delete', { id, ids: planres_ids.join() })
  expect([await shown(), evidence.length]).toEqual([[], before])
})
