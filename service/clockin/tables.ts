import { hasPosition, refuse, startOfDay } from '../core/index.ts'
import type { Member } from '../core/index.ts'

/** A rule: on which days, at what times and where members have to punch. `times` and `location` are JSON texts. */
export interface ClockRule {
  id: number
  school_id: number
  /** The code of whoever saved it last. */
  uniquecode: string
  name: string
  mems: string
  times: string
  location: string
  weektime: string
  period: number
  holiday: number
  starttime: number
  /** The start of the last day. */
  endtime: number | ''
  nodate: string
  photoable: number
  downlocation: number
  create_time: number
  /** The first day of these settings. Earlier days have an ended rule with the old ones. */
  since: number
  /** For an ended rule, the id of the current one, or its own if that was deleted; otherwise 0. */
  past_of: number
}

export interface Punch {
  id: number
  clockinid: number
  school_id: number
  uniquecode: string
  /** The time of the slot that was punched. */
  clockinfo: string
  clocktype: number
  clocktime: number
  longitude: number
  latitude: number
  address: string
  image: string
  status: number
  detail: string
  maketype: number
  maker: string
  reason: string
  makeimage: string
}

type SlotOfDay = Pick<Punch, 'uniquecode' | 'clockinid' | 'clockinfo' | 'clocktime'>

export interface ClockinTables {
  rules: ClockRule[]
  punches: Punch[]
  /** Slots during leaves, added when somebody requests them. */
  excused: Punch[]
}

export const STATUS = { normal: 1, late: 2, early: 3, leave: 4, out: 5 }
export const MADE = { punched: 0, replaced: 1, approved: 2 }
export const ON_DUTY = 1
export const OFF_DUTY = 2
export const NOWHERE = { longitude: 0, latitude: 0, address: '', image: '' }
export const UNTOUCHED = { maketype: MADE.punched, maker: '', reason: '', makeimage: '' }

const CLOCK_ADMIN = 255

export function mustManage(member: Member) {
  if (!hasPosition(member, CLOCK_ADMIN)) refuse('没有考勤管理权限')
}

/** Whether both are about the same slot on the same day. */
export const isSameSlot = (one: SlotOfDay, other: SlotOfDay): boolean =>
  one.uniquecode === other.uniquecode &&
  one.clockinid === other.clockinid &&
  one.clockinfo === other.clockinfo &&
  startOfDay(one.clocktime) === startOfDay(other.clocktime)

export const membersOf = (rule: ClockRule): string[] => rule.mems.split(',')
