import type { Facts } from '@/common/forms/decision'
import { sameId } from '@/common/list'
import { money } from '@/lib/str'
import { empty, isRecord, parse, toText } from '@/lib/utils'
import type { Loose, User } from '@/store'

export const STATUS = { pending: 0, confirmed: 1, disputed: 2 }

interface AttendanceSlip {
  id: Loose
  yearmonth: Loose
  status: Loose
  /** The number of days on leave. */
  total?: Loose
}

/** A payslip. Amounts are in yuan. */
export interface SalarySlip extends Omit<AttendanceSlip, 'total'> {
  /** The items of pay and deductions, as JSON: amounts by key. */
  detail?: string
  deduct?: string
  /** The labels of the items, by key. */
  field?: Record<string, string>
  /** The deduction for absences, and its explanation. */
  attendance?: Loose
  attendancestr?: string
  noteSalary?: string
}

export type Slip = AttendanceSlip & SalarySlip

/** The figures that a member confirms, by label. */
const leaveFacts = ({ total }: Slip): Facts => ({ 请假时长: empty(total) ? '未缺勤' : `${total}天` })

function payFacts(slip: Slip): Facts {
  const { total, deducttotal, actual } = payOf(slip)
  return { 应发小计: money(total), 应扣小计: money(deducttotal), 实发金额: money(actual) }
}

export const TABS = [
  {
    value: 0,
    name: '考勤确认',
    list: 'attendance',
    update: 'attendanceUpdate',
    view: 'attendanceDetail',
    factsOf: leaveFacts,
    question: '是否准确无误，一经确认无法修改，如有疑问请联系考勤登记人员',
  },
  {
    value: 1,
    name: '薪资明细',
    list: 'salary',
    update: 'salaryUpdate',
    view: 'salaryDetail',
    factsOf: payFacts,
    question: '是否准确无误，一经确认无法修改，如有疑问请联系财务人员',
  },
] as const

const amountOf = (value: unknown) => Number(value) || 0

/** The entries of an object, which may be JSON text. Whole-number keys come first. */
export function entriesOf(json: unknown): [string, unknown][] {
  const record = parse<unknown>(json, {})
  return isRecord(record) ? Object.entries(record) : []
}

export function payOf({ detail, deduct, attendance, field }: SalarySlip) {
  const itemsOf = (json?: string) =>
    entriesOf(json).map(([key, amount]) => ({ key, label: toText(field?.[key]), amount: amountOf(amount) }))
  // Calculate in fen, to avoid rounding errors.
  const sum = (amounts: number[]) => amounts.reduce((fen, amount) => fen + Math.round(amount * 100), 0) / 100
  const [items, deductions] = [itemsOf(detail), itemsOf(deduct)]
  const total = sum(items.map(({ amount }) => amount))
  const deducttotal = sum([...deductions.map(({ amount }) => amount), amountOf(attendance)])
  return { items, deductions, total, deducttotal, actual: sum([total, -deducttotal]) }
}

export function getAttendance({ attendance, attendancestr }: SalarySlip): string {
  return amountOf(attendance) > 0 && attendancestr
    ? `${attendancestr}=${money(attendance)}`
    : money(attendance)
}

export function getUnit({ userInfo, school, depart }: User): string {
  const department = depart?.find(({ id }) => sameId(id, userInfo?.depart_id))
  return (empty(userInfo?.school_id) ? '' : toText(school?.name)) + toText(department?.departname)
}

/** The date for the query; empty until one is chosen. */
export function dateFilter(chosen: Date | undefined, isByMonth: boolean) {
  if (!chosen) return {}
  const year = chosen.getFullYear()
  return isByMonth ? { yearmonth: `${year}-${chosen.getMonth() + 1}` } : { year }
}
