import { expect, test } from 'vitest'
import { rowsIn } from '@/common/stored'
import type { ChartData } from '@/kit/chart/data'
import { $uStore } from '@/store'
import {
  classOptions,
  columnsOf,
  parseDataList,
  setFlagArr,
  shownRows,
  startingSubject,
} from './class-detail'
import { setChart2, calcData, setChart1, saveData, studentsOf } from './class-trend'
import { AVERAGE, BACKWARD, FORWARD, getExamSubject, itemOf, setExamSubject } from './exam'
import { classChart, teacherChart, teacherTip, trendChart, type GradeDetail } from './grade'
import { detailLines, examList, lineOf, RANKS, SCORES, studentChart } from './student'

const subjectes = { m: '数学', e: '英语' }
const drawn = ({ series = [] }: ChartData) => Object.fromEntries(series.map(({ name, data }) => [name, data]))

test('subject maps get their names, and broken queries are empty', () => {
  expect(getExamSubject('{"m":1,"x":2}', { ...subjectes, x: '' })).toEqual({ 数学: 1, x: 2 })
  expect(getExamSubject({ m: 1 }, null)).toEqual({ m: 1 })
  for (const broken of [undefined, '{', 'null', '7'])
    expect([itemOf(broken), rowsIn(broken)]).toEqual([{}, []])
})

test('a class’s table counts and filters by the chosen subject, and who missed it comes last', () => {
  const rows = parseDataList({
    subjectes,
    avgs: { avg: 150, avg2: { m: 75 } },
    rows: [
      { stuname: '甲', schoolrank: 2, schoolrankT: 3, subjectrank: { m: 1 }, subjectrankT: { m: -1 } },
      { stuname: '乙', schoolrank: 1, schoolrankT: 0, subjectrank: { m: 2 }, subjectrankT: { m: 2 } },
      { stuname: '丙', schoolrank: 3, schoolrankT: 1, subjectrank: { m: 0 }, subjectrankT: { m: 0 } },
    ],
  })
  const names = (subject: string, flag = '') =>
    shownRows(rows, subject, flag)
      .map(({ stuname }) => stuname)
      .join()
  const counts = (subject: string) => setFlagArr(rows, subject).map(({ text }) => text)
  expect([counts(''), counts('数学')]).toEqual([
    ['进步2人', '退步0人'],
    ['进步1人', '退步1人'],
  ])
  expect([names(''), names('数学'), names('数学', '1')]).toEqual([
    '乙,甲,丙,班平均分',
    '甲,乙,丙,班平均分',
    '乙,班平均分',
  ])
  expect(rows.at(-1)?.result).toEqual({ 数学: 75, 总分: 150 })
  expect(parseDataList({ rows: [], avgs: { avg2: { m: 1 } } })).toEqual([])

  const subjects = setExamSubject({ 数学: 100, 道德与法治: 50 })
  expect(
    columnsOf(subjects, '')
      .map(({ text }) => text)
      .join(),
  ).toBe('姓名,总分,班排名,校排名,数学,道法')
  const option = { value: 'a', text: '', note: '数学' }
  expect([startingSubject(option, subjects), startingSubject({ ...option, headable: 1 }, subjects)]).toEqual([
    '1',
    '',
  ])
})

test('who has left a class finds it alone above its exam', () => {
  $uStore('vuex_contact.classes', [{ fromid: 'b', username: '2班', grade_id: 8, year: '2026-2027' }])
  const exam = { grade_id: 8, year: '2026-2027', classname: '1班' }
  const names = (classcode: string) => classOptions({ ...exam, classcode }).map(({ text }) => text)
  expect([names('a'), names('b')]).toEqual([['1班'], ['2班']])
})

