/*
 * Lets managers add, change and delete clock-in rules, and lets members look up those that apply
 * to them. Both adding and changing take their fields from checkedRule, which refuses invalid
 * input before anything is stored. A change to one of the counted fields takes effect from a
 * certain day, so the old settings are handed to keepPast before the rule is overwritten. Other
 * changes apply to the earlier versions as well. Ended rules can still be read, but not changed or
 * deleted.
 */
import {
  DAY,
  dateText,
  Done,
  foundInMySchool,
  list,
  moment,
  nextId,
  ofMySchool,
  refuse,
  staffOf,
  startOfDay,
  text,
  whole,
} from '../core/index.ts'
import type { Call, Family, Member, School } from '../core/index.ts'
import { isInForce, isWorked, spanOf, workedDates } from './days.ts'
import { endRule, firstDayUnder, isEnded, keepPast, refuseBound, withPast } from './history.ts'
import { checkedTimes, filledTimes } from './periods.ts'
import { checkedLocation } from './places.ts'
import { membersOf, mustManage } from './tables.ts'
import type { ClockRule } from './tables.ts'

const LONGEST_SPAN = 366 * DAY
/** The fields that determine who is late or absent. */
const COUNTED = ['mems', 'times', 'weektime', 'period', 'holiday', 'starttime', 'endtime'] as const

/**
 * Stores 1 for the texts 1 and true, and 0 for anything else.
 */
const flag = (value: unknown) => Number(['1', 'true'].includes(text(value)))

/**
 * Finds ended rules too, unlike listedRule, so that punches and views can refer to them.
 */
export const ruleOf = ({ school, member }: Call, id: unknown): ClockRule =>
  foundInMySchool(school.clockin.rules, id, member, '打卡规则不存在')

const listedRules = (school: School, member: Member) =>
  ofMySchool(school.clockin.rules, member).filter((rule) => !isEnded(rule))

/**
 * Used for changes and deletions, where an ended rule is reported as not existing.
 */
const listedRule = ({ school, member }: Call, id: unknown): ClockRule =>
  foundInMySchool(listedRules(school, member), id, member, '打卡规则不存在')

function checkedMembers({ params, member, school }: Call): string {
  const staff = staffOf(school, member.school_id).map(({ uniquecode }) => uniquecode)
  const codes = [...new Set(list(params.mems))]
  // An empty list must not be stored: membersOf would split its text into one member with an empty
  // code.
  if (!codes.length) refuse('请选择打卡人员')
  if (!codes.every((code) => staff.includes(code))) refuse('打卡人员需为本校教职工')
  return codes.join(',')
}

function checkedRule(call: Call): Omit<ClockRule, 'id' | 'create_time' | 'since' | 'past_of'> {
  const { params, member } = call
  // Both dates are cut to the start of their day, so a rule may start and end on the same day
  // whatever times were sent.
  const starttime = startOfDay(moment(params.starttime) || refuse('请选择开始时间'))
  const endtime = moment(params.endtime) ? startOfDay(moment(params.endtime)) : ''
  if (endtime && endtime < starttime) refuse('结束时间不能早于开始时间')
  // Filtering the fixed list sorts the days and drops duplicates and unknown values. A request
  // with 5,1,1 is stored as 1,5, so sending the days in another order doesn't count as a change.
  const weekdays = ['1', '2', '3', '4', '5', '6', '7'].filter((day) => list(params.weektime).includes(day))
  return {
    school_id: member.school_id,
    uniquecode: member.uniquecode,
    name: text(params.name).trim() || refuse('请输入规则名称'),
    mems: checkedMembers(call),
    times: checkedTimes(params.times),
    location: checkedLocation(params.location),
    weektime: weekdays.join(',') || refuse('请选择星期'),
    period: whole(params.period) === 2 ? 2 : 1,
    holiday: flag(params.holiday),
    starttime,
    endtime,
    nodate: list(params.nodate).filter(moment).join(','),
    photoable: flag(params.photoable),
    downlocation: flag(params.downlocation),
  }
}

/** Says from when on a change applies, if that is later than the administrator may expect. */
const startText = (first: number, expected: number) => (first > expected ? `，${dateText(first)}起生效` : '')

