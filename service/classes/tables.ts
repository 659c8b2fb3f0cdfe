import type { SchoolClass } from '../core/index.ts'

/** Both times are the start of their day. */
interface EnrollWindow {
  school_id: number
  enrollstart: number
  enrollend: number
}

export interface Guardian {
  name: string
  relation: string
  mobile: string
}

/** What the school knows of a student beyond the member record. */
export interface StudentFile {
  idcard: string
  /** the national student number, for those imported without an ID number */
  studentno: string
  yearmonth: string
  /** as they were typed: see `guardianFields` */
  guardians?: (Guardian | undefined)[]
}

interface LossReport {
  id: number
  class_id: number
  datetime: number
  outs: number
}

export interface LearningRecord {
  id: number
  uniquecode: string
  module_name: string
  title_name: string
  datetime: number
  percent: number
}

export interface CountDay {
  id: number
  school_id: number
  memcode: string
  /** 0 classes, 1 a grade, 2 the school */
  type: number
  classids: string
  gradeids: string
  title: string
  endtime: number
  /** 1 counts to a day, 0 to a minute */
  timeunit: number
  remind: number
  info: string
  top: number
}

export interface ClassTables {
  /** Classes that await the school's approval; no other subject sees them. */
  unapproved: SchoolClass[]
  /** Addresses of the QR pictures, by class id. */
  qrcodes: Map<number, string>
  /** By member code. */
  students: Map<string, StudentFile>
  /** Terminal passwords that staff share, by member code. Their owners read them back. */
  shared: Map<string, { tmppwd: string; sharenum: number }>
  losses: LossReport[]
  learning: LearningRecord[]
  enrollWindows: EnrollWindow[]
  countdays: CountDay[]
}
