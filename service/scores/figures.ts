// Only scores are stored. Ranks, their changes and averages are computed from them for each request.
import type { SchoolClass } from '../core/index.ts'

/** Figures by subject key. */
export type BySubject<Value = number> = Record<string, Value>

export interface Result {
  id: number
  stucode: string
  classcode: string
  /** A subject that the student missed has no entry. */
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
  /** Full marks, in the exam's order of subjects. */
  info: BySubject
  /** Those that sat it, under their names of that time: next year they are in another grade. */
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

/** Leaves out the subjects without a figure. */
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

/** Only then does the total compare with others. */
const satAll = ({ info }: Exam, { result }: Result) => Object.keys(info).every((key) => key in result)

/** Equal scores share a rank. */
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

/** A student's results in a grade's exams, in the order of `exams`. */
export function historyOf(exams: Exam[], stucode: string, grade_id: number) {
  return exams.flatMap((exam) => {
    const own = exam.grade_id === grade_id && exam.results.find((row) => row.stucode === stucode)
    return own ? [{ exam, own }] : []
  })
}

const moved = (from?: number, to?: number) => (from && to ? from - to : undefined)

/** `exams` are newest first. A student's first exam has no changes. */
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

/** Of one class, or of the whole grade. Who missed a subject doesn't lower its average. */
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

/** For each class, how many sat the exam and how many moved up or down in the school. */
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
