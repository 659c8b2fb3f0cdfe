import { minuteText } from '@/common/times'
import { date, getDays, getMonth, getWeek } from '@/lib/time'
import { isRecord, parse, toText } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import type { Loose } from '@/store'

export const COLORS = [
  '#1890FF',
  '#91CB74',
  '#FAC858',
  '#EE6666',
  '#73C0DE',
  '#3CA272',
  '#FC8452',
  '#9A60B4',
  '#ea7ccc',
]

export const RANGES = ['今日', '本周', '本月', '本学期', '所有学期'] as const
export type Range = (typeof RANGES)[number]

export const SIZES = [
  { value: 10, text: '前10名' },
  { value: 20, text: '前20名' },
  { value: 50, text: '前50名' },
  { value: 0, text: '全部' },
]

export type Stage = { value: number; text: string; gradeids: string }
export type Semester = { year: string; semester: Loose; starttime: Loose; endtime: Loose }
type Publisher = { sendername?: string; total?: Loose }

export type Figures = {
  stat?: { gradename?: string; subjectid?: Loose; subjectname?: string; total?: Loose }[]
  /** An element may be a list of one teacher's rows. */
  teach?: (Publisher | Publisher[])[]
}

const whole = (total: unknown) => Math.trunc(Number(total)) || 0

export function stagesOf(dictionary: unknown): Stage[] {
  const grades = Object.values(parse<unknown[]>(dictionary, [])).filter(isRecord)
  const values = [...new Set(grades.map(({ stage }) => Number(stage)))].sort((a, b) => a - b)
  return values.map((value) => {
    const own = grades.filter(({ stage }) => Number(stage) === value)
    return { value, text: toText(own[0]?.stagename), gradeids: own.map((grade) => grade.value).join() }
  })
}

export const semesterLabel = ({ year, semester }: Semester): string =>
  year + (Number(semester) ? '下学期' : '上学期')

export function timeFields(range: Range, past?: Semester) {
  if (past) return { start_time_start: minuteText(past.starttime), start_time_end: minuteText(past.endtime) }
  if (range === '本学期') return { timeflag: 'semester' }
  if (range === '所有学期') return {}
  const now = clock.now()
  const days = { 今日: [now], 本周: getWeek(now, ''), 本月: getMonth(now, '') }[range]
  return {
    start_time_start: date('yy-mm-dd 00:00', days[0]),
    start_time_end: minuteText(getDays(days.at(-1))[1]),
  }
}

export function partsOf({ stat = [] }: Figures): { name: string; value: number }[] {
  return stat.map((row) => ({
    name: toText(stat[0].subjectid ? row.subjectname : row.gradename),
    value: whole(row.total),
  }))
}

/** `size` 0 takes all. */
export function rankingOf(
  { teach = [] }: Figures,
  search: string,
  size: number,
): { memname: string; total: number }[] {
  return teach
    .map((entry) => [entry].flat())
    .map((rows) => ({
      memname: rows[0]?.sendername ?? '',
      total: rows.reduce((sum, { total }) => sum + whole(total), 0),
    }))
    .filter(({ memname }) => memname.includes(search))
    .sort((a, b) => b.total - a.total)
    .slice(0, size || undefined)
}

export const sizesFor = (rows: number) => SIZES.filter(({ value }, index) => index === 0 || value <= rows)
