import { expect, it, vi } from 'vitest'
import { clock } from '@/runtime/clock'
import { $uStore } from '@/store'
import {
  classChoices,
  ownGrades,
  ownSubjects,
  schoolYears,
  subjectsOfStages,
  yearFilter,
  type Choice,
} from './choices'

const texts = (choices: Choice[]) => choices.map(({ text }) => text).join()

it.each([
  [new Date(2026, 6, 31, 23, 59), '2025-2026,2024-2025,2023-2024'],
  [new Date(2026, 7, 1), '2026-2027,2025-2026,2024-2025'],
])('a school year starts in August: %s', (today, years) => {
  vi.spyOn(clock, 'now').mockReturnValue(today.getTime())
  expect(texts(schoolYears())).toBe(years)
})

it('a filter of school years begins with all of them', () => {
  expect(yearFilter(['2026-2027'])).toEqual([
    { value: '', text: '全部学年' },
    { value: '2026-2027', text: '2026-2027' },
  ])
})

it("subjects come once each, in numeric order, limited to the member's or to a stage", () => {
  const subject = [
    { value: '10', text: '物理', stage: 2 },
    { value: '2', text: '数学', stage: 1 },
    { value: 2, text: '数学', stage: 2 },
    { value: 1, text: '语文', stage: 1 },
  ]
  $uStore('vuex_user', { subject, userInfo: { subject_ids: '10,2' } })
  expect(texts(ownSubjects())).toBe('数学,物理')
  expect(texts(subjectsOfStages('2,3'))).toBe('数学,物理')
  $uStore('vuex_user.userInfo.subject_ids', '')
  expect(texts(ownSubjects())).toBe('语文,数学,物理')
  expect(ownGrades()).toEqual([])
})

it('classes have numbers as values, whatever the contact book holds', () => {
  $uStore('vuex_contact', {})
  expect(classChoices()).toEqual([])
  const classes = [{ id: '15', username: '七年级2班', grade_id: '7' }, null, { id: 3, username: '合唱团' }]
  $uStore('vuex_contact', { classes })
  expect(classChoices()).toEqual([
    { value: 15, text: '七年级2班', grade_id: 7 },
    { value: 3, text: '合唱团', grade_id: 0 },
  ])
})
