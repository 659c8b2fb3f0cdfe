import { expect, test } from 'vitest'
import { filesOf, PaperFilter } from './paper'

const REPLY = {
  subjectes: [{ subject_id: 4, subject_name: '道德与法治' }],
  provinces: ['黑龙江省', '内蒙古自治区'],
  yeares: Array.from({ length: 12 }, (_, age) => String(2025 - age)),
  grades: [{ grade_id: 8, grade_name: '七年级' }],
}

test('opening values become choices if they are on offer, else they hold for the first list only', () => {
  const filter = new PaperFilter({ subject_id: '4', grade_id: '2' })
  const both = { subject_id: '4', grade_id: '2' }
  // The second request is a retry after a failure.
  expect([filter.fieldsFor(1), filter.fieldsFor(1)]).toEqual([both, both])
  filter.take(REPLY)
  expect([filter.subjectPapername, filter.filtertext]).toEqual(['法治', '类型·全国·年份·年级'])
  expect(filter.fieldsFor(2)).toEqual(both)
  expect([filter.fieldsFor(1), filter.fieldsFor(2)]).toEqual([{ subject_id: '4' }, { subject_id: '4' }])
})

test('subjects follow every reply; the other options only the first and a change of subject', () => {
  const filter = new PaperFilter({ grade_id: '8' })
  filter.take(REPLY)
  filter.chosen.province = '内蒙古自治区'
  filter.take({})
  expect([filter.options.subject_id.length, filter.options.year.length]).toEqual([0, 10])
  expect(filter.filtertext).toBe('类型·内蒙·年份·七年级')
  expect(filter.fieldsFor(1)).toEqual({ province: '内蒙古自治区', grade_id: '8' })
  filter.chooseSubject('4')
  expect(filter.fieldsFor(1)).toEqual({ subject_id: '4' })
  filter.take({ yeares: ['2020'] })
  expect([filter.options.year.length, filter.options.province.length]).toEqual([1, 0])
})

test('missing answers give no line', () => {
  expect(filesOf({ paperfile: '/a.pdf,试题', answerfile: '' })).toEqual([{ url: '/a.pdf', name: '试题' }])
})
