/*
 * Checks through the endpoints that slips stay with their owner, that an answer is final, and that
 * the leave of a day can be found from the census.
 */
import { expect, test } from 'vitest'
import { useService } from '../core/testing.ts'

const demo = useService('2026-02-10 10:00')

test.each(['Salary', 'Attendance'])(
  'a slip of %s goes to its owner alone and is confirmed once',
  async (kind) => {
    const path = `/Electronic.${kind}`
    const [owner, other] = [demo.as('teacher'), demo.as('bureau')]
    const { data } = await owner.get(`${path}/index`)
    // Both runs expect one pending slip of each kind, although each run confirms one, so they need
    // fresh data.
    expect(data).toMatchObject({ total: 3, attendance: 1, salary: 1 })
    const { id, memcode } = data.rows[0]
    // The bureau's account names the teacher's `memcode` and still gets nothing.
    expect((await other.get(`${path}/index`, { memcode })).data.rows).toEqual([])
    expect((await other.get(`${path}/view`, { id })).status).toBe(400)
    expect((await other.post(`${path}/update`, { id, status: 1 })).status).toBe(400)
    expect((await owner.post(`${path}/update`, { id, status: 1 })).status).toBe(200)
    expect((await owner.post(`${path}/update`, { id, status: 2 })).status).toBe(400)
    // In February 2026 the three slips are for January, December and November, so two fall in
    // 2025.
    expect((await owner.get(`${path}/index`, { year: 2025 })).data.total).toBe(2)
    expect((await owner.get(`${path}/index`, { yearmonth: '2026-1' })).data.rows).toMatchObject([
      { id, status: 1 },
    ])
  },
)

test('the days of the census have their leave, for the owner only', async () => {
  const [{ id, memcode }] = demo.school.slips.attendance
  const { census } = (await demo.as('teacher').get('/Electronic.Attendance/view', { id })).data
  // The second day belongs to the leave without a reported return, hence the empty `back_time`
  // below.
  const query = { dayinfo: Object.keys(JSON.parse(census))[1], memcode }
  expect((await demo.as('teacher').get('/Electronic.Attendance/leave', query)).data).toMatchObject([
    { back_time: '' },
  ])
  expect((await demo.as('bureau').get('/Electronic.Attendance/leave', query)).data).toEqual([])
})
