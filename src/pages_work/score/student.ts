import type { ChartData } from '@/kit/chart/data'
import type { Loose } from '@/store'
import {
  examDay,
  figure,
  getExamSubject,
  namedAverage,
  namedRow,
  ranksIn,
  TOTAL,
  type Average,
  type BySubject,
  type Exam,
  type Ranks,
  type ResultRow,
  type SubjectNames,
} from './exam'

export type StudentResult = ResultRow & Exam & { info?: BySubject; avgs?: Average; avgs2?: Average }
export type StudentTrend = { subjectes?: SubjectNames; rows?: StudentResult[] }

/** A line of the table. `total` is the maximum score, `avg` the class's average and `avg2` the grade's. */
export type ScoreLine = Ranks & { name: string; score?: Loose; total?: number; avg?: number; avg2?: number }

export type TrendExam = Exam & { id?: Loose; scoreArr: ScoreLine[] }

export const [SCORES, RANKS] = [0, 1]
export const VIEWS = [
  { value: SCORES, text: '分数' },
  { value: RANKS, text: '排名' },
]

const CHARTED_EXAMS = 20

const nonZero = (value: unknown) => figure(value) || undefined
const rounded = (value: unknown) => Math.round(figure(value)) || undefined
const change = (before: unknown, now: unknown) =>
  figure(before) && figure(now) ? figure(before) - figure(now) : undefined

const fullMarks = (info?: BySubject) =>
  Object.values(getExamSubject(info)).reduce((sum: number, marks) => sum + figure(marks), 0)

function subjectLines(exam: StudentResult, info?: BySubject, previous?: StudentResult): ScoreLine[] {
  return Object.entries(exam.result ?? {}).map(([name, score]) => ({
    name,
    score,
    total: nonZero(info?.[name]),
    classrank: nonZero(exam.subjectrank2?.[name]),
    schoolrank: nonZero(exam.subjectrank?.[name]),
    classrankT: change(previous?.subjectrank2?.[name], exam.subjectrank2?.[name]),
    schoolrankT: change(previous?.subjectrank?.[name], exam.subjectrank?.[name]),
    avg: rounded(exam.avgs?.avg2?.[name]),
    avg2: rounded(exam.avgs2?.avg2?.[name]),
  }))
}

/** The lines for an exam: its subjects, followed by the total. */
export function detailLines(exam: StudentResult): ScoreLine[] {
  return [
    ...subjectLines(namedRow(exam), getExamSubject(exam.info)),
    { name: TOTAL.text, score: exam.total, total: fullMarks(exam.info), ...ranksIn(exam, '') },
  ]
}

function getExamScore(exam: StudentResult, info?: BySubject, previous?: StudentResult): ScoreLine[] {
  const subjects = subjectLines(exam, info, previous)
  const total = {
    name: TOTAL.text,
    score: exam.total,
    total: fullMarks(info),
    classrank: exam.classrank,
    schoolrank: exam.schoolrank,
    classrankT: change(previous?.classrank, exam.classrank),
    schoolrankT: change(previous?.schoolrank, exam.schoolrank),
    avg: rounded(exam.avgs?.avg),
    avg2: rounded(exam.avgs2?.avg),
  }
  return subjects.length ? [total, ...subjects] : []
}

/** The exams with their changes. Rows are newest first, so the previous exam is the next row. */
export function examList({ rows, subjectes }: StudentTrend, info?: BySubject): TrendExam[] {
  const marks = getExamSubject(info)
  const exams = (rows ?? []).map((row) => ({
    ...namedRow(row, subjectes),
    avgs: namedAverage(row.avgs ?? {}, subjectes),
    avgs2: namedAverage(row.avgs2 ?? {}, subjectes),
  }))
  return exams.map((exam, index) => ({ ...exam, scoreArr: getExamScore(exam, marks, exams[index + 1]) }))
}

export const lineOf = (exam: TrendExam | undefined, subject: string) =>
  exam?.scoreArr.find(({ name }) => name === subject)

export function studentChart(exams: TrendExam[], subject: string, view: number): ChartData {
  const shown = exams.slice(0, CHARTED_EXAMS).reverse()
  const lines = shown.map((exam) => lineOf(exam, subject))
  // Leave a gap for missed subjects: 0 would look like the worst score, or like the best rank.
  const values = (field: Exclude<keyof ScoreLine, 'name'>) => lines.map((line) => line?.[field] ?? null)
  const categories = shown.map(({ examtime }) => examDay(examtime))
  if (view === RANKS) {
    const series = [
      { name: '班级排名', data: values('classrank') },
      { name: '年级排名', data: values('schoolrank') },
    ]
    return { categories, series }
  }
  return {
    categories,
    series: [
      { name: '分数', data: values('score') },
      { name: '班级平均分', type: 'column', data: values('avg') },
      { name: '年级平均分', type: 'column', data: values('avg2') },
    ],
  }
}
