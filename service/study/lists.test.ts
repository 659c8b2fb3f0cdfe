/*
 * Checks the lists of papers, favourites and featured lessons: filters, page sizes, and whose data
 * a caller gets. The clock stands in March 2026, which decides the school years of the seeded
 * courses.
 */
import { expect, test } from 'vitest'
import { useService, type Json } from '../core/testing.ts'

const demo = useService('2026-03-02 08:00')

test('papers pass all five filters, for guests too; the choices follow the subject alone', async () => {
  const papers = async (query: object) =>
    (await demo.as().get('/Course.Plan/schoolPaperList', { ...query })).data
  const all = await papers({ page: 1, limit: 15 })
  // A page holds 15 rows, while `total` counts all matches.
  expect([all.rows.length, all.total, all.yeares.length]).toEqual([15, 36, 12])
  const filter = { subject_id: 1, type: 1, province: '黑龙江省', year: '2024', grade_id: 8 }
  const one = await papers(filter)
  expect(one.rows.map(({ title }: Json) => title)).toEqual(['2024年黑龙江省七年级语文期中试卷'])
  // Only one paper matches, yet the choices still offer three subjects and five provinces.
  expect([one.subjectes.length, one.provinces.length]).toEqual([3, 5])
  // Each case changes a single filter of a query that finds one paper, so a filter that was
  // ignored would leave the total at 1.
  for (const other of [
    { type: 2 },
    { province: '安徽省' },
    { year: '2023' },
    { grade_id: 9 },
    { title: '数学' },
  ])
    expect((await papers({ ...filter, ...other })).total).toBe(0)
  expect(await papers({ subject_id: 5 })).toMatchObject({ total: 0, types: [], grades: [] })
})

test('the personal space lists the token owner’s plans and favourites, whoever is named', async () => {
  const { mem_id: memid, uniquecode: memcode } = demo.member('teacher')
  // Every request names the teacher, whichever account sends it. Different results can therefore
  // only come from the account. `collect` makes `schoolInList` return favourites.
  const list = async (account: string, path: string) =>
    (await demo.as(account).get(`/Course.Plan/${path}`, { memid, memcode, collect: 1 })).data
  const types = (await list('teacher', 'index')).rows.map(({ type }: Json) => type)
  expect(types.sort()).toEqual([1, 2, 3, 4, 5, 6, 9])
  expect((await list('colleague', 'index')).total).toBe(1)
  expect((await list('teacher', 'schoolInList')).rows).toMatchObject([
    { title: '背影', grade_name: '八年级' },
  ])
  expect((await list('parent', 'schoolInList')).rows).toMatchObject([{ title: '皇帝的新装' }])
})

test('featured lessons tell only their collector when they were kept', async () => {
  // In this subject, only one featured lesson dates from that school year: its 380 days lead back
  // to February 2025.
  const rows = async (account: string) =>
    (await demo.as(account).get('/Course.Plan/goodList', { subject_id: 1, year: '2024-2025' })).data.rows
  expect(await rows('parent')).toMatchObject([{ title: '背影', collecttime: 0 }])
  expect((await rows('teacher'))[0].collecttime).toBeGreaterThan(0)
})
