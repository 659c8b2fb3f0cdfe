import { expect, test, vi } from 'vitest'
import { pages } from '@/runtime/pages'
import { $uStore } from '@/store'
import { filterFor, summaryOf, teachingGroups } from './filter'
import { attachField } from './records'
import { evaluatorByPort, evaluatorBySide, isBureauSide, sideMixin, unitFields } from './side'

test.each([
  ['a school', 'school', 0, 0, [9, 9, { bureau: 9, school_id: 5 }, '2025-2026学年·下学期']],
  ['a bureau', 'bureau', 1, 0, [5, 5, { bureau: 5, school_id: '-1' }, '2025-2026学年·全年级·全学科']],
  ['a bureau at its superior’s work', 'bureau', 1, 1, [9, 5, { bureau: 9, school_id: 5 }, '2025-2026学年']],
  ['a higher bureau', 'bureau', 2, 0, [5, 5, { bureau: 5, school_id: '-1' }, '2025-2026学年']],
])('whose rules, evidence and filters %s has', (_who, port, level, flag, expected) => {
  $uStore('vuex_user.userInfo', { uniquecode: 'usr1' })
  $uStore('vuex_user.port', port)
  $uStore('vuex_user.school', { id: 5, bureau: 9, level })
  $uStore('vuex_device.workbenchup', flag)
  const summary = summaryOf({ year: '2025-2026', semester: 1 }, teachingGroups())
  expect([evaluatorBySide(), evaluatorByPort(), unitFields('-1'), summary]).toEqual(expected)
})

test('after a reload a bureau is still at its superior’s work', () => {
  const keepQuery = vi.spyOn(pages, 'keepQuery').mockReturnValue()
  const page = { options: { evaluate: '3' } }
  const open = (query: Record<string, string>) => sideMixin.onLoad?.call({ $page: page } as never, query)
  $uStore('vuex_user.port', 'bureau')
  $uStore('vuex_device.workbenchup', 1)
  open(page.options)
  expect(keepQuery).toHaveBeenCalledWith({ evaluate: '3', workbenchup: 1 }, page)
  $uStore('vuex_device.workbenchup', 0)
  expect(isBureauSide()).toBe(true)
  open({ evaluate: '3', workbenchup: '1' })
  expect(isBureauSide()).toBe(false)
})

test('a saved record is listed under its own year', () => {
  const filter = { year: '2025-2026', semester: 1, grade_id: 8 }
  expect(filterFor(filter, { year: '2024-2025', semester: 0, grade_id: '8' })).toEqual({
    year: '2024-2025',
    grade_id: 8,
  })
})

test('the last file leaves as an empty text', () => {
  expect([attachField([], '/a.pdf,教案'), attachField([])]).toEqual([{ attach: '' }, {}])
})
