/*
 * Turns the numeric codes of a clock-in punch into labels and colours, and picks the punches for
 * each statistics list. The values of `STATUS` double as positions in `TEXTS` and `COLORS`, so all
 * three must keep the same order. A punch's `maketype` counts besides its `status`.
 */
import { ON_DUTY, type Punch } from '@/common/clock-in'

/** The lists of the statistics. 1 to 5 are also the values of a punch's `status`. */
export const STATUS = { missing: 0, normal: 1, late: 2, early: 3, leave: 4, out: 5, absent: 6 }
export const APPROVED = 2
export const CLOCK_ADMIN = 255

/**
 * Position 7 has no counterpart in `STATUS` or `COLORS`, so it gets a text but no colour.
 */
const TEXTS = ['缺卡', '正常', '迟到', '早退', '请假', '外勤', '缺勤', '其他']
const COLORS = ['#a6a6a6', '#3778ff', '#ff5733', '#ff8d1a', '#3CA272', '#73C0DE', '#EE6666']
const MAKE_TEXTS = ['更正打卡', '补卡', '外勤']

export const WAITING_COLOR = '#808080'
export const APPROVED_COLOR = COLORS[STATUS.normal]

export const getDetailText = (statusIndex: number) => TEXTS[statusIndex] ?? ''
export const getTypeText = (maketype: number) => MAKE_TEXTS[maketype] ?? ''
export const categoryColor = (statusIndex: number): string | undefined => COLORS[statusIndex]
/**
 * Unlike `categoryColor`, this gives leave (4) and outside punches (5) no colour.
 */
export const getStatusColor = (status: number) => (status <= STATUS.early ? COLORS[status] : undefined)
export const dutyText = (clocktype: number) => (clocktype === ON_DUTY ? '上班' : '下班')
export const unitOf = (statusIndex: number) => (statusIndex === STATUS.absent ? '天' : '次')

/** Whether the entry just means that the member was on leave, without a real punch. */
export const isOnLeave = (punch: Punch) => punch.status === STATUS.leave
export const isApproved = (punch: Punch) => punch.maketype === APPROVED
export const isOut = (punch: Punch) => punch.status === STATUS.out || isApproved(punch)
/**
 * An approved punch has `maketype` 2, so this leaves status 5 with a `maketype` of 0 or none.
 */
export const isWaiting = (punch: Punch) => isOut(punch) && !punch.maketype
export const stateText = (punch: Punch) => (punch.status === STATUS.normal ? '正常' : (punch.detail ?? ''))

export function punchesWith(punches: Punch[], statusIndex: number): Punch[] {
  // The lists can overlap: a late punch (2) with `maketype` 2 is in both the late and the outside
  // list.
  return punches.filter(statusIndex === STATUS.out ? isOut : ({ status }) => status === statusIndex)
}
