import { slotsOf, type Period, type Punch } from '@/common/clock-in'
import { split } from '@/lib/text'
import { date } from '@/lib/time'
import type { Loose } from '@/store'

export type WorkingDates = { id: Loose; clocktime?: string[] }
type RuleConfig = { id: Loose; mems: string; times: Period[] }
export type MissingSlot = { period: string; clocktype: number; clockinfo: string }
export type MissingDay = { id: Loose; date: string; missing: MissingSlot[] }
export type MissingRecord = { uniquecode: string; data: MissingDay[] }
export type AbsenceRecord = { uniquecode: string; dates: string[] }

export interface Analysis {
  missingRecords: MissingRecord[]
  absenceRecords: AbsenceRecord[]
}

/** In seconds. In every time zone, days begin at a multiple of 15 minutes. */
const QUARTER_HOUR = 900

/** The value for a key. If there is none, it is created. */
export function entry<Key, Value>(map: Map<Key, Value>, key: Key, make: () => Value): Value {
  let value = map.get(key)
  if (value === undefined) map.set(key, (value = make()))
  return value
}

/** Punches by rule, member and date. Formatting dates is slow, so the results are cached. */
function indexOf(punches: Punch[]) {
  const dates = new Map<number, string>()
  const rules = new Map<number, Map<string, Map<string, Punch[]>>>()
  for (const punch of punches) {
    const quarter = Math.floor(punch.clocktime / QUARTER_HOUR)
    const day = entry(dates, quarter, () => date('yy-mm-dd', punch.clocktime))
    const members = entry(rules, Number(punch.clockinid), () => new Map<string, Map<string, Punch[]>>())
    const days = entry(members, punch.uniquecode, () => new Map<string, Punch[]>())
    entry(days, day, () => []).push(punch)
  }
  return rules
}

function expectedSlots(times: Period[]): MissingSlot[] {
  return times.flatMap((period) =>
    slotsOf([period]).map(({ clocktype, time }) => ({
      period: `${period.ontime}-${period.downtime}`,
      clocktype,
      clockinfo: time,
    })),
  )
}

/** The days to judge. Today isn't over, so it is only included when it is the only day shown. */
export function pastDates(checkDate: WorkingDates[], withToday: boolean): WorkingDates[] {
  const today = date('yy-mm-dd')
  const isPast = (day: string) => day < today || (withToday && day === today)
  return checkDate.map(({ id, clocktime }) => ({ id, clocktime: clocktime?.filter(isPast) }))
}

/** Finds absences and missing punches. A day without any punch counts as absent. */
export function analyzeAttendance(
  ruleDates: WorkingDates[],
  ruleConfigs: RuleConfig[],
  punches: Punch[],
  matchesType = false,
): Analysis {
  const clockRecords = indexOf(punches)
  const missingDays = new Map<string, MissingDay[]>()
  const absentDates = new Map<string, Set<string>>()
  const answers = (punch: Punch, slot: MissingSlot) =>
    punch.clockinfo === slot.clockinfo && (!matchesType || punch.clocktype === slot.clocktype)

  const datesByRule = new Map<number, Set<string>>()
  for (const { id, clocktime } of ruleDates)
    clocktime?.forEach((day) => entry(datesByRule, Number(id), () => new Set()).add(day))

  for (const [id, dates] of datesByRule) {
    const config = ruleConfigs.find((rule) => Number(rule.id) === id)
    if (!config) continue
    const slots = expectedSlots(config.times)
    for (const member of new Set(split(config.mems).filter(Boolean))) {
      const days = clockRecords.get(id)?.get(member)
      for (const day of dates) {
        const made = days?.get(day)
        const missing = made && slots.filter((slot) => !made.some((punch) => answers(punch, slot)))
        if (!missing) entry(absentDates, member, () => new Set()).add(day)
        else if (missing.length) entry(missingDays, member, () => []).push({ id, date: day, missing })
      }
    }
  }
  return {
    missingRecords: [...missingDays].map(([uniquecode, data]) => ({ uniquecode, data })),
    absenceRecords: [...absentDates].map(([uniquecode, dates]) => ({ uniquecode, dates: [...dates] })),
  }
}

export const countMissing = (days: MissingDay[]) => days.reduce((sum, day) => sum + day.missing.length, 0)
