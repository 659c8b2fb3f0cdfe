export const STATUS = { pending: 0, confirmed: 1, disputed: 2 }

export interface Slip {
  id: number
  /** the owner's code */
  memcode: string
  /** such as "2026-03" */
  yearmonth: string
  status: number
}

/** A payslip. Amounts are in yuan. */
export interface Payslip extends Slip {
  detail: Record<string, number>
  deduct: Record<string, number>
  /** the labels of the items */
  field: Record<string, string>
  attendance: number
  attendancestr: string
  noteSalary: string
}

/** A day on leave, as entered by the office at the end of the month. */
export interface Absence {
  leavetypetext: string
  reason: string
  days: number
  start_time: number
  /** 0 if the person's return wasn't reported */
  back_time: number
  approver: { name: string }[]
}

export interface AttendanceSlip extends Slip {
  worktime: string
  holidays: string
  absences: Absence[]
}

/** The tables, sorted from the newest to the oldest month. */
export interface SlipTables {
  payslips: Payslip[]
  attendance: AttendanceSlip[]
}
