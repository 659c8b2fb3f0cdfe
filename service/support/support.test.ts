/*
 * Checks through requests that bug reports, complaints and reports about content stay with their
 * author. The cases use the seeded teacher as author and the office account as the outsider.
 */
import { expect, it } from 'vitest'
import { useService } from '../core/testing.ts'

const demo = useService()

it('lists a member their own reports by state and software name', async () => {
  const list = async (account: string, params: Record<string, unknown>) =>
    (await demo.as(account).get('/Soft.Bug/index', { page: 2, limit: 10, status: 2, ...params })).data
  // Twelve seeded reports are fixed, so page 2 at ten a page holds the last two.
  expect(await list('teacher', {})).toMatchObject({ total: 12, rows: { length: 2 } })
  // Two reports come from the classroom screen, but only one of them is fixed.
  expect((await list('teacher', { softname: '大屏' })).total).toBe(1)
  // The sent `uniquecode` is ignored; the filter uses the account that is logged in.
  expect((await list('office', { uniquecode: demo.member('teacher').uniquecode })).total).toBe(0)
})

it.each(['update', 'delete'])('lets only the author %s a report, and only a pending one', async (action) => {
  const send = async (account: string, status: number) => {
    const bug = demo.school.support.bugs.find((row) => row.status === status)
    // Sends the whole row, so `update` gets a note that isn't empty, and adds `ids`, which
    // `delete` reads instead of `id`.
    return (await demo.as(account).post(`/Soft.Bug/${action}`, { ...bug, ids: bug?.id })).status
  }
  // The refused attempts leave the pending report in place for the author's own attempt at the
  // end.
  expect([await send('office', 0), await send('teacher', 1), await send('teacher', 0)]).toEqual([
    400, 400, 200,
  ])
})

it('keeps reports apart from complaints, for their author alone', async () => {
  const [teacher, office] = [demo.as('teacher'), demo.as('office')]
  const { data } = await teacher.post('/Soft.Kefu/add', { flag: 2, content: '群里有广告' })
  // The seeded messages are complaints, so the new report stands alone under flag 2.
  expect((await teacher.get('/Soft.Kefu/index', { flag: 2 })).data.rows).toEqual([data])
  expect((await office.get('/Soft.Kefu/index', { flag: 2 })).data.rows).toEqual([])
  expect((await office.post('/Soft.Kefu/delete', { ids: data.id })).status).toBe(400)
  await teacher.post('/Soft.Kefu/delete', { ids: data.id })
  expect((await teacher.get('/Soft.Kefu/index', { flag: 2 })).data.total).toBe(0)
})
