// When a rule is changed or deleted, the old version still applies to earlier days. It is kept as an ended rule,
// together with its punches, but isn't listed.
import { dateText, DAY, memberOf, MINUTE, nextId, refuse, removeRow, startOfDay } from '../core/index.ts'
import type { School } from '../core/index.ts'
import { isInForce } from './days.ts'
import { slotsOf } from './periods.ts'
import { membersOf } from './tables.ts'
import type { ClockRule } from './tables.ts'

const NAMES_SHOWN = 3

export const isEnded = ({ past_of }: ClockRule) => past_of > 0

/** A rule together with its earlier versions. */
export const withPast = ({ clockin }: School, { id }: ClockRule) =>
  clockin.rules.filter((rule) => rule.id === id || rule.past_of === id)

/** The version of a rule that applied on a day. A phone may still send the id of another one. */
export function ruleOn(school: School, rule: ClockRule, day: number): ClockRule {
  const current = school.clockin.rules.find(({ id }) => id === rule.past_of) ?? rule
  return withPast(school, current).find((one) => isInForce(one, day)) ?? rule
}

/** The first day on which a change can apply: today, or tomorrow if somebody has already punched today. */
function firstFreeDay(school: School, rule: ClockRule, members: string[] = []): number {
  const { rules, punches } = school.clockin
  const today = startOfDay(school.clock.now())
  const hasPunch = punches.some(({ clockinid, clocktime }) => clockinid === rule.id && clocktime >= today)
  const isBound = rules
    .filter((past) => isEnded(past) && isInForce(past, today))
    .some((past) => past.past_of === rule.id || membersOf(past).some((code) => members.includes(code)))
  return hasPunch || isBound ? today + DAY : today
}

/** The first day on which new settings apply. Nobody is marked absent for a slot that was already over. */
export function firstDayUnder(school: School, rule: ClockRule, { mems, times } = rule): number {
  const now = school.clock.now()
  const today = startOfDay(now)
  const isPartOver = slotsOf(times).some(({ end }) => today + end * MINUTE <= now)
  return Math.max(firstFreeDay(school, rule, mems.split(',')), isPartOver ? today + DAY : today)
}

/** Stores the current version of a rule for the days before `first`. */
export function keepPast(school: School, rule: ClockRule, first: number) {
  if (rule.since >= first) return
  const { rules, punches, excused } = school.clockin
  const past = { ...endedBefore(rule, first), id: nextId(school), past_of: rule.id }
  rules.push(past)
  for (const punch of [...punches, ...excused])
    if (punch.clockinid === rule.id && punch.clocktime < first) punch.clockinid = past.id
}

/** Ends a rule, and returns the first day without it. */
export function endRule(school: School, rule: ClockRule): number {
  const first = firstFreeDay(school, rule)
  if (rule.since >= first) removeRow(school.clockin.rules, rule)
  else Object.assign(rule, endedBefore(rule, first), { past_of: rule.id })
  return first
}

const endedBefore = (rule: ClockRule, first: number): ClockRule => ({
  ...rule,
  endtime: Math.min(rule.endtime || Infinity, first - DAY),
})

/** Refuses a rule for members who already have another one on the same day. */
export function refuseBound(school: School, rule: ClockRule) {
  if (!isInForce(rule, rule.since)) return
  for (const other of school.clockin.rules) {
    if (other.id === rule.id || !isInForce(other, rule.since)) continue
    const bound = membersOf(other).filter((code) => membersOf(rule).includes(code))
    const names = bound.slice(0, NAMES_SHOWN).map((code) => memberOf(school, code)?.name)
    const people = names.join('、') + (bound.length > NAMES_SHOWN ? `等${bound.length}人` : '')
    if (bound.length) refuse(`${people}在${dateText(rule.since)}仍按“${other.name}”打卡`)
  }
}
