import { sameId } from '@/common/list'
import type { Loose } from '@/store'

export const SEMESTERS = [
  { value: 0, text: '上学期' },
  { value: 1, text: '下学期' },
]

export type Term = { year: string; semester: number }
export type Semester = { id: Loose; year: string; semester: Loose; starttime?: Loose; endtime?: Loose }

export const findSemester = (records: Semester[], { year, semester }: Term) =>
  records.find((record) => record.year === year && sameId(record.semester, semester))

/** A semester as stored, or with the `id` 0. */
export const semesterOf = (records: Semester[], term: Term) => ({
  id: 0 as Loose,
  ...findSemester(records, term),
  ...term,
})

export function yearFault(text: string): string {
  if (!/^2\d{3}-2\d{3}$/.test(text)) return '学年格式不正确'
  const [first, second] = text.split('-').map(Number)
  if (first >= second) return '学年第一个要小于第二个'
  return second - first === 1 ? '' : '学年之间间隔一年'
}
