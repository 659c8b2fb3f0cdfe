import { beforeEach, expect, test } from 'vitest'
import { $uStore } from '@/store'
import { getBookInfo, getInfo, getName, readTeachers, writeTeachers } from './course-row'
import { chosenFields, filtertext, startFilter, withGrade, withVersion } from './filter'
import { getView, outSubjects, pageOfTitle } from './outclass/library'
import { signInTeacher } from './school.fixture'

beforeEach(signInTeacher)

test('the filter starts from the class’s grade and a subject of its stage, or from a guest’s link', () => {
  expect(filtertext(startFilter())).toBe('年份·年级·学科·版本·学期')
  expect(filtertext(startFilter(undefined, '4'))).toBe('年份·三年级·科学·版本·学期')
  $uStore('vuex_classes', { grade_id: 8 })
  expect(filtertext(startFilter())).toBe('年份·七年级·法治·版本·学期')
  $uStore('vuex_classes', { grade_id: 77 })
  expect(filtertext(startFilter())).toBe('年份·年级·学科·版本·学期')
  expect(chosenFields(startFilter({ subject_id: '1' }))).toEqual({ subject_id: '1' })
  expect(chosenFields(startFilter({ grade_id: '8', subject_id: '12' }))).toEqual({ grade_id: '8' })
})

test('a student’s filter starts from the grade of their own class', () => {
  $uStore('vuex_user.role', 'stu')
  $uStore('vuex_user.classArr', [{ id: 3, classname: '八年级1班', grade_id: 9 }])
  expect(startFilter()).toMatchObject({ grade_id: '9', subject_id: '4' })
})

test('a new grade keeps the subject if it is taught there; a lone edition is picked', () => {
  const physics = { ...startFilter(), grade_id: '9', subject_id: '12' }
  expect(withGrade(physics, '8', 'own')).toMatchObject({ subject_id: '4', version_id: '1' })
  expect(withGrade({ ...physics, subject_id: '3' }, '4', 'own')).toMatchObject({
    subject_id: '3',
    version_id: '',
  })
  const chinese = { ...physics, subject_id: '1' }
  expect(withVersion(chinese, 'own').version_id).toBe('1')
  expect(withVersion(chinese, 'all').version_id).toBe('')
  expect(withVersion({ ...chinese, version_id: '2' }, 'all').version_id).toBe('2')
})

test.each([
  ['函数', '集合 函数'],
  ['集合的概念', '集合的概念'],
  ['集合与集合运算', '集合 运算'],
])('%s in the module 集合', (plan_name, name) => {
  expect(getName({ plan_name, module_name: '集合' })).toBe(name)
})

test('a row’s info joins only what exists', () => {
  expect(getInfo({ year: '2025-2026', version_name: '统编版', semester: 0 })).toBe('2025-2026·统编版·上册')
  expect(getInfo({ semester: '1' })).toBe('下册')
  expect(getBookInfo({ grade_name: '高一', version_name: '统编版' })).toBe('高一')
  expect(getInfo({ version_name: '统编版' })).toBe('统编版')
})

test('separators in a name don’t shift the teachers', () => {
  const ids = writeTeachers([
    { id: 1, school_name: 'A,B|C %2C', mem_name: '甲' },
    { id: 2, mem_name: '乙' },
  ])
  expect(readTeachers(ids)).toEqual([
    { id: '1', school_name: 'A,B|C %2C', name: '甲' },
    { id: '2', school_name: '', name: '乙' },
  ])
})

test('the library’s subjects are the school’s choice, else the dictionary’s', () => {
  expect(outSubjects().map(({ name }) => name)).toEqual(['科学', '外语', '法治', '语文', '物理'])
  $uStore('vuex_user.unitconfig', {
    101: [{ name: 'out_subjectids', dataes: [{ subject_id: 3, subject_name: '英语' }] }],
  })
  expect(outSubjects()).toEqual([{ value: '3', name: '外语' }])
})

test('which shared lessons and titles open', () => {
  const views = [[], [103], [103, 1], [103, 101]].map((schools) =>
    getView({ sub: schools.map((school_id) => ({ school_id })) }),
  )
  expect(views).toEqual([true, false, true, true])
  const topics = [
    [1, 7],
    [0, 7],
    [0, 17],
    [0, 9],
    [2, 7],
  ]
  expect(topics.map(([topic_type, topic_id]) => pageOfTitle({ title_id: 1, topic_type, topic_id }))).toEqual([
    'detail',
    'detail2',
    'detail3',
    undefined,
    undefined,
  ])
})
