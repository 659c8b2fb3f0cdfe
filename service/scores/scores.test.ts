/*
 * Checks the figures on two small handmade exams, then the rights and replies by sending requests
 * as the demo accounts. The later tests rely on the seeded exams and on fixed class ids, and some
 * change members or classes in the live school to see how the next reply reacts.
 */
import { expect, test } from 'vitest'
import { classCode } from '../core/index.ts'
import { useService, type Json } from '../core/testing.ts'
import { averages, gradeRows, rankedRow, type BySubject, type Exam } from './figures.ts'

const demo = useService()
const ask = (account: string, action: string, params = {}) =>
  demo.as(account).get(`/Electronic.Examresult/${action}`, params)
/**
 * The newest exam of the grade, because the seed sorts exams newest first.
 */
const lastExam = (grade: number) => demo.school.scores.exams.find(({ grade_id }) => grade_id === grade)!

test('ranks, changes and averages follow from the scores', () => {
  const exam = (examtime: number, scores: BySubject[]): Exam => ({
    ...{ school_id: 1, grade_id: 8, year: '', title: '', examtime, info: { maths: 100, english: 100 } },
    classes: ['a', 'b'].map((classcode) => ({ classcode, classname: classcode, class_name: 1 })),
    results: scores.map((result, id) => ({ id, stucode: `stu${id}`, classcode: id < 2 ? 'a' : 'b', result })),
  })
  // Totals are 100, 180 and 140, so the first student is second of two in class a and third of
  // three in the grade.
  const first = exam(1, [
    { maths: 50, english: 50 },
    { maths: 90, english: 90 },
    { maths: 70, english: 70 },
  ])
  // The second student has no English score. The first now totals 157 against 160 for the third:
  // first in class, second in the grade, up one place in both.
  const second = exam(2, [{ maths: 80, english: 77 }, { maths: 95 }, { maths: 80, english: 80 }])
  const exams = [second, first]
  expect(rankedRow(exams, first, first.results[0])).not.toHaveProperty('schoolrankT')
  expect(rankedRow(exams, second, second.results[0])).toMatchObject({
    ...{ total: 157, classrank: 1, schoolrank: 2, classrankT: 1, schoolrankT: 1 },
    subjectrank: { maths: 2, english: 2 },
  })
  // First in maths both times: a change of 0 is kept, and only subjects without a value are left
  // out.
  expect(rankedRow(exams, second, second.results[1]).subjectrankT).toEqual({ maths: 0 })
  expect(rankedRow(exams, second, second.results[1])).not.toHaveProperty('schoolrank')
  // Only complete results count for the total: (157 + 160) / 2. Single subjects use whoever sat
  // them, so English is (77 + 80) / 2 = 78.5.
  expect(averages(second).avg).toBe(158.5)
  expect(averages(second).avg2).toEqual({ maths: 85, english: 78.5 })
  // The second student has no rank in the grade, hence no change: counted in total, but neither
  // forward nor backward.
  expect(gradeRows(exams, second)[0]).toMatchObject({
    ...{ total: 2, forward: 1, backward: 0 },
    subjectes: { english: { total: 1, forward: 1, backward: 0 } },
  })
})

test('a parent reads the children’s rows and nobody else’s, whatever the request carries', async () => {
  const { examtime, results } = lastExam(8)
  const son = demo.member('student').uniquecode
  const other = results.find(({ stucode }) => stucode !== son)!
  // The mastercode names a teacher, to show that rights follow the account that asks and not the
  // parameters.
  const claim = { classcode: classCode(14), examtime, mastercode: demo.member('teacher').uniquecode }
  const { rows } = (await ask('parent', 'classIndex')).data
  expect(new Set(rows.map(({ classname }: Json) => classname))).toEqual(new Set(['七年级1班', '三年级1班']))
  // An array in toMatchObject must also match in length, so this proves that there is exactly one
  // row.
  expect((await ask('parent', 'classDetail', claim)).data.rows).toMatchObject([{ stucode: son }])
  const trend = (await ask('parent', 'classTrend', claim)).data
  expect(Object.keys(trend.stues)).toEqual([son])
  // Searches the whole reply as text, so the other student's code may not turn up in any field.
  expect(JSON.stringify(trend)).not.toContain(other.stucode)
  for (const [action, params] of [
    ['stuDetail', { ...claim, id: other.id }],
    ['stuDetail', { ...claim, stucode: other.stucode }],
    ['stuTrend', { stucode: other.stucode, grade_id: 8 }],
    ['classDetail', { classcode: classCode(15), examtime }],
    ['gradeDetail', { grade_id: 8, examtime }],
  ] as const)
    expect((await ask('parent', action, params)).msg).toBe('没有查看该成绩的权限')
})

