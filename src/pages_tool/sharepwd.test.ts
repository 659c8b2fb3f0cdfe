import { expect, it } from 'vitest'
import { semesterOf, yearFault } from './sharepwd'

it.each([
  ['2024-2025', ''],
  ['2024-2026', '学年之间间隔一年'],
  ['2025-2024', '学年第一个要小于第二个'],
  ['1999-2000', '学年格式不正确'],
])('checks the school year %s', (year, fault) => expect(yearFault(year)).toBe(fault))

it('finds a term however its number is written; a new one has no id', () => {
  const year = '2024-2025'
  const records = [{ id: 4, year, semester: '0', starttime: '2024-09-01 08:00' }]
  expect(semesterOf(records, { year, semester: 0 })).toEqual({ ...records[0], semester: 0 })
  expect(semesterOf(records, { year, semester: 1 })).toEqual({ id: 0, year, semester: 1 })
})
