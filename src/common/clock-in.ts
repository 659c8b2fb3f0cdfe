/**
 * Clock-in rules and punches, and the slots of a day, for the clock-in screens and the App's reminders.
 *
 *   const timeArr = slotsOf(toRule(row).times, punches)
 *   const current = timeArr[calcClockIndex(timeArr)]
 *
 * Times of day are padded texts such as "07:05", moments are unix seconds, places are GCJ-02.
 */
import { api } from '@/lib/api'
import { succeeded, type Paged } from '@/lib/http'
import { date, getDays, getUnix } from '@/lib/time'
import { state, type Loose } from '@/store'
import { reportFailure } from './failure'
import { withNumbers } from './numbers'
import { listIn, rowsIn } from './stored'

/** A working period. The start and end of its punching windows are missing until the service has filled them in. */
export type Period = {
  ontime: string
  onstart?: string
  onend?: string
  downtime: string
  downstart?: string
  downend?: string
}

export type Corner = { longitude: Loose; latitude: Loose }

/** A polygon when it has `points`, else a circle whose `name` is "title,address". */
export type Place = Partial<Corner> & { name?: string; range?: Loose; points?: Corner[] }

export type Flag = boolean | Loose

export type Rule = {
  id: Loose
  school_id?: Loose
  /** The member code of whoever saved it last. */
  uniquecode?: string
  name: string
  mems: string
  times: Period[]
  location: Place[]
  /** "1,2,5": 1 is Monday. */
  weektime: string
  /** Length of a cycle in weeks. */
  period: Loose
  holiday: Flag
  starttime: Loose
  /** The start of the last day; empty if the rule has no end. */
  endtime: Loose
  nodate: string
  photoable: Flag
  /** Whether punching out also has to happen at one of the places. */
  downlocation: Flag
  create_time?: Loose
}

/** A rule as the service sends it. */
export type RuleRow = Omit<Rule, 'times' | 'location'> & {
  times: string | Period[]
  location: string | Place[]
}

export type Punch = {
  id: Loose
  clockinid: Loose
  uniquecode: string
  /** The time of the slot that was punched. */
  clockinfo: string
  clocktype: number
  /** Unix seconds. */
  clocktime: number
  status: number
  maketype: number
  detail?: string
  address?: string
  image?: string
  reason?: string
  makeimage?: string
}

/** A time at which to punch, with the window in which a punch counts. */
export interface Slot {
  clocktype: number
  time: string
  start?: string
  end?: string
  punch?: Punch
}

/** A place near the phone. `dist` is its distance, or 0 while the phone is within the rule's places. */
export type PunchPlace = { title: string; lng: Loose; lat: Loose; dist?: Loose; dist2?: string }

export const ON_DUTY = 1
const OFF_DUTY = 2
/** The service's message when a slot was punched before. */
export const ALREADY_PUNCHED = '已打卡'

export function toRule(row: RuleRow): Rule {
  return { ...row, mems: row.mems ?? '', times: listIn(row.times), location: listIn(row.location) }
}

export const toPunch = (punch: Punch) => withNumbers(punch, 'clocktype', 'clocktime', 'status', 'maketype')

/** NaN for an empty time, so that every comparison with it is false. */
export function timeToMinutes(time = ''): number {
  const [hours, minutes] = time.split(':')
  return Number(hours) * 60 + Number(minutes)
}

/** Two slots for each period, on duty first. If a slot has two punches, the later one in the list counts. */
export function slotsOf(times: Period[], punches: Punch[] = []): Slot[] {
  const slots = times.flatMap((period): Slot[] => [
    { clocktype: ON_DUTY, time: period.ontime, start: period.onstart, end: period.onend },
    { clocktype: OFF_DUTY, time: period.downtime, start: period.downstart, end: period.downend },
  ])
  for (const punch of punches) {
    const slot = slots.find(({ time }) => time === punch.clockinfo)
    if (slot) slot.punch = punch
  }
  return slots
}

/** The position of the first unpunched slot whose window hasn't ended; -1 when there is none left today. */
export function calcClockIndex(slots: Slot[], now = date('hh:ii')): number {
  const isAhead = (time?: string) => timeToMinutes(now) < timeToMinutes(time)
  return slots.findIndex(({ punch, start, end }) => !punch && (isAhead(start) || isAhead(end)))
}

/**
 * The signed-in member's rules that apply now; the member punches under the first one. Null if the request failed,
 * which is only toasted if the member asked for it (`isAsked`).
 */
export async function rulesOfNow(isAsked = false): Promise<Rule[] | null> {
  const { school_id, uniquecode } = state.vuex_user.userInfo ?? {}
  const reply = await api.clockinIndex<Paged<RuleRow>>({
    school_id,
    memcode: uniquecode,
    clocktime: getUnix(),
  })
  if (isAsked) reportFailure(reply)
  return succeeded(reply) ? rowsIn(reply.data?.rows).map(toRule) : null
}

export async function punchesOfToday(fields: {
  clockinid: Loose
  refresh?: number
}): Promise<Punch[] | undefined> {
  const { school_id, uniquecode } = state.vuex_user.userInfo ?? {}
  const [starttime, endtime] = getDays(undefined, true)
  const reply = await api.clockinfoIndex<Paged<Punch>>({
    school_id,
    uniquecode,
    starttime,
    endtime,
    ...fields,
  })
  return succeeded(reply) && reply.data ? rowsIn(reply.data.rows).map(toPunch) : undefined
}

/** The request for a punch by the signed-in member. */
export function punchRecord(rule: Rule, slot: Slot, { title, lng, lat }: PunchPlace) {
  const { school_id, uniquecode } = state.vuex_user.userInfo ?? {}
  const place = { longitude: lng, latitude: lat, address: title }
  return { clockinid: rule.id, school_id, uniquecode, clockinfo: slot.time, ...place }
}

export type PunchRecord = ReturnType<typeof punchRecord> & { image?: string }
