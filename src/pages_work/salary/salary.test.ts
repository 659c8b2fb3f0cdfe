import { expect, test } from 'vitest'
import { timeText } from '@/common/times'
import { getTime, marksOf } from './attendance'
import { dateFilter, getAttendance, getUnit, payOf } from './slips'

const SLIP = { id: 1, yearmonth: '2024-05', status: 0 }

test('pay less deductions, with whole-number keys first', () => {
  const pay = payOf({
    ...SLIP,
    detail: '{"base":"5000","2":800}',
    attendance: '150',
    field: { base: '基本' },
  })
  expect(pay).toMatchObject({ total: 5800, deducttotal: 150, actual: 5650 })
  expect(pay.items.map(({ label }) => label)).toEqual(['', '基本'])
  expect(payOf({ ...SLIP, detail: '{', deduct: '{"a":0.1,"b":0.2}' }).actual).toBe(-0.3)
})

test('a deduction for absence is explained only when there is one', () => {
  const texts = [1200, 0].map((attendance) => getAttendance({ ...SLIP, attendance, attendancestr: '事假' }))
  expect(texts).toEqual(['事假=1,200.00', '0.00'])
})

test('months are sent without a leading zero, and read from text', () => {
  const may = new Date(2024, 4)
  expect([dateFilter(may, true), dateFilter(may, false), dateFilter(undefined, true)]).toEqual([
    { yearmonth: '2024-5' },
    { year: 2024 },
    {},
  ])
  expect(timeText(SLIP.yearmonth, 'yy年m月')).toBe('2024年5月')
})

test('the unit leaves out what is not found', () => {
  const user = { school: { name: '青禾' }, depart: [{ id: 2, departname: '教务处' }] }
  expect(getUnit({ ...user, userInfo: { school_id: 1, depart_id: '2' } })).toBe('青禾教务处')
  expect(getUnit({ ...user, userInfo: { depart_id: '3' } })).toBe('')
})

test('days with leave are marked, and leave without an end lasts until today', () => {
  expect(marksOf({ census: '{"2024-5-6":0,"2024-5-7":2}' })).toEqual({ '2024-5-7': { title: '2' } })
  expect(getTime({ out_time: '2024-05-07 09:00', start_time: '2024-05-07 08:00' })).toBe(
    '2024-\u206005-\u206007\u00a009:00  至  今天',
  )
})
