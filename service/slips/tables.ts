export const STATUS = { pending: 0, confirmed: 1, disputed: 2 }

export interface Slip {
  id: number
  /** the owner */
  memcode: string
  /** "2026-03" */
  yearmonth: string
  status: number
}

/** Amounts are yuan. */
export interface Payslip extends Slip {
  detail: Record<string, number>
  deduct: Record<string, number>
  /** the labels of both kinds of item */
  field: Record<string, string>
  attendance: number
  attendancestr: string
  noteSalary: string
}

/** A day's leave as the office entered it when it closed the month. */
export interface Absence {
  leavetypetext: string
  reason: string
  days: number
  start_time: number
  /** 0 when the return was never reported */
  back_time: number
  approver: { name: string }[]
}

export interface AttendanceSlip extends Slip {
  worktime: string
  holidays: string
  absences: Absence[]
}

/** The newest month first. */
export interface SlipTables {
  payslips: Payslip[]
  attendance: AttendanceSlip[]
}
