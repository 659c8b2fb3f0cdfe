/** The records of the pages about scores, and functions for the replies that they share. */
import { timeText } from '@/common/times'
import { isRecord, parse, toText } from '@/lib/utils'
import { state, type Loose } from '@/store'

export type BySubject<Value = Loose> = Record<string, Value | undefined>

/** The names of subjects, by key. */
export type SubjectNames = BySubject<string>

export type Exam = {
  title?: string
  examtime?: Loose
  year?: string
  school_id?: Loose
  grade_id?: Loose
  grade_name?: string
  classcode?: string
  classname?: string
  /** Put in front of the title in the navigation bar. */
  navigation?: string
}

/** Ranks. The changes, ending in T, are positive if a student has moved up. */
export type Ranks = { classrank?: Loose; schoolrank?: Loose; classrankT?: Loose; schoolrankT?: Loose }

export type ResultRow = Ranks & {
  id?: Loose
  stucode?: string
  stuname?: string
  name?: string
  total?: Loose
  result?: BySubject
  countyrank?: Loose
  cityrank?: Loose
  /** The rank in the school; with a 2, in the class. */
  subjectrank?: BySubject
  subjectrank2?: BySubject
  subjectrankT?: BySubject
  subjectrank2T?: BySubject
}

/** `avg` is for the total, `avg2` contains the values by subject. */
export type Average = {
  avg?: Loose
  avg2?: BySubject
  examtime?: Loose
  classcode?: string
  grade_id?: Loose
}

export type ClassName = { classcode: string; classname?: string; class_name?: Loose }

export type ClassOption = {
  value: string
  text: string
  class_name?: Loose
  school_id?: Loose
  grade_id?: Loose
  year?: string
  class_id?: Loose
  role?: Loose
  /** The subject that the member teaches in the class. */
  note?: string
  /** 1 if the member is the class's head teacher. */
  headable?: Loose
}

export type SubjectOption = { value: number; text: string }

export const TOTAL: SubjectOption = { value: 0, text: '总分' }

export const [FORWARD, BACKWARD, AVERAGE] = [1, 2, 3]
export const TYPES = [
  { value: FORWARD, text: '进步' },
  { value: BACKWARD, text: '退步' },
  { value: AVERAGE, text: '平均分' },
]

export const figure = (value: unknown): number => Number(value) || 0

/** Reads a record from a query; {} if it is missing or invalid. */
export function itemOf<Item extends object>(text: unknown): Partial<Item> {
  const item = parse<Partial<Item>>(text, {})
  return isRecord(item) ? item : {}
}

/** Converts values by key to values by subject name. They may be given as JSON text. */
export function getExamSubject<Value>(map?: BySubject<Value> | string, names?: SubjectNames | null) {
  const entries = Object.entries((typeof map === 'string' ? itemOf<BySubject<Value>>(map) : map) ?? {})
  return Object.fromEntries(entries.map(([key, value]) => [names?.[key] || key, value]))
}

/** Uses subjects' names in a row. If there are no changes by subject, those of the total are used later. */
export function namedRow<Row extends ResultRow>(row: Row, names?: SubjectNames): Row {
  return {
    ...row,
    result: getExamSubject(row.result, names),
    subjectrank: getExamSubject(row.subjectrank, names),
    subjectrank2: getExamSubject(row.subjectrank2, names),
    subjectrankT: row.subjectrankT && getExamSubject(row.subjectrankT, names),
    subjectrank2T: row.subjectrank2T && getExamSubject(row.subjectrank2T, names),
  }
}

export const namedAverage = (average: Average, names?: SubjectNames): Average => ({
  ...average,
  avg2: average.avg2 && getExamSubject(average.avg2, names),
})

export const saveAvg = (averages: Average[] | undefined, names?: SubjectNames) =>
  (averages ?? []).map((average) => namedAverage(average, names))

/** The exam's subjects, followed by the total; empty if it has none. */
export function setExamSubject(info?: BySubject, names?: SubjectNames): SubjectOption[] {
  const subjects = Object.keys(getExamSubject(info, names)).map((text, index) => ({ value: index + 1, text }))
  return subjects.length ? [...subjects, TOTAL] : []
}

export const withoutTotal = (subjects: SubjectOption[]) => subjects.filter(({ text }) => text !== TOTAL.text)

export const totalFirst = (subjects: SubjectOption[]) => [TOTAL, ...withoutTotal(subjects)]

/** The name of the chosen subject; '' for the total. */
export const subjectName = (subjects: SubjectOption[], id: Loose): string =>
  withoutTotal(subjects).find(({ value }) => value === Number(id))?.text ?? ''

/** A row's ranks in a subject, or of its total. Students who missed the exam have no changes. */
export function ranksIn(row: ResultRow, subject: string): Ranks {
  const places = subject ? Object.entries(row.subjectrank ?? {}) : [['', row.schoolrank || row.classrank]]
  if (places.length && !places.some(([name, rank]) => name === subject && figure(rank)))
    return { classrank: undefined, schoolrank: undefined, classrankT: undefined, schoolrankT: undefined }
  const pick = (map: BySubject | undefined, ofTotal?: Loose) => (subject && map ? map[subject] : ofTotal)
  return {
    classrank: pick(row.subjectrank2, row.classrank),
    schoolrank: pick(row.subjectrank, row.schoolrank),
    classrankT: pick(row.subjectrank2T, row.classrankT),
    schoolrankT: pick(row.subjectrankT, row.schoolrankT),
  }
}

/** The rank for sorting. Students without one come last. */
const place = ({ schoolrank }: Ranks) => figure(schoolrank) || Number.MAX_SAFE_INTEGER
export const bySchoolRank = (a: Ranks, b: Ranks) => place(a) - place(b)

export const byClassName = (a: { class_name?: Loose }, b: { class_name?: Loose }) =>
  toText(a.class_name).localeCompare(toText(b.class_name), 'zh', { numeric: true })

export const nameOfClass = (classes: ClassName[], code: string) =>
  classes.find(({ classcode }) => classcode === code)?.classname || code

/** The average in a subject, or of the total, from the entry with these fields; 0 if there is none. */
export function averageOf(
  averages: Average[],
  wanted: Omit<Average, 'avg' | 'avg2'>,
  subject: string,
): number {
  const fits = (entry: Average) =>
    Object.entries(wanted).every(([field, value]) => toText(Reflect.get(entry, field)) === toText(value))
  const entry = averages.find(fits)
  return figure(subject ? entry?.avg2?.[subject] : entry?.avg)
}

/** The entries of a reply, sorted by time of the exam, oldest first. */
export const inTimeOrder = <Value>(rows?: Record<string, Value>): [examtime: string, Value][] =>
  Object.entries(rows ?? {}).sort(([a], [b]) => Number(a) - Number(b))

export const examDay = (examtime?: Loose) => timeText(figure(examtime))

export const headingOf = ({ title, examtime }: Exam) => title || examDay(examtime)

export const classGroup = (code?: string) => state.vuex_group.find(({ fromid }) => code && fromid === code)

export function getMaster(classcode?: string) {
  const { mastercode, masterid } = classGroup(classcode) ?? {}
  return { ...(mastercode && { mastercode }), ...(masterid && { masterid }) }
}

/** The query for opening a student's results. */
export function studentQuery(row: ResultRow, { grade_id, examtime, year, title, classcode }: Exam) {
  const known = Object.entries({ grade_id, examtime, year, title, classcode }).filter(([, value]) => value)
  const navigation = row.stuname || row.name || ''
  return { item: JSON.stringify({ ...row, ...Object.fromEntries(known), navigation }) }
}
