/** A leave as the service sends it, and as the pages use it. */
import { rowsIn } from '@/common/stored'
import type { AttachItem } from '@/kit/attach/item'
import { includes } from '@/lib/arr'
import { getServerUnixTime } from '@/lib/time'
import { empty, isRecord, parse, toText, type Row } from '@/lib/utils'
import { state, type Loose } from '@/store'
import { readAnnex } from './annex'
import { getDuration, getDurationtime } from './duration'

export const STATUS = { refused: -1, pending: 0, running: 1, approved: 2, revoked: 3, ended: 4 }

export const STUDENT_LEAVE = 1
export const STAFF_LEAVE = 2
export const BUSINESS_TRIP = 3
export type LeaveClass = 1 | 2 | 3

export const LEAVE_CLASSES = {
  [STUDENT_LEAVE]: { label: '学生', icon: 'icon-qingjia1', datagroup: '学生请假类型' },
  [STAFF_LEAVE]: { label: '教师', icon: 'icon-qingjia', datagroup: '教职工请假类型' },
  [BUSINESS_TRIP]: { label: '公差', icon: 'icon-waichu', datagroup: '出差类型' },
}

/** The kind of leave for a value. By default, it is staff leave. */
export function leaveClassOf(value: unknown): LeaveClass {
  const number = parseInt(toText(value))
  return number === STUDENT_LEAVE || number === BUSINESS_TRIP ? number : STAFF_LEAVE
}

/** An approver or reader. Guardians and heads of schools are listed by member code, others by id. */
export type Entry = {
  id: string
  name: string
  /** 0 pending, 1 agreed or confirmed, -1 refused. */
  result?: number
  shendate?: Loose
  idea?: string
}

/** A leave from the service. Times are Unix seconds. Fields ending in 2 belong to the extension. */
export type LeaveRecord = {
  id?: Loose
  leaveclass?: Loose
  memcode?: string
  name?: string
  unit_id?: Loose
  class_id?: Loose
  classname?: string
  depart_id?: Loose
  departname?: string
  departpidname?: string
  dorm?: string
  leavetype?: Loose
  leavetypetext?: string
  background?: string
  audio?: string
  temperature?: Loose
  start_time?: Loose
  end_time?: Loose
  create_time?: Loose
  back_time?: Loose
  duration?: string
  durationno?: Loose
  num?: Loose
  teach?: string
  reason?: string
  location?: string
  annex?: string | AttachItem[]
  approver?: string | Entry[]
  ccer?: string | Entry[]
  status?: Loose
  duration2?: string
  durationno2?: Loose
  reason2?: string
  num2?: Loose
  teach2?: string
  approver2?: string | Entry[]
  ccer2?: string | Entry[]
  status2?: Loose
  end_time2?: Loose
}

export type ListName = 'approver' | 'ccer' | 'approver2' | 'ccer2'

export type LeaveRow = Omit<LeaveRecord, ListName | 'annex' | 'status' | 'status2' | 'leaveclass'> &
  Record<ListName, Entry[]> & {
    leaveclass: LeaveClass
    status: number
    status2: number
    /** The status of the extension, if there is one. */
    levelstatus: number
    annex: AttachItem[]
    durationtext: string
    durationnotext: string
    durationtext2: string
    durationno2text: string
    /** See `getEndtime`. */
    endtime: number
    shortname?: string
  }

/** In seconds. Returning this late still counts as being on time. */
const GRACE = 600
const SECONDS_A_MINUTE = 60

export const hasExtension = ({ duration2 }: LeaveRecord): boolean => !empty(duration2)

export function entriesOf(stored: unknown): Entry[] {
  return rowsIn(stored).map((entry) => ({
    ...entry,
    id: toText(entry.id),
    name: toText(entry.name),
    result: Number(entry.result) || 0,
  }))
}

/** In seconds. For an approved leave its length, for an ended one the actual time; negative if it is overdue. */
export function getEndtime(record: LeaveRecord): number {
  const { duration, duration2 } = record
  if (![STATUS.approved, STATUS.ended].includes(Number(record.status))) return 0
  const isExtended = Number(record.status2) === STATUS.approved
  const start = Number(record.start_time) || 0
  const end = (isExtended && Number(record.end_time2)) || Number(record.end_time) || 0
  const back = Number(record.back_time) || 0
  const full = getDurationtime(duration, duration) + (isExtended ? getDurationtime(duration2, duration2) : 0)

  const late = (back || getServerUnixTime()) - end
  if (late > 0) return late > GRACE ? -late : full
  if (!back) return full
  if (Math.floor(back / SECONDS_A_MINUTE) === Math.floor(start / SECONDS_A_MINUTE)) return 0
  const taken = back - start
  if (taken <= 0) return full
  if (taken <= full) return Math.max(taken, SECONDS_A_MINUTE)

  const uncounted =
    getDurationtime(duration, record.durationno) +
    (isExtended ? getDurationtime(duration2, record.durationno2) : 0)
  return taken - uncounted > full ? full - (taken - uncounted) : full
}

function shortNameOf({ depart_id }: LeaveRecord): string | undefined {
  if (empty(depart_id)) return undefined
  return state.vuex_contact.departes?.find(({ id }) => includes(id, toText(depart_id)))?.shortname
}

/** Prepares a record for display. It can also be used for a row, after a reply was merged into it. */
export function getItemData(record: LeaveRecord): LeaveRow {
  const [durationtext = '', durationnotext = ''] = getDuration(record.duration, record.durationno)
  const [durationtext2 = '', durationno2text = ''] = getDuration(record.duration2, record.durationno2)
  const status = Number(record.status) || 0
  const status2 = Number(record.status2) || 0
  return {
    ...record,
    leaveclass: leaveClassOf(record.leaveclass),
    status,
    status2,
    levelstatus: hasExtension(record) ? status2 : status,
    approver: entriesOf(record.approver),
    ccer: entriesOf(record.ccer),
    approver2: entriesOf(record.approver2),
    ccer2: entriesOf(record.ccer2),
    annex: readAnnex(record.annex),
    durationtext,
    durationnotext,
    durationtext2,
    durationno2text,
    endtime: getEndtime(record),
    shortname: shortNameOf(record),
  }
}

/** The row that the opener has put into the query's `item`. */
export function rowOfQuery(item?: string): LeaveRow | undefined {
  const record = parse<unknown>(item, null)
  return isRecord(record) ? getItemData(record) : undefined
}

/** Removes empty fields, which the forms don't send. */
export const withoutEmpty = (fields: Row): Row =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => !empty(value)))
