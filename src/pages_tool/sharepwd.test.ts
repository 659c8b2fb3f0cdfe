import { expect, it } from 'vitest'
import { semesterForm, yearFault } from './sharepwd'

it.each([
  ['2024-2025', ''],
  ['2024-2026', '学年之间间隔一年'],
  ['2025-2024', '学年第一个要小于第二个'],
  ['1999-2000', '学年格式不正确'],
])('checks the school year %s', (year, fault) => expect(yearFault(year)).toBe(fault))

it('shows a term’s saved dates, and none for a new term', () => {
  const year = '2024-2025'
  const records = [{ id: 4, year, semester: '0', starttime: '2024-09-01 08:00' }]
  expect(semesterForm(records, { year, semester: 0 })).toMatchObject({
    id: 4,
    semesterstart: '2024-09-01',
    semesterend: '',
  })
  expect(semesterForm(records, { year, semester: 1 })).toMatchObject({
    id: 0,
    semester: 1,
    semesterstart: '',
  })
})
