/*
 * Describes enrolment records and derives what is shown or allowed for them: texts and colours for
 * their codes, whether they can be changed, and whether a period includes today. Codes are looked
 * up with optionOf; if one is unknown, formatItem leaves its text empty and its colour undefined.
 */
import { sameId } from '@/common/list'
import { date } from '@/lib/time'
import { empty } from '@/lib/utils'
import type { Loose } from '@/store'

export type Option = { value: Loose; text: string }

/**
 * The values skip 2, so an entry must be found by its value, not by its position.
 */
export const STATUSES = [
  { value: 0, text: '等待面试', color: 'rgb(255, 141, 26)' },
  { value: 1, text: '通过面试', color: 'rgb(87, 132, 247)' },
  { value: 3, text: '面试未过', color: 'rgb(255, 87, 51)' },
  { value: 4, text: '已交学费', color: 'rgb(67, 207, 124)' },
]
/**
 * Values are positions counted from 1, so "走读" is 2. Inserting or reordering texts would change
 * the meaning of stored types.
 */
export const TYPES = ['住校', '走读'].map((text, at) => ({ value: at + 1, text }))
export const KINDS = ['新生', '插班生', '转学', '特长生', '复读生'].map((text, at) => ({
  value: at + 1,
  text,
}))

export type Place = { province: string; city: string; district: string }

export type EnrollForm = Place & {
  id?: Loose
  type: Loose
  kind: Loose
  name: string
  idcard: string
  grade_id: Loose
  mobile: string
  address: string
}

export type EnrollRecord = EnrollForm & {
  id: Loose
  status: Loose
  create_time?: Loose
  school_id?: Loose
  /** The name of whoever submitted it. */
  memname?: string
  audit_id?: Loose
  auditname?: string
  audit_time?: Loose
}

export type EnrollRow = EnrollRecord & {
  statustext: string
  color?: string
  typetext: string
  gradetext: string
}

export const optionOf = <Entry extends Option>(options: Entry[], wanted: Loose) =>
  options.find(({ value }) => sameId(value, wanted))

export function formatItem(record: EnrollRecord, grades: Option[]): EnrollRow {
  const status = optionOf(STATUSES, record.status)
  return {
    ...record,
    statustext: status?.text ?? '',
    color: status?.color,
    typetext: optionOf(TYPES, record.type)?.text ?? '',
    gradetext: optionOf(grades, record.grade_id)?.text ?? '',
  }
}

export const isWaiting = ({ status }: EnrollRecord) => sameId(status, 0)
/**
 * After a failed interview (3) a record can be changed again, but not once it is passed or paid.
 */
export const isChangeable = (record: EnrollRecord) => isWaiting(record) || sameId(record.status, 3)

export const dayOf = (time: unknown): string => date('yy-mm-dd', time)

/** Whether today is within the period, including both days. An empty limit is ignored. */
export function isInWindow(start?: Loose, end?: Loose): boolean {
  // Texts in the order year, month, day compare like dates. An end stored as today's midnight thus
  // still includes the afternoon.
  const today = date('yy-mm-dd')
  return (empty(start) || dayOf(start) <= today) && (empty(end) || today <= dayOf(end))
}
