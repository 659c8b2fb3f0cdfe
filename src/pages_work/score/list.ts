import { knownClasses } from '@/app/membership'
import { gradeChoices } from '@/common/choices'
import { hasPosition } from '@/common/rights'
import { split } from '@/lib/text'
import { empty, toText } from '@/lib/utils'
import { state } from '@/store'
import { byClassName, figure, type Exam } from './exam'

const ALL_GRADES = [2, 3, 4, 15]
const GRADE_HEAD = 6

export const MODES = [
  { value: 'class', text: '班级模式' },
  { value: 'grade', text: '年级模式' },
]

export function ownClasses() {
  const classes = state.vuex_user.role === 'teach' ? knownClasses() : []
  return [...classes]
    .sort((a, b) => figure(b.grade_id) - figure(a.grade_id) || byClassName(a, b))
    .map(({ fromid, username }) => ({ value: fromid, text: username }))
}

export function gradeArr() {
  const member = state.vuex_user.userInfo
  if (empty(member) || hasPosition(ALL_GRADES)) return gradeChoices()
  const own = empty(member?.role_id) ? [] : split(member?.grade_ids).map(Number)
  return gradeChoices().filter(({ value }) => own.includes(value))
}

export const gradeable = (): boolean => !empty(state.vuex_classes) && hasPosition([...ALL_GRADES, GRADE_HEAD])

/** The value of a field if it is the same in all rows; otherwise ''. */
export function sharedValue(rows: Exam[], field: 'grade_id' | 'year'): string {
  const values = new Set(rows.map((row) => toText(row[field])))
  return values.size === 1 ? [...values][0] : ''
}
