import { beforeEach, expect, test } from 'vitest'
import type { Component } from 'vue'
import { mountPage } from '@/common/page.fixture'
import '@/lib'
import { $uStore } from '@/store'
import { signInTeacher } from '../school.fixture'
import { memArr, subjectArr } from './choices'
import { getDataArr, getDataitem, gridOf, savedItems, type Act } from './record'
import { getTimeText, initList, newForm, openingTime, recordOf } from './setting'
import Setting from './setting.vue'
import Timetable from './timetable.vue'

beforeEach(signInTeacher)

const classes = [{ value: 14, text: '初一(1)班', gradeid: 8, head: false }]
const grades = [{ value: 8, text: '七年级' }]

test.each([
  [{ type: 1, classid: '14', title: '期中' }, '【初一(1)班】期中课程表'],
  [{ type: '1', classid: 15, title: '班级课表课程表' }, '【班级】课程表'],
  [{ type: 2, gradeid: 8, gradename: '初一' }, '【初一】课程表'],
  [{ type: 2, title: '期末课程' }, '期末'],
  [{ title: '期末' }, undefined],
])('the title of %j', (record, title) => {
  expect(getDataitem(record, classes, grades).alltitle).toBe(title)
})

test('a period is a pair, or empty', () => {
  expect(getDataArr('3,41|3|3,4,5', '4')).toEqual([{ subjectid: '3', memid: '41' }, {}, {}, {}])
  expect(getDataArr('|3,41', 1)).toEqual([{}])
})

test('a save rewrites every day of the cycle and keeps the rest', () => {
  const [first, beyond] = [
    { id: 7, numth: 1, numtext: '3,41' },
    { numth: 3, numtext: '9,9' },
  ]
  const record = getDataitem({ total: 2, nums: 4, items: { 1: first, 2: { numth: 2 }, 3: beyond } }, [], [])
  expect(gridOf(record)).toHaveLength(2)
  expect(savedItems(record, [[0, 3]], { subjectid: '5', memid: '52' }, 6)).toEqual([
    { id: 7, numth: 1, memid: 6, numtext: '3,41||5,52|' },
    { numth: 2, memid: 6, numtext: '' },
    beyond,
  ])
  expect(savedItems(record, [[0, 1]], {}, 6)[0].numtext).toBe('')
})

test('the subjects and teachers on offer', () => {
  const values = (list: { value: unknown }[]) => list.map(({ value }) => Number(value))
  const [own, others] = [
    { gradeid: 8, memid: 41 },
    { gradeid: 8, memid: 1 },
  ]
  expect(values(subjectArr(own))).toEqual([1, 3, 4, 12])
  expect(values(subjectArr(others))).toEqual([1])
  expect(values(subjectArr({ ...others, gradeid: 9 }))).toEqual([1, 3, 4, 12, 14, 15])

  const card = (memid: number, role_id: string, grade_ids: string, subject_ids: string) => ({
    memid,
    role_id,
    grade_ids,
    subject_ids,
  })
  $uStore('vuex_contact', {
    mems: [
      card(41, '5', '8', '1'),
      card(42, '9,7', '8,9', '3'),
      card(43, '9', '8', '1'),
      card(44, '6', '18', '1'),
    ],
  })
  $uStore('vuex_group', [
    { id: 14, grouptype: 3, teleList: [{ memid: 41, role: 7 }] },
    {
      id: 14,
      grouptype: 2,
      teleList: [
        { memid: 42, role: 7 },
        { memid: 41, role: 9 },
      ],
    },
  ])
  expect(values(memArr(own, '1'))).toEqual([41])
  expect(values(memArr(others, '1'))).toEqual([41, 42])
  expect(values(memArr({ ...others, classid: 14 }, '1'))).toEqual([42])
  expect(memArr(others, '')).toEqual([])
})

test('times are filled by position and shown padded', () => {
  expect(initList(['7:00-7:40', ''], 8)).toMatchObject({ 0: '7:00-7:40', 1: '9:00-9:45', 7: '' })
  expect(getTimeText('8：5——9:00')).toBe('08:05-09:00')
})

test.each([
  ['a period beyond the usual ones comes after the last', initList([], 8), 7, ['17:00', '17:45']],
  ['a usual time', initList([], 7).fill(''), 1, ['09:00', '09:45']],
  ['all times missing', initList([], 9).fill(''), 8, ['18:00', '18:45']],
  ['an own time', ['7:50-8:30'], 0, ['07:50', '08:30']],
  ['an own time that the period before has reached', ['8:00-9:30', '9:00-9:40'], 1, ['09:45', '10:25']],
  ['midnight', ['22:00-23:30', ''], 1, ['23:45', '23:59']],
  ['an own time that ends before it starts', ['8:00-8:45', '11:45-11:00'], 1, ['11:00', '11:45']],
  ['words in place of a time', ['早读-晨会', '早读-晨会'], 1, ['09:00', '09:45']],
])('the picker opens: %s', (_, times, index, opening) => {
  expect(openingTime(times, index)).toEqual(opening)
})

test.each([
  [{}, '未选择班级或年级'],
  [{ gradeid: 8 }, '班级未选'],
  [{ classid: 15 }, '请完善班级信息'],
  [{ type: 2, classid: 14 }, '年级未选'],
  [{ type: 2, gradeid: 9 }, '请完善年级信息'],
  [{ classid: 14, starttime: '' }, '开始时间不能为空'],
  [{ classid: 14, nums: 8, timelist: initList([], 8) }, '课程时间不能为空'],
  [{ classid: 14, nums: 2, timelist: ['8:00-8:45', '10:30-9:45'] }, '第2节的结束时间要晚于开始时间'],
])('the form %j is refused', (fields, refusal) => {
  expect(recordOf({ ...newForm(), ...fields }, classes, grades)).toBe(refusal)
})

test('what is sent for a class and for a grade', () => {
  const midnight = new Date(2026, 8, 2).getTime() / 1000
  const form = { ...newForm(), classid: '14', gradeid: 9, total: 14, starttime: '2026-09-02' }
  expect(recordOf(form, classes, grades)).toMatchObject({ gradeid: 8, total: 14, starttime: midnight })
  const ofGrade = recordOf({ ...form, type: 2, gradeid: '8' }, classes, grades)
  expect(ofGrade).toMatchObject({ gradeid: 8, total: 7, starttime: midnight })
  expect(ofGrade).not.toHaveProperty('classid')
})

test('what another timetable had is only kept if it is offered', () => {
  const open = <Page>(screen: new () => Page) =>
    mountPage({ extends: screen, render: () => null } as Component).page as Page
  $uStore('vuex_contact', { classes: [{ id: 14, username: '七年级1班', grade_id: 8, headercode: 'usr9' }] })

  const timetable = open(Timetable)
  Object.assign(timetable, { records: [{ id: 1, gradeid: 8, memid: 52 }], subjectid: '3' })
  expect(timetable.subject).toBe('')
  timetable.subject = '1'
  expect([timetable.subject, timetable.subjectid]).toEqual(['1', '1'])

  const setting = open(Setting)
  const ownersOf = (act: Act, classid: number, gradeid: number) => {
    setting.act = act
    setting.open({ classid, gradeid })
    return [setting.formData.classid, setting.formData.gradeid]
  }
  expect([ownersOf('update', 15, 9), ownersOf('copy', 15, 9), ownersOf('copy', 14, 8)]).toEqual([
    [15, 9],
    ['', ''],
    [14, 8],
  ])
})
