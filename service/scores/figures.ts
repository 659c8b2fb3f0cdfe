// Only scores are stored. Ranks and averages are calculated for each request.
import type { SchoolClass } from '../core/index.ts'

/** Values by subject. */
export type BySubject<Value = number> = Record<string, Value>

export interface Result {
  id: number
  stucode: string
  classcode: string
  /** Subjects that the student missed have no entry. */
  result: BySubject
}

interface ExamClass {
  classcode: string
  classname: string
  class_name: number
}

export interface Exam {
  school_id: number
  grade_id: number
  year: string
  title: string
  examtime: number
  /** The maximum scores, in the order of the exam's subjects. */
  info: BySubject
  /** The classes that took part, with their names at that time, since they move up each year. */
  classes: ExamClass[]
  results: Result[]
}

export const examClass = ({ fromid, classname, class_name }: SchoolClass): ExamClass => ({
  classcode: fromid,
  classname,
  class_name,
})

export const SUBJECT_NAMES: BySubject<string> = {
  chinese: '语文',
  maths: '数学',
  english: '英语',
  ethics: '道德与法治',
  history: '历史',
  science: '科学',
}

export const byName = <Value>(map: BySubject<Value>): BySubject<Value> =>
  Object.fromEntries(Object.entries(map).map(([key, value]) => [SUBJECT_NAMES[key], value]))

const sum = (values: number[]) => values.reduce((all, value) => all + value, 0)
const totalOf = ({ result }: Result) => sum(Object.values(result))
const mean = (values: number[]) => (values.length ? Math.round((sum(values) / values.length) * 10) / 10 : 0)

/** Calculates a value for each subject, leaving out those without any. */
function perSubject<Value>(
  subjects: BySubject,
  figure: (key: string) => Value | undefined,
): BySubject<Value> {
  const figures: BySubject<Value> = {}
  for (const key of Object.keys(subjects)) {
    const value = figure(key)
    if (value !== undefined) figures[key] = value
  }
  return figures
}

/** Whether a student took part in all subjects, so that the total can be compared. */
const satAll = ({ info }: Exam, { result }: Result) => Object.keys(info).every((key) => key in result)

/** A student's rank in each subject. Equal scores have the same rank. */
function ranksIn(exam: Exam, own: Result) {
  const { results } = exam
  const classmates = results.filter(({ classcode }) => classcode === own.classcode)
  const rank = (rivals: Result[], score: (row: Result) => number) =>
    1 + rivals.filter((row) => score(row) > score(own)).length
  const subjectRanks = (rivals: Result[]) =>
    perSubject(own.result, (key) => rank(rivals, ({ result }) => result[key] ?? 0))
  return {
    ...(satAll(exam, own) && {
      classrank: rank(classmates, totalOf),
      schoolrank: rank(results, totalOf),
    }),
    subjectrank: subjectRanks(results),
    subjectrank2: subjectRanks(classmates),
  }
}

/** A student's results in a grade's exams, in the same order as `exams`. */
export function historyOf(exams: Exam[], stucode: string, grade_id: number) {
  return exams.flatMap((exam) => {
    const own = exam.grade_id === grade_id && exam.results.find((row) => row.stucode === stucode)
    return own ? [{ exam, own }] : []
  })
}

const moved = (from?: number, to?: number) => (from && to ? from - to : undefined)

/** A result with ranks and their changes. `exams` are newest first; a student's first exam has no changes. */
export function rankedRow(exams: Exam[], exam: Exam, own: Result) {
  const now = ranksIn(exam, own)
  const last = historyOf(exams, own.stucode, exam.grade_id).find((one) => one.exam.examtime < exam.examtime)
  const before = last && ranksIn(last.exam, last.own)
  const moves = (from: BySubject, to: BySubject) =>
    perSubject(to, (key) => (key in from ? from[key] - to[key] : undefined))
  return {
    ...own,
    total: totalOf(own),
    ...now,
    ...(before && {
      classrankT: moved(before.classrank, now.classrank),
      schoolrankT: moved(before.schoolrank, now.schoolrank),
      subjectrankT: moves(before.subjectrank, now.subjectrank),
      subjectrank2T: moves(before.subjectrank2, now.subjectrank2),
    }),
  }
}

export const resultsOf = (exam: Exam, code: string) =>
  exam.results.filter(({ classcode }) => classcode === code)

export const classesIn = ({ classes }: Exam) => classes.map(({ classcode }) => classcode)

/** The average scores of a class or of the whole grade. Students who missed a subject don't count for it. */
export function averages(exam: Exam, classcode?: string) {
  const rows = classcode ? resultsOf(exam, classcode) : exam.results
  return {
    examtime: exam.examtime,
    ...(classcode ? { classcode } : { grade_id: exam.grade_id }),
    avg: mean(rows.filter((row) => satAll(exam, row)).map(totalOf)),
    avg2: perSubject(exam.info, (key) => mean(rows.flatMap(({ result }) => result[key] ?? []))),
  }
}

const counts = (changes: (number | undefined)[]) => ({
  total: changes.length,
  forward: changes.filter((change = 0) => change > 0).length,
  backward: changes.filter((change = 0) => change < 0).length,
})

/** For each class, the number of students who took part, and how many improved or fell in rank. */
export function gradeRows(exams: Exam[], exam: Exam) {
  return classesIn(exam).map((classcode) => {
    const rows = resultsOf(exam, classcode).map((own) => rankedRow(exams, exam, own))
    const inSubject = (key: string) =>
      counts(rows.filter(({ result }) => key in result).map(({ subjectrankT }) => subjectrankT?.[key]))
    return {
      classcode,
      ...counts(rows.map(({ schoolrankT }) => schoolrankT)),
      subjectes: perSubject(exam.info, inSubject),
    }
  })
}
