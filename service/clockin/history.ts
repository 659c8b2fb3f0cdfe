// A changed or deleted rule still holds for the days before: an ended rule, which no manager sees in the list, keeps
// them, and the punches made on them.
import { dateText, DAY, memberOf, MINUTE, nextId, refuse, removeRow, startOfDay } from '../core/index.ts'
import type { School } from '../core/index.ts'
import { isInForce } from './days.ts'
import { slotsOf } from './periods.ts'
import { membersOf } from './tables.ts'
import type { ClockRule } from './tables.ts'

const NAMES_SHOWN = 3

export const isEnded = ({ past_of }: ClockRule) => past_of > 0

/** The rule and the ended ones that keep its past. */
export const withPast = ({ clockin }: School, { id }: ClockRule) =>
  clockin.rules.filter((rule) => rule.id === id || rule.past_of === id)

/** The rule as it was on that day: a phone may still name the one of another day. */
export function ruleOn(school: School, rule: ClockRule, day: number): ClockRule {
  const current = school.clockin.rules.find(({ id }) => id === rule.past_of) ?? rule
  return withPast(school, current).find((one) => isInForce(one, day)) ?? rule
}

/** Today, or tomorrow once somebody has punched: a day begun under one rule ends under it. */
function firstFreeDay(school: School, rule: ClockRule, members: string[] = []): number {
  const { rules, punches } = school.clockin
  const today = startOfDay(school.clock.now())
  const hasPunch = punches.some(({ clockinid, clocktime }) => clockinid === rule.id && clocktime >= today)
  const isBound = rules
    .filter((past) => isEnded(past) && isInForce(past, today))
    .some((past) => past.past_of === rule.id || membersOf(past).some((code) => members.includes(code)))
  return hasPunch || isBound ? today + DAY : today
}

/** The first day of a rule's new settings. Nobody is absent for a slot that ended before they were made. */
export function firstDayUnder(school: School, rule: ClockRule, { mems, times } = rule): number {
  const now = school.clock.now()
  const today = startOfDay(now)
  const isPartOver = slotsOf(times).some(({ end }) => today + end * MINUTE <= now)
  return Math.max(firstFreeDay(school, rule, mems.split(',')), isPartOver ? today + DAY : today)
}

/** Leaves the rule free from `first` on. */
export function keepPast(school: School, rule: ClockRule, first: number) {
  if (rule.since >= first) return
  const { rules, punches, excused } = school.clockin
  const past = { ...endedBefore(rule, first), id: nextId(school), past_of: rule.id }
  rules.push(past)
  for (const punch of [...punches, ...excused])
    if (punch.clockinid === rule.id && punch.clocktime < first) punch.clockinid = past.id
}

/** Gives the first day without it. */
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

/** Nobody punches under two rules on one day. */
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