test('teachers read their classes, a grade’s head the own grades, the office all', async () => {
  const grades = async (account: string) =>
    new Set((await ask(account, 'gradeIndex')).data.rows.map(({ grade_id }: Json) => grade_id))
  for (const account of ['office', 'admin']) expect(await grades(account)).toEqual(new Set([4, 8, 9]))
  expect(await grades('colleague')).toEqual(new Set())
  const third = { classcode: classCode(11), examtime: lastExam(4).examtime }
  expect((await ask('colleague', 'classDetail', third)).status).toBe(400)
  // Turns the colleague into the head of grade 4. The same request that was refused above must now
  // succeed.
  Object.assign(demo.member('colleague'), { role_id: '6', grade_ids: '4' })
  expect(await grades('colleague')).toEqual(new Set([4]))
  expect((await ask('colleague', 'classDetail', third)).status).toBe(200)
})

test('a student’s trend comes newest first', async () => {
  const { stucode } = lastExam(9).results[0]
  const { rows } = (await ask('leader', 'stuTrend', { stucode, grade_id: 9 })).data
  // The seed gives this grade 22 weekly tests, the 22nd 10 days ago and the first 94, so the
  // highest number comes first.
  expect([rows.length, rows[0].title]).toEqual([22, '第22次随堂测验'])
})

test('after a change of class a family still reads the former exams', async () => {
  const student = demo.member('student')
  const [place] = student.classes
  // Only the member's class changes; the stored results keep the code of class 14.
  student.classes = [{ ...place, class_id: 15, fromid: classCode(15) }]
  const { rows } = (await ask('student', 'classIndex', { classcode: classCode(15) })).data
  expect(new Set(rows.map(({ classname }: Json) => classname))).toEqual(new Set(['七年级1班']))
  const claim = { classcode: classCode(14), examtime: lastExam(8).examtime }
  expect((await ask('student', 'classDetail', claim)).data.rows).toMatchObject([
    { stucode: student.uniquecode },
  ])
})

test('an exam keeps its classes as they were when one of them moves up a grade', async () => {
  const { examtime, year } = lastExam(8)
  const exam = { classcode: classCode(14), examtime, year }
  const readers = ['teacher', 'parent', 'student', 'colleague', 'admin']
  const seen = async (account: string) => [
    (await ask(account, 'classIndex', { classcode: classCode(14) })).data.rows,
    (await ask(account, 'classDetail', exam)).data,
    (await ask(account, 'classTrend', exam)).data,
    (await ask(account, 'getClasses', exam)).data,
  ]
  const gradeHead = Object.assign(demo.member('colleague'), { role_id: '6', grade_ids: '8' })
  // Without classes of their own, the colleague can read class 14 only through the grade.
  gradeHead.classes = []
  const before = await Promise.all(readers.map(seen))
  const chart = (await ask('colleague', 'gradeDetail', { grade_id: 8, examtime })).data
  // parseInt stops at the first character that isn't a digit: "2025-2026" gives 2025, and the edit
  // then carries "2026-2027".
  const nextYear = Number.parseInt(year) + 1
  const edit = { id: 14, grade_id: 9, year: `${nextYear}-${nextYear + 1}`, class_name: 1 }
  expect((await demo.as('teacher').post('/Unit.SchoolClass/add', edit)).msg).toBe('修改成功')

  // The head of grade 8 is among the readers, so this also shows that the exam's own grade counts,
  // not the one the class is in now.
  expect(await Promise.all(readers.map(seen))).toEqual(before)
  expect((await ask('colleague', 'gradeDetail', { grade_id: 8, examtime })).data).toEqual(chart)
  expect((await ask('colleague', 'classDetail', { ...exam, classcode: classCode(16) })).msg).toBe(
    '没有查看该成绩的权限',
  )
})

test('a class that missed an exam finds it empty', async () => {
  // Finds the exam that the seed cuts to one class. The second class is then known only from
  // today's classes, and its grade leads to the exam.
  const missed = demo.school.scores.exams.find(({ grade_id, classes }) => grade_id === 4 && !classes[1])!
  const { title, rows } = (await ask('admin', 'classDetail', { ...missed, classcode: classCode(12) })).data
  expect([title, rows]).toEqual([missed.title, []])
})
