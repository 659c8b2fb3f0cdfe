// The records shared by all pages about classes, and the member's relation to a class.
import { sameId } from '@/common/list'
import { split } from '@/lib/text'
import { empty, toText } from '@/lib/utils'
import type { Loose, UserInfo } from '@/store'

export const ROLE = { head: 5, teacher: 7, student: 9 }
export const MEMBERSHIP = { notAsked: -2, waiting: -1, refused: 0, joined: 1 }
export const CLASS_STATUS = { unapproved: -1, disabled: 0, inUse: 1 }
export const CODE_LENGTH = 16

export const TEACHER_ROLES = [
  { value: ROLE.teacher, text: '教师' },
  { value: ROLE.head, text: '班主任' },
]

export type ClassRecord = {
  id: Loose
  /** The class code. */
  fromid?: string
  username?: string
  classname?: string
  /** Set if `username` was created from grade and number. */
  noname?: Loose
  class_name?: Loose
  grade_id?: Loose
  year?: string
  school_id?: Loose
  schoolname?: string
  status?: Loose
  tmppwd?: string
  qrcode?: string
  teachnum?: Loose
  stunum?: Loose
  waitnum?: Loose
  mastercode?: string
  masterid?: Loose
  headercode?: string
  header?: Loose
  headercodes?: string[]
  headers?: Loose[]
  /** The id of the member's own membership. */
  classmemid?: Loose
  classmemstatus?: Loose
  /** The codes of approved students, and of those who are waiting. */
  stues?: string[]
  waites?: string[]
}

/** What everybody with the class's code can see. */
export type ClassView = Omit<ClassRecord, 'id'> & {
  id?: Loose
  schoolid?: Loose
  /** The name, code and phone number of the head teacher. */
  memname?: string
  memcode?: string
  mobile?: string
  yearmonth?: string
}

export type Guardians = Partial<Record<`${'first' | 'second'}_${'relation' | 'name' | 'mobile'}`, string>>

export type ClassMember = Guardians & {
  /** The id of the membership, not of the person. */
  id: Loose
  mem_id?: Loose
  uniquecode?: string
  name?: string
  role?: Loose
  /** The subject of a teacher, or the duty of a student. */
  note?: string
  status?: Loose
  mobile?: string
  /** A student's photo. */
  background?: string
}

export type BatchCounts = Partial<Record<'add' | 'update' | 'delete', Loose>>

/** Compares a code, which may be a string. An empty value isn't the same as 0. */
export const isCode = (value: unknown, code: number): boolean => sameId(value, code)

const isViewer = (code: unknown, id: unknown, { uniquecode, mem_id }: UserInfo) =>
  (!empty(code) && code === uniquecode) || (!empty(id) && sameId(id, mem_id))

export const isMaster = ({ mastercode, masterid }: ClassRecord, viewer: UserInfo = {}): boolean =>
  isViewer(mastercode, masterid, viewer)

/** Whether the member manages the class: the creator and the first head teacher do, other head teachers don't. */
export const getHeader = (record: ClassRecord, viewer: UserInfo = {}): boolean =>
  isMaster(record, viewer) || isViewer(record.headercode, record.header, viewer)

export function viewerFlags(record: ClassRecord, viewer: UserInfo = {}) {
  const headed = Number(
    isViewer(record.headercode, record.header, viewer) ||
      split(record.headercodes).some((code) => isViewer(code, '', viewer)) ||
      split(record.headers).some((id) => isViewer('', id, viewer)),
  )
  return { headed, mastered: isViewer(record.mastercode, '', viewer) ? 2 : headed }
}

export const withBrackets = (text: unknown, addition: unknown): string =>
  toText(text) + (addition ? `(${addition})` : '')

export const hasChanges = (counts?: BatchCounts): boolean =>
  [counts?.add, counts?.update, counts?.delete].some((count) => Number(count) > 0)
