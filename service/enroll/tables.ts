export const STATUS = { waiting: 0, passed: 1, failed: 3, paid: 4 }

/** The fields of the application form. */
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
  /** who submitted it */
  mem_id: number
  status: number
  /** 0 if it was withdrawn */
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
  /** newest first */
  applications: Application[]
  notices: EnrollNotice[]
}

export const UNDECIDED = { status: STATUS.waiting, is_show: 1, audit_id: 0, audit_time: 0 }