function change(call: Call, rule: ClockRule): string {
  const { school } = call
  const fields = checkedRule(call)
  // The counted fields are plain texts and numbers, with periods as JSON text, so comparing them
  // directly is enough.
  const isCounted = COUNTED.some((name) => fields[name] !== rule[name])
  const first = firstDayUnder(school, rule, { ...rule, ...fields })
  // Counted changes apply from the first possible day or the start date, whichever is later.
  // Renaming a rule or moving its place leaves since as it was.
  const next = { ...rule, ...fields, since: isCounted ? Math.max(first, fields.starttime) : rule.since }
  if (isCounted) {
    // Must come before keepPast, so that a refusal leaves the stored rules as they were.
    refuseBound(school, next)
    keepPast(school, rule, first)
  }
  // Only now may the rule be overwritten, because keepPast had to receive it with its old
  // settings. Assigning to the same object keeps its id and its place in the table.
  Object.assign(rule, next)
  const { location, photoable, downlocation, nodate } = fields
  // These fields don't decide who is late or absent, so earlier versions get the new values too.
  for (const one of withPast(school, rule)) Object.assign(one, { location, photoable, downlocation, nodate })
  return `修改成功${isCounted ? startText(next.since, school.clock.now()) : ''}`
}

export const rules: Family = {
  // With `memcode`, the rules that apply to a member; with `uniquecode`, all rules that an administrator manages. Ended
  // rules are only included in requests for certain days.
  'GET /Electronic.Clockin/index': ({ params, member, school }) => {
    // An empty code switches off the member filter below, and as it differs from the member's own
    // code, it also requires permission.
    const code = text(params.uniquecode) ? '' : text(params.memcode) || member.uniquecode
    if (code !== member.uniquecode) mustManage(member)
    const { first, last, isRange } = spanOf(params.clocktime)
    // A request for certain days starts from all of the school's rules, since an ended one may
    // have been in force then.
    const rows = (first ? ofMySchool(school.clockin.rules, member) : listedRules(school, member))
      .filter((rule) => !code || membersOf(rule).includes(code))
      .filter((rule) => !first || (isRange ? isInForce(rule, first, last) : isWorked(rule, first)))
      .sort((a, b) => b.starttime - a.starttime || b.id - a.id)
    return { rows, total: rows.length }
  },

  'GET /Electronic.Clockin/view': (call) => {
    const rule = ruleOf(call, call.params.id)
    // The rule's own members may see it without being managers.
    if (!membersOf(rule).includes(call.member.uniquecode)) mustManage(call.member)
    return rule
  },

  'POST /Electronic.Clockin/add': (call) => {
    const { params, member, school } = call
    mustManage(member)
    // Only proposes punching windows for the form and stores nothing.
    if (params.action === 'times') return filledTimes(params.times)
    const create_time = school.clock.now()
    const rule = { ...checkedRule(call), id: nextId(school), create_time, since: 0, past_of: 0 }
    // The rule is built with since at 0 first, because firstDayUnder takes a whole rule.
    rule.since = Math.max(firstDayUnder(school, rule), rule.starttime)
    // Checked before the push, so a refused rule doesn't end up in the table.
    refuseBound(school, rule)
    school.clockin.rules.push(rule)
    return new Done(`添加成功${startText(rule.since, rule.starttime)}`, rule.id)
  },

  'POST /Electronic.Clockin/update': (call) => {
    mustManage(call.member)
    return new Done(change(call, listedRule(call, call.params.id)), 1)
  },

  'POST /Electronic.Clockin/delete': (call) => {
    mustManage(call.member)
    // Looks up every id before any rule is ended, so one unknown id refuses the whole request with
    // nothing deleted.
    const doomed = list(call.params.ids).map((id) => listedRule(call, id))
    if (!doomed.length) refuse('请选择要删除的规则')
    // Calling endRule is what ends the rules. The latest of the returned days goes into the
    // message, as the deletion is complete only then.
    const first = Math.max(...doomed.map((rule) => endRule(call.school, rule)))
    return new Done(`删除成功${startText(first, call.school.clock.now())}`, doomed.length)
  },

  // Members who already have a rule can't be chosen for another one, until theirs has ended.
  'GET /Electronic.Clockin/getMems': ({ member, school }) => {
    mustManage(member)
    // The open end includes rules that start later, so their members count as taken already.
    const bound = listedRules(school, member)
      .filter((rule) => isInForce(rule, school.clock.now(), Infinity))
      .flatMap(membersOf)
    return staffOf(school, member.school_id)
      .map(({ uniquecode }) => uniquecode)
      .filter((code) => !bound.includes(code))
  },

  'GET /Electronic.Clockin/getClocktime': ({ params, member, school }) => {
    const { first, last } = spanOf(params.clocktimes)
    // Limits how many days one request can make workedDates go through.
    if (!first || last - first > LONGEST_SPAN) refuse('时间范围不正确')
    return ofMySchool(school.clockin.rules, member)
      .filter(({ id }) => list(params.ids).includes(String(id)))
      .map((rule) => ({ id: rule.id, clocktime: workedDates(rule, first, last) }))
  },
}