test('in a class’s trend a held rank is progress, no earlier rank is none, and one student can be under both', () => {
  const held = { stucode: 'held', schoolrank: 2, classrankT: 0, schoolrankT: 0 }
  const both = { stucode: 'both', schoolrank: 1, classrankT: 1, schoolrankT: -2 }
  const trend = saveData({
    subjectes,
    stues: { held: '甲' },
    avgs: [{ examtime: 10, classcode: 'a', avg2: { m: 80 } }],
    rows: { 10: { a: [held, both] }, 9: { a: [{ stucode: 'new' }] } },
  })
  const away = { stucode: 'away', subjectrank: { m: 0 }, subjectrankT: { m: 0 }, subjectrank2T: { m: 0 } }
  expect(calcData(saveData({ subjectes, rows: { 9: { a: [away] } } }), '数学', FORWARD)[0].classes.a).toEqual(
    [],
  )
  const chart = (type: number) => drawn(setChart1(trend, calcData(trend, '数学', type), ['a', 'b']))
  expect(chart(FORWARD)).toEqual({ a: [0, 2], b: [0, 0], 合计: [0, 2] })
  expect(chart(BACKWARD).a).toEqual([0, 1])
  expect(studentsOf(trend, calcData(trend, '', FORWARD), '10', 'a').map(({ stuname }) => stuname)).toEqual([
    'both',
    '甲',
  ])
  expect(drawn(setChart2(trend, '数学', ['a']))).toEqual({ a: [0, 80], 校平均分: [0, 0] })
})

test('a teacher is credited only with the classes in which they teach the subject', () => {
  const teaching = (teachname: string, classcode: string, note: string) => ({
    teachcode: teachname,
    teachname,
    classcode,
    note,
  })
  const rows = [
    { classcode: 'a', total: 30, forward: 9, subjectes: { m: { total: 29, forward: 4 } } },
    { classcode: 'b', total: 20, forward: 7 },
  ]
  const detail: GradeDetail = {
    subjectes,
    rows,
    teaches: [teaching('王', 'a', '数学'), teaching('王', 'b', '科学'), teaching('李', 'b', '数学')],
    avgs: [{ examtime: 1, classcode: 'a', avg2: { m: 81 } }],
    avgs2: [{ examtime: 1, avg2: { m: 78 } }],
  }
  const view = { subject: '数学', type: FORWARD, examtime: '1' }
  expect(drawn(teacherChart(detail, view))).toEqual({ a: [4, 0], b: [0, 7] })
  expect(teacherChart(detail, view).max).toBe(29)
  expect(teacherTip(detail, { ...view, type: AVERAGE }, 0)).toBe('王\na：81\n校平均分：78')
  expect(drawn(classChart(detail, view))).toEqual({ 进步人数: [4, 7], 考试人数: [29, 20] })
  const classes = [
    { classcode: 'b', class_name: 10 },
    { classcode: 'a', class_name: 2 },
  ]
  expect(trendChart({ subjectes, classes, rows: { 2: rows, 1: [rows[1]] } }, view).series).toEqual([
    { name: 'a', data: [0, 4] },
    { name: 'b', data: [7, 7] },
  ])
})

test('a student’s lines are found by subject name and compared with the next row', () => {
  const rows = [
    { classrank: 2, result: { m: 90, e: 80 }, subjectrank: { m: 3, e: 5 }, avgs: { avg2: { e: 78.5 } } },
    { classrank: 6, result: { e: 70 }, subjectrank: { e: 4 } },
  ]
  const exams = examList({ subjectes, rows }, { 数学: 100, 英语: 120 })
  expect(lineOf(exams[0], '总分')).toMatchObject({ total: 220, classrankT: 4 })
  expect(lineOf(exams[0], '英语')).toMatchObject({ schoolrankT: -1, avg: 79 })
  expect([lineOf(exams[0], '数学')?.schoolrankT, lineOf(exams[1], '总分')?.classrankT]).toEqual([
    undefined,
    undefined,
  ])
  expect(drawn(studentChart(exams, '数学', SCORES)).分数).toEqual([null, 90])
  expect(drawn(studentChart(exams, '数学', RANKS)).年级排名).toEqual([null, 3])

  const away = { total: 70, classrank: 0, schoolrank: 0, schoolrankT: 5 }
  expect(detailLines(away)[0]).toEqual({ name: '总分', score: 70, total: 0 })
  expect(detailLines({ classrank: 2, classrankT: 1 })[0]).toMatchObject({ classrank: 2, classrankT: 1 })

  const many = examList({
    rows: Array.from({ length: 22 }, (_, age) => ({ total: 22 - age, result: { m: 1 } })),
  })
  expect(drawn(studentChart(many, '总分', SCORES)).分数).toEqual(
    Array.from({ length: 20 }, (_, at) => at + 3),
  )
})
