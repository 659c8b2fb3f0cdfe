import { knownClasses } from '@/app/membership'
import { sameId } from '@/common/list'
import { split } from '@/lib/text'
import { toText } from '@/lib/utils'
import { state, type Loose } from '@/store'
import {
  BACKWARD,
  bySchoolRank,
  classGroup,
  figure,
  FORWARD,
  namedAverage,
  namedRow,
  ranksIn,
  TOTAL,
  withoutTotal,
  type Average,
  type BySubject,
  type ClassOption,
  type Exam,
  type Ranks,
  type ResultRow,
  type SubjectNames,
  type SubjectOption,
} from './exam'

export type ClassDetail = Exam & {
  subjectes?: SubjectNames
  info?: BySubject
  avgs?: Average
  avgs2?: Average
  rows?: ResultRow[]
}

/** A row of the table. `sumable` is set for averages. */
export type TableRow = ResultRow & { sumable?: 1 }

function ownPlace(classcode?: string): Partial<ClassOption> {
  const group = classGroup(classcode)
  if (!group) return {}
  const own = toText(state.vuex_user.userInfo?.uniquecode)
  const entry = group.teleList?.find(({ fromid }) => fromid === own)
  const heads = [group.mastercode, group.headercode, ...split(group.headercodes)]
  return {
    class_id: group.id,
    role: toText(entry?.role),
    note: toText(entry?.note),
    headable: Number(heads.includes(own)),
  }
}

/** The member's classes in the exam's grade and year. Today's classes haven't taken the exams of earlier ones. */
export function classOptions({ year, grade_id, classcode, classname }: Exam): ClassOption[] {
  const own = knownClasses()
    .filter((one) => sameId(one.year, year) && sameId(one.grade_id, grade_id))
    .map(({ fromid, username, class_name, school_id }) => ({
      value: toText(fromid),
      text: toText(username),
      class_name,
      school_id: toText(school_id),
      grade_id,
      year,
      ...ownPlace(fromid),
    }))
  const isOwn = !classcode || !classname || own.some(({ value }) => value === classcode)
  return isOwn ? own : [{ value: classcode, text: classname }]
}

/** The subject shown initially: for subject teachers their own, for head teachers all. */
export function startingSubject({ headable, note }: ClassOption, subjects: SubjectOption[]): string {
  return figure(headable) ? '' : toText(subjects.find(({ text }) => text === note)?.value)
}

/** The students' rows, followed by the averages of class and school. */
export function parseDataList({ rows, avgs, avgs2, subjectes }: ClassDetail): TableRow[] {
  if (!rows?.length) return []
  const averageRow = (stuname: string, average?: Average): TableRow[] =>
    average?.avg2
      ? [{ sumable: 1, stuname, result: namedAverage(average, subjectes).avg2, total: average.avg }]
      : []
  const students = rows.map((row) => namedRow(row, subjectes))
  return [...students, ...averageRow('班平均分', avgs), ...averageRow('校平均分', avgs2)].map((row) => ({
    ...row,
    result: { ...row.result, [TOTAL.text]: row.total },
  }))
}

const moved = ({ schoolrankT }: Ranks, flag: number) =>
  flag === FORWARD ? figure(schoolrankT) > 0 : figure(schoolrankT) < 0

export function setFlagArr(rows: TableRow[], subject: string) {
  const count = (flag: number) => rows.filter((row) => moved(ranksIn(row, subject), flag)).length
  return [
    { value: FORWARD, text: `进步${count(FORWARD)}人` },
    { value: BACKWARD, text: `退步${count(BACKWARD)}人` },
  ]
}

export function shownRows(rows: TableRow[], subject: string, flag: Loose): TableRow[] {
  const students = rows
    .filter(({ sumable }) => !sumable)
    .map((row) => ({ ...row, ...ranksIn(row, subject) }))
    .filter((row) => !flag || moved(row, Number(flag)))
  return [...students.sort(bySchoolRank), ...rows.filter(({ sumable }) => sumable)]
}

const getSubjectname = (name: string) => (name === '道德与法治' ? '道法' : name)

/** The columns. The total and its ranks come first, so that they are visible on a phone without scrolling. */
export function columnsOf(subjects: SubjectOption[], subject: string) {
  const column = ({ text }: Pick<SubjectOption, 'text'>) => ({ key: text, text: getSubjectname(text) })
  const first = subjects.filter(({ text }) => text === (subject || TOTAL.text))
  return [
    { key: 'stuname', text: '姓名' },
    ...first.map(column),
    { key: 'classrank', text: '班排名' },
    { key: 'schoolrank', text: '校排名' },
    ...(subject ? [] : withoutTotal(subjects).map(column)),
  ]
}
