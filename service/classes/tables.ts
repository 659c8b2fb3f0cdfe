import type { SchoolClass } from '../core/index.ts'

/** When students can enrol. Both times are at the start of their day. */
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

/** Further data about a student, besides the member record. */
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
  /** Classes waiting for the school's approval, which other subjects can't see. */
  unapproved: SchoolClass[]
  /** The addresses of the QR codes, by class id. */
  qrcodes: Map<number, string>
  /** By member code. */
  students: Map<string, StudentFile>
  /** Terminal passwords shared by staff, by member code. The owners can read them again. */
  shared: Map<string, { tmppwd: string; sharenum: number }>
  losses: LossReport[]
  learning: LearningRecord[]
  enrollWindows: EnrollWindow[]
  countdays: CountDay[]
}
