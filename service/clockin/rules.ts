import {
  DAY,
  Done,
  foundInMySchool,
  list,
  moment,
  nextId,
  ofMySchool,
  refuse,
  removeRow,
  staffOf,
  startOfDay,
  text,
  whole,
} from '../core/index.ts'
import type { Call, Family } from '../core/index.ts'
import { isInForce, isWorked, spanOf, workedDates } from './days.ts'
import { checkedTimes, filledTimes } from './periods.ts'
import { checkedLocation } from './places.ts'
import { membersOf, mustManage } from './tables.ts'
import type { ClockRule } from './tables.ts'

const LONGEST_SPAN = 366 * DAY

const flag = (value: unknown) => Number(['1', 'true'].includes(text(value)))

export const ruleOf = ({ school, member }: Call, id: unknown): ClockRule =>
  foundInMySchool(school.clockin.rules, id, member, '打卡规则不存在')

function checkedMembers({ params, member, school }: Call): string {
  const staff = staffOf(school, member.school_id).map(({ uniquecode }) => uniquecode)
  const codes = [...new Set(list(params.mems))]
  if (!codes.length) refuse('请选择打卡人员')
  if (!codes.every((code) => staff.includes(code))) refuse('打卡人员需为本校教职工')
  return codes.join(',')
}

function checkedRule(call: Call): Omit<ClockRule, 'id' | 'create_time'> {
  const { params, member } = call
  const starttime = startOfDay(moment(params.starttime) || refuse('请选择开始时间'))
  const endtime = moment(params.endtime) ? startOfDay(moment(params.endtime)) : ''
  if (endtime && endtime < starttime) refuse('结束时间不能早于开始时间')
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

export const rules: Family = {
  // With `memcode` the rules that a member punches under, with `uniquecode` all that an administrator manages.
  'GET /Electronic.Clockin/index': ({ params, member, school }) => {
    const code = text(params.uniquecode) ? '' : text(params.memcode) || member.uniquecode
    if (code !== member.uniquecode) mustManage(member)
    const { first, last, isRange } = spanOf(params.clocktime)
    const rows = ofMySchool(school.clockin.rules, member)
      .filter((rule) => !code || membersOf(rule).includes(code))
      .filter((rule) => !first || (isRange ? isInForce(rule, first, last) : isWorked(rule, first)))
      .sort((a, b) => b.starttime - a.starttime || b.id - a.id)
    return { rows, total: rows.length }
  },

  'GET /Electronic.Clockin/view': (call) => {
    const rule = ruleOf(call, call.params.id)
    if (!membersOf(rule).includes(call.member.uniquecode)) mustManage(call.member)
    return rule
  },

  'POST /Electronic.Clockin/add': (call) => {
    const { params, member, school } = call
    mustManage(member)
    if (params.action === 'times') return filledTimes(params.times)
    const rule = { ...checkedRule(call), id: nextId(school), create_time: school.clock.now() }
    school.clockin.rules.push(rule)
    return new Done('添加成功', rule.id)
  },

  'POST /Electronic.Clockin/update': (call) => {
    mustManage(call.member)
    Object.assign(ruleOf(call, call.params.id), checkedRule(call))
    return new Done('修改成功', 1)
  },

  'POST /Electronic.Clockin/delete': (call) => {
    mustManage(call.member)
    const doomed = list(call.params.ids).map((id) => ruleOf(call, id))
    if (!doomed.length) refuse('请选择要删除的规则')
    for (const rule of doomed) removeRow(call.school.clockin.rules, rule)
    return new Done('删除成功', doomed.length)
  },

  // Whoever is under a rule that hasn't ended can't be chosen for another.
  'GET /Electronic.Clockin/getMems': ({ member, school }) => {
    mustManage(member)
    const bound = ofMySchool(school.clockin.rules, member)
      .filter((rule) => isInForce(rule, school.clock.now(), Infinity))
      .flatMap(membersOf)
    return staffOf(school, member.school_id)
      .map(({ uniquecode }) => uniquecode)
      .filter((code) => !bound.includes(code))
  },

  'GET /Electronic.Clockin/getClocktime': ({ params, member, school }) => {
    const { first, last } = spanOf(params.clocktimes)
    if (!first || last - first > LONGEST_SPAN) refuse('时间范围不正确')
    return ofMySchool(school.clockin.rules, member)
      .filter(({ id }) => list(params.ids).includes(String(id)))
      .map((rule) => ({ id: rule.id, clocktime: workedDates(rule, first, last) }))
  },
}
