/** Charts that compare the classes or teachers of a grade, for one exam or a year. */
import type { ChartData, ChartSeries } from '@/kit/chart/data'
import { unique } from '@/lib/arr'
import type { Loose } from '@/store'
import {
  AVERAGE,
  averageOf,
  byClassName,
  examDay,
  figure,
  FORWARD,
  getExamSubject,
  inTimeOrder,
  nameOfClass,
  saveAvg,
  type Average,
  type BySubject,
  type ClassName,
  type SubjectNames,
} from './exam'

type Counts = { total?: Loose; forward?: Loose; backward?: Loose }
type GradeRow = Counts & { classcode: string; subjectes?: BySubject<Counts> }

/** A teacher in a class; `note` is the subject. */
type Teaching = { teachcode: string; teachname: string; classcode: string; note?: string }

type GradeReply = { classes?: ClassName[]; subjectes?: SubjectNames; avgs?: Average[]; avgs2?: Average[] }
export type GradeDetail = GradeReply & {
  title?: string
  info?: BySubject
  teaches?: Teaching[]
  rows?: GradeRow[]
}
export type GradeTrend = GradeReply & { rows?: Record<string, GradeRow[]> }

/** What is shown. `subject` is '' for the total. */
type View = { subject: string; type: number }
type ExamView = View & { examtime?: Loose }

/** The data of a chart. `max` is the highest value on the axis. */
export type GradeChart = ChartData & { max?: number }

const SCHOOL_AVERAGE = '校平均分'

/** The rows with the values of a subject. Rows without any keep those of the total. */
function calcData(rows: GradeRow[] | undefined, subject: string, names?: SubjectNames): GradeRow[] {
  return (rows ?? []).map((row) => ({ ...row, ...getExamSubject(row.subjectes, names)[subject] }))
}

const rowOf = (rows: GradeRow[], code: string) => rows.find(({ classcode }) => classcode === code)
const movedIn = (row: Counts | undefined, type: number) =>
  figure(type === FORWARD ? row?.forward : row?.backward)
const highest = (values: number[]) => Math.max(0, ...values) || undefined

function examAverages({ avgs, avgs2, subjectes }: GradeDetail, { subject, examtime }: ExamView) {
  const ofClasses = saveAvg(avgs, subjectes)
  return {
    ofClass: (classcode: string) => averageOf(ofClasses, { classcode, examtime }, subject),
    ofSchool: averageOf(saveAvg(avgs2, subjectes), { examtime }, subject),
  }
}

export function classChart(detail: GradeDetail, view: ExamView): GradeChart {
  const rows = calcData(detail.rows, view.subject, detail.subjectes)
  const categories = rows.map(({ classcode }) => nameOfClass(detail.classes ?? [], classcode))
  if (view.type === AVERAGE) {
    const { ofClass, ofSchool } = examAverages(detail, view)
    const series: ChartSeries[] = [
      { name: '班平均分', data: rows.map(({ classcode }) => ofClass(classcode)) },
      { name: SCHOOL_AVERAGE, type: 'column', data: rows.map(() => ofSchool) },
    ]
    return { categories, series }
  }
  const totals = rows.map(({ total }) => figure(total))
  const series = [
    {
      name: view.type === FORWARD ? '进步人数' : '退步人数',
      data: rows.map((row) => movedIn(row, view.type)),
    },
    { name: '考试人数', data: totals },
  ]
  return { categories, series, max: highest(totals) }
}

/** The teachers of a subject, each with their classes. */
export function teachersOf({ teaches }: GradeDetail, subject: string) {
  const entries = (teaches ?? []).filter(({ note }) => note === subject)
  return unique(entries, 'teachcode').map(({ teachcode, teachname }) => ({
    teachcode,
    teachname,
    codes: entries.filter((entry) => entry.teachcode === teachcode).map(({ classcode }) => classcode),
  }))
}

export function teacherChart(detail: GradeDetail, view: ExamView): GradeChart {
  const teachers = teachersOf(detail, view.subject)
  const taught = (detail.teaches ?? []).filter(({ note }) => note === view.subject)
  const categories = teachers.map(({ teachname }) => teachname)
  const columns = (valueOf: (code: string) => number, stack: boolean): ChartSeries[] =>
    unique(taught, 'classcode').map(({ classcode }) => ({
      name: nameOfClass(detail.classes ?? [], classcode),
      type: 'column',
      stack,
      data: teachers.map(({ codes }) => (codes.includes(classcode) ? valueOf(classcode) : 0)),
    }))
  if (view.type === AVERAGE) {
    const { ofClass, ofSchool } = examAverages(detail, view)
    const line = { name: SCHOOL_AVERAGE, data: teachers.map(() => ofSchool) }
    return { categories, series: [...columns(ofClass, false), line] }
  }
  const rows = calcData(detail.rows, view.subject, detail.subjectes)
  const students = teachers.map(({ codes }) =>
    codes.reduce((sum, code) => sum + figure(rowOf(rows, code)?.total), 0),
  )
  return {
    categories,
    series: columns((code) => movedIn(rowOf(rows, code), view.type), true),
    max: highest(students),
  }
}

/** The text of a tooltip, with only the classes of this teacher. */
export function teacherTip(detail: GradeDetail, view: ExamView, index: number): string {
  const { teachname, codes } = teachersOf(detail, view.subject)[index]
  const shown = [...codes.map((code) => nameOfClass(detail.classes ?? [], code)), SCHOOL_AVERAGE]
  const lines = (teacherChart(detail, view).series ?? [])
    .filter(({ name = '' }) => shown.includes(name))
    .map(({ name, data }) => `${name}：${figure([data].flat()[index])}`)
  return [teachname, ...lines].join('\n')
}

export function trendChart(trend: GradeTrend, { subject, type }: View, grade_id?: Loose): ChartData {
  const { subjectes } = trend
  const exams = inTimeOrder(trend.rows).map(([examtime, rows]) => ({
    examtime,
    rows: calcData(rows, subject, subjectes),
  }))
  const [avgs, avgs2] = [saveAvg(trend.avgs, subjectes), saveAvg(trend.avgs2, subjectes)]
  const series: ChartSeries[] = [...(trend.classes ?? [])]
    .sort(byClassName)
    .map(({ classcode, classname }) => ({
      name: classname || classcode,
      data: exams.map(({ examtime, rows }) =>
        type === AVERAGE
          ? averageOf(avgs, { classcode, examtime }, subject)
          : movedIn(rowOf(rows, classcode), type),
      ),
    }))
  if (type === AVERAGE) {
    const data = exams.map(({ examtime }) => averageOf(avgs2, { grade_id, examtime }, subject))
    series.push({ name: SCHOOL_AVERAGE, type: 'column', data })
  }
  return { categories: exams.map(({ examtime }) => examDay(examtime)), series }
}
