import { expect, test } from 'vitest'
import { $uStore } from '@/store'
import { summaryOf, teachingGroups } from './filter'
import { attachField } from './records'
import { evaluatorByPort, evaluatorBySide, unitFields } from './side'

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

test('the last file leaves as an empty text', () => {
  expect([attachField([], '/a.pdf,教案'), attachField([])]).toEqual([{ attach: '' }, {}])
})
