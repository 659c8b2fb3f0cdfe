import type { ChartData } from '@/kit/chart/data'
import { toText } from '@/lib/utils'
import type { Loose } from '@/store'
import {
  AVERAGE,
  averageOf,
  bySchoolRank,
  examDay,
  FORWARD,
  inTimeOrder,
  namedRow,
  nameOfClass,
  ranksIn,
  saveAvg,
  type Average,
  type ClassName,
  type Ranks,
  type ResultRow,
  type SubjectNames,
} from './exam'

export type ClassTrendReply = {
  classes?: ClassName[]
  subjectes?: SubjectNames
  /** The students' names, by code. */
  stues?: Record<string, string | undefined>
  avgs?: Average[]
  avgs2?: Average[]
  /** The results by time of the exam and code of the class. */
  rows?: Record<string, Record<string, ResultRow[]>>
}

type Sitting<Row> = { examtime: string; classes: Record<string, Row[] | undefined> }

export type TrendRow = ResultRow & { score?: Loose }

function mapClasses<From, To>(classes: Sitting<From>['classes'], change: (rows: From[]) => To[]) {
  return Object.fromEntries(Object.entries(classes).map(([code, rows]) => [code, change(rows ?? [])]))
}

export function saveData({ classes, subjectes, stues, avgs, avgs2, rows }: ClassTrendReply) {
  return {
    classes: classes ?? [],
    stues: stues ?? {},
    avgs: saveAvg(avgs, subjectes),
    avgs2: saveAvg(avgs2, subjectes),
    exams: inTimeOrder(rows).map(([examtime, byClass]): Sitting<ResultRow> => ({
      examtime,
      classes: mapClasses(byClass, (results: ResultRow[]) => results.map((row) => namedRow(row, subjectes))),
    })),
  }
}

type ClassTrend = ReturnType<typeof saveData>

/** Whether a student counts as improved or fallen. Keeping a rank is an improvement; having no earlier one isn't. */
function counts({ classrankT, schoolrankT }: Ranks, type: number): boolean {
  return [classrankT, schoolrankT].some(
    (change) => toText(change) !== '' && (type === FORWARD ? Number(change) >= 0 : Number(change) < 0),
  )
}

/** For each exam and class, the students who count for this type, with their results in the subject. */
export function calcData({ exams }: ClassTrend, subject: string, type: number): Sitting<TrendRow>[] {
  const kept = (row: ResultRow): TrendRow[] => {
    const ranks = ranksIn(row, subject)
    if (!counts(ranks, type)) return []
    return [{ ...row, ...ranks, score: subject ? row.result?.[subject] : row.total }]
  }
  return exams.map(({ examtime, classes }) => ({
    examtime,
    classes: type === AVERAGE ? {} : mapClasses(classes, (rows: ResultRow[]) => rows.flatMap(kept)),
  }))
}

/** How many students of each class have improved or fallen, for each exam. */
export function setChart1(trend: ClassTrend, counted: Sitting<TrendRow>[], codes: string[]): ChartData {
  const all = ({ classes }: Sitting<TrendRow>) =>
    Object.values(classes).reduce((sum, rows = []) => sum + rows.length, 0)
  return {
    categories: counted.map(({ examtime }) => examDay(examtime)),
    series: [
      ...codes.map((code) => ({
        name: nameOfClass(trend.classes, code),
        type: 'column' as const,
        stack: true,
        data: counted.map(({ classes }) => classes[code]?.length ?? 0),
      })),
      { name: '合计', data: counted.map(all) },
    ],
  }
}

/** The averages of the classes, compared with the school's. */
export function setChart2(
  { exams, classes, avgs, avgs2 }: ClassTrend,
  subject: string,
  codes: string[],
): ChartData {
  return {
    categories: exams.map(({ examtime }) => examDay(examtime)),
    series: [
      ...codes.map((classcode) => ({
        name: nameOfClass(classes, classcode),
        data: exams.map(({ examtime }) => averageOf(avgs, { examtime, classcode }, subject)),
      })),
      {
        name: '校平均分',
        type: 'column',
        data: exams.map(({ examtime }) => averageOf(avgs2, { examtime }, subject)),
      },
    ],
  }
}

export function studentsOf(
  { stues }: ClassTrend,
  counted: Sitting<TrendRow>[],
  time: string,
  code: string,
): TrendRow[] {
  const rows = counted.find(({ examtime }) => examtime === time)?.classes[code] ?? []
  return rows.map((row) => ({ ...row, stuname: stues[row.stucode ?? ''] || row.stucode })).sort(bySchoolRank)
}
