export const STATUS = { waiting: 0, passed: 1, failed: 3, paid: 4 }

/** What the form asks for. */
export interface Applicant {
  /** 1 boarder, 2 day pupil */
  type: number
  /** 1 new, 2 joining mid-year, 3 transfer, 4 special talent, 5 repeating */
  kind: number
  name: string
  idcard: string
  grade_id: number
  mobile: string
  province: string
  city: string
  district: string
  address: string
}

export interface Application extends Applicant {
  id: number
  school_id: number
  /** who entered it */
  mem_id: number
  status: number
  /** 0 once withdrawn */
  is_show: number
  audit_id: number
  audit_time: number
  create_time: number
}

export interface EnrollNotice {
  id: number
  school_id: number
  title: string
  content: string
  attach: { url: string; name: string }[]
  create_time: number
}

export interface EnrollTables {
  /** the newest first */
  applications: Application[]
  notices: EnrollNotice[]
}

export const UNDECIDED = { status: STATUS.waiting, is_show: 1, audit_id: 0, audit_time: 0 }
