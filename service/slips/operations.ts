/*
 * Lets members read their own payslips and attendance slips and answer each one once. Each handler
 * first narrows the tables to the caller's rows with `own`, then looks up, lists or changes a slip
 * among those. The nested records are sent as JSON strings.
 */
import { announce, dateText, Done, found, moment, pageOf, refuse, text, whole } from '../core/index.ts'
import type { Call, Family } from '../core/index.ts'
import { STATUS } from './tables.ts'
import type { AttendanceSlip, Payslip, Slip } from './tables.ts'

/**
 * The owner comes from the calling member and never from a `memcode` in the request, so naming
 * somebody else has no effect.
 */
const own = <Row extends Slip>(slips: Row[], { member }: Call) =>
  slips.filter(({ memcode }) => memcode === member.uniquecode)

const payslips = (call: Call) => own(call.school.slips.payslips, call)
const attendance = (call: Call) => own(call.school.slips.attendance, call)

export const electronicSlips: Family = {
  'GET /Electronic.Salary/index': (call) => listOf(call, payslips(call).map(payslipView)),
  'GET /Electronic.Salary/view': (call) => payslipView(found(payslips(call), call.params.id)),
  'POST /Electronic.Salary/update': (call) => answer(call, payslips(call)),

  'GET /Electronic.Attendance/index': (call) => listOf(call, attendance(call).map(attendanceRow)),
  'POST /Electronic.Attendance/update': (call) => answer(call, attendance(call)),

  'GET /Electronic.Attendance/view': (call) => {
    const { worktime, holidays, absences } = found(attendance(call), call.params.id)
    // Counts the leaves that start on each day: two on one day give that day the value 2.
    const census: Record<string, number> = {}
    for (const day of absences.map(({ start_time }) => dateText(start_time)))
      census[day] = (census[day] ?? 0) + 1
    return { worktime, holidays, census: JSON.stringify(census) }
  },

  'GET /Electronic.Attendance/leave': (call) =>
    attendance(call)
      .flatMap(({ absences }) => absences)
      .filter(({ start_time }) => dateText(start_time) === dateText(moment(call.params.dayinfo)))
      .map((leave) => ({
        ...leave,
        back_time: leave.back_time || '',
        approver: JSON.stringify(leave.approver),
      })),
}

function payslipView(slip: Payslip) {
  return { ...slip, detail: JSON.stringify(slip.detail), deduct: JSON.stringify(slip.deduct) }
}

function attendanceRow({ id, memcode, yearmonth, status, absences }: AttendanceSlip) {
  return { id, memcode, yearmonth, status, total: absences.reduce((sum, { days }) => sum + days, 0) || '' }
}

/**
 * The two pending counts cover all of the caller's slips of both kinds, whatever filter or page
 * was requested.
 */
function listOf(call: Call, slips: Slip[]) {
  const { params } = call
  // Months are compared as moments, so "2026-1" finds "2026-01". Without a month, the year is
  // matched as a prefix.
  const isWanted = ({ yearmonth }: Slip) =>
    params.yearmonth
      ? moment(yearmonth) === moment(params.yearmonth)
      : yearmonth.startsWith(text(params.year))
  const pending = (all: Slip[]) => all.filter(({ status }) => status === STATUS.pending).length
  return {
    ...pageOf(slips.filter(isWanted), params),
    attendance: pending(attendance(call)),
    salary: pending(payslips(call)),
  }
}

/**
 * Changes a slip only while it is pending, so the first answer is final. Both refusals come before
 * the assignment and leave the slip as it was.
 */
function answer(call: Call, slips: Slip[]) {
  const slip = found(slips, call.params.id)
  const status = whole(call.params.status)
  if (slip.status !== STATUS.pending) refuse('一经确认无法修改')
  if (status !== STATUS.confirmed && status !== STATUS.disputed) refuse('请选择确认或有误')
  slip.status = status
  announce(call, [call.member], { type: 'salary', action: 'update' })
  return new Done('提交成功', slip.id)
}
