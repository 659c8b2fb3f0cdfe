// Approved leaves are taken into account when punches are listed, rather than stored. So people who return early can
// still punch, and a revoked leave has no effect.
import { MINUTE, nextId } from '../core/index.ts'
import type { School } from '../core/index.ts'
import { awayUntil, lastEndOf } from '../leave/leaves.ts'
import type { Leave } from '../leave/leaves.ts'
import { workedDays } from './days.ts'
import { minutesOf, slotsOf } from './periods.ts'
import type { Slot } from './periods.ts'
import { isSameSlot, membersOf, NOWHERE, ON_DUTY, STATUS, UNTOUCHED } from './tables.ts'
import type { ClockRule, Punch } from './tables.ts'

const BUSINESS_TRIP = 3

/** Whether the member is on leave at the time of the slot. */
function isAway(leave: Leave, { clocktype }: Slot, time: number): boolean {
  const [start, end] = [leave.start_time, awayUntil(leave)]
  return clocktype === ON_DUTY ? start <= time && time < end : start < time && time <= end
}

const leavesAt = (leaves: Leave[], uniquecode: string, slot: Slot, time: number) =>
  leaves.filter((leave) => leave.memcode === uniquecode && isAway(leave, slot, time))

export const isOnLeave = (...slotOfMember: Parameters<typeof leavesAt>) =>
  leavesAt(...slotOfMember).length > 0

/** The minute from which punching in is late, or until which punching out is early. A leave may change it. */
export function dueMinute({ leave }: School, uniquecode: string, slot: Slot, day: number): number {
  const time = day + minutesOf(slot.clockinfo) * MINUTE
  const leaves = leavesAt(leave.leaves, uniquecode, slot, time)
  const due =
    slot.clocktype === ON_DUTY
      ? Math.max(time, ...leaves.map(lastEndOf))
      : Math.min(time, ...leaves.map(({ start_time }) => start_time))
  return Math.floor((due - day) / MINUTE)
}

type Head = Omit<Punch, 'id' | 'status' | 'detail' | keyof typeof NOWHERE | keyof typeof UNTOUCHED>

/** The rule's slots during a leave that are already over. */
function slotsAway(leave: Leave, rule: ClockRule, first: number, last: number): Head[] {
  const { id: clockinid, school_id } = rule
  const days = workedDays(rule, Math.max(first, leave.start_time), Math.min(last, awayUntil(leave)))
  return days.flatMap((day) =>
    slotsOf(rule.times)
      .map((slot) => ({ slot, clocktime: day + minutesOf(slot.clockinfo) * MINUTE }))
      .filter(({ slot, clocktime }) => day + slot.end * MINUTE <= last && isAway(leave, slot, clocktime))
      .map(({ slot: { clockinfo, clocktype }, clocktime }) => ({
        ...{ clockinid, school_id, uniquecode: leave.memcode, clockinfo, clocktype, clocktime },
      })),
  )
}

/** Creates records with the status "on leave" for past slots without a punch, if the member was away. */
export function excusedSlots(school: School, rules: ClockRule[], first: number, last: number): Punch[] {
  const { punches, excused } = school.clockin
  const end = Math.min(last, school.clock.now())
  const found = new Set<Punch>()
  for (const leave of school.leave.leaves) {
    const detail = leave.leaveclass === BUSINESS_TRIP ? '出差' : '请假'
    const own = punches.filter(({ uniquecode }) => uniquecode === leave.memcode)
    const slots = rules
      .filter((rule) => membersOf(rule).includes(leave.memcode))
      .flatMap((rule) => slotsAway(leave, rule, first, end))
      .filter((slot) => !own.some((punch) => isSameSlot(punch, slot)))
    for (const slot of slots) {
      const known = excused.find((row) => isSameSlot(row, slot))
      const row = known ?? {
        id: nextId(school),
        ...slot,
        ...NOWHERE,
        ...UNTOUCHED,
        status: STATUS.leave,
        detail,
      }
      if (!known) excused.push(row)
      found.add(row)
    }
  }
  return [...found]
}
