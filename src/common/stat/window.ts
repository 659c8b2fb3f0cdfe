// Time ranges of a statistic, and the school stages.
import { groupBy } from '@/lib/arr'
import { date, getDate } from '@/lib/time'
import { toText } from '@/lib/utils'
import { state, type Loose } from '@/store'
import type { Label } from './ranking'

export const THIS_SEMESTER = '本学期'
export const THIS_ROUND = '本次'
export const ALL_SEMESTERS = '所有学期'
export const RANGES = ['今日', '本周', '本月', THIS_SEMESTER, THIS_ROUND, ALL_SEMESTERS]

export type Semester = { year?: string; semester?: Loose; starttime?: Loose; endtime?: Loose }

export const semesterName = ({ year = '', semester }: Semester) =>
  year + (Number(semester) === 1 ? '下学期' : '上学期')

const between = (start: unknown, end: unknown) => ({
  time_start: date('yy-mm-dd hh:ii', start),
  time_end: date('yy-mm-dd hh:ii', end),
})

/** The request's time fields for one of `RANGES` or for a semester. */
export function getStarttime(range: string | Semester) {
  if (typeof range !== 'string') return between(range.starttime, range.endtime)
  const now = getDate()
  const [year, month, today] = [now.getFullYear(), now.getMonth(), now.getDate()]
  const days = (first: number, last: number) =>
    between(new Date(year, month, first), new Date(year, month, last, 23, 59))
  const monday = today - ((now.getDay() + 6) % 7)
  if (range === '今日') return days(today, today)
  if (range === '本周') return days(monday, monday + 6)
  if (range === '本月') return days(1, new Date(year, month + 1, 0).getDate())
  return { timeflag: range === THIS_ROUND ? 'enroll' : 'semester' }
}

const gradeAll = () => (Array.isArray(state.vuex_user.grade) ? state.vuex_user.grade : [])

export const gradeLabels = (): Label[] =>
  gradeAll().map(({ value, text }) => ({ key: toText(value), name: toText(text) }))

/** The school's stages. The key of each is a comma list of its grades. */
export const stageLabels = (): Label[] =>
  Object.values(groupBy(gradeAll(), 'stage')).map((grades) => ({
    key: grades.map(({ value }) => value).join(),
    name: toText(grades[0].stagename),
  }))
