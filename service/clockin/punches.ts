/*
 * Records punches, lists them and lets managers correct them. Punches made on the spot go through
 * punchNow, and those added afterwards through replaceAdd. Both ask openSlot for the slot, which
 * refuses one that is already punched, and then call store. The other corrections change an
 * existing row in place, with the fields that remarkOf prepares.
 */
import {
  Done,
  foundInMySchool,
  list,
  moment,
  nextId,
  ofMySchool,
  refuse,
  removeRow,
  startOfDay,
  text,
  timeText,
} from '../core/index.ts'
import type { Call, Family } from '../core/index.ts'
import { isWorked } from './days.ts'
import { dueMinute, excusedSlots } from './excused.ts'
import { ruleOn } from './history.ts'
import { AWAY, judge, minutesOf, NORMAL, slotsOf } from './periods.ts'
import { beyond, pointOf } from './places.ts'
import { ruleOf } from './rules.ts'
import { isSameSlot, MADE, membersOf, mustManage, NOWHERE, ON_DUTY, STATUS, UNTOUCHED } from './tables.ts'
import type { Punch } from './tables.ts'

/** The slot named in the request, if the member still has to punch it on that day. */
function openSlot(call: Call, uniquecode: string, clocktime: number) {
  // The checks below and the stored clockinid use the rule that ruleOn gives for this time, which
  // needn't be the one named in the request.
  const rule = ruleOn(call.school, ruleOf(call, call.params.clockinid), clocktime)
  if (!membersOf(rule).includes(uniquecode)) refuse('不在该规则的打卡人员中')
  if (!isWorked(rule, clocktime)) refuse('当天无需打卡')
  const slot =
    slotsOf(rule.times).find(({ clockinfo }) => clockinfo === call.params.clockinfo) ??
    refuse('打卡时间点不存在')
  const { clockinfo, clocktype } = slot
  const head = { clockinid: rule.id, school_id: rule.school_id, uniquecode, clockinfo, clocktype, clocktime }
  // A second request for the same slot on the same day is refused here, before anything is stored.
  if (call.school.clockin.punches.some((punch) => isSameSlot(punch, head))) refuse('已打卡')
  return { rule, slot, head }
}

function store({ school }: Call, punch: Omit<Punch, 'id'>): number {
  const id = nextId(school)
  school.clockin.punches.push({ id, ...punch })
  return id
}

function punchNow(call: Call, isAway: boolean): number {
  const { params, member, school } = call
  // The code may be left out, but naming somebody else is refused; managers use replaceAdd for
  // that.
  if (text(params.uniquecode) && params.uniquecode !== member.uniquecode) refuse('只能为本人打卡')
  const { rule, slot, head } = openSlot(call, member.uniquecode, school.clock.now())
  const minute = minutesOf(timeText(head.clocktime))
  // The end is exclusive: a window from 07:00 to 09:00 accepts 08:59 and refuses 09:00.
  if (minute < slot.start || minute >= slot.end) refuse('不在打卡时间范围内')
  // Away punches need valid coordinates too, although their distance isn't checked.
  const point = pointOf(params.longitude, params.latitude) ?? refuse('位置信息不正确')
  // Punching in is tied to the rule's places, punching out only if the rule has downlocation set.
  const needsPlace = !isAway && (slot.clocktype === ON_DUTY || rule.downlocation)
  if (needsPlace && beyond(rule, point)) refuse('不在打卡位置范围内')
  const image = text(params.image)
  if (rule.photoable && !image) refuse('请拍照打卡')
  const where = { longitude: point.lng, latitude: point.lat, address: text(params.address), image }
  // Lateness is counted from this minute rather than from the slot's time, while the window above
  // is still the slot's.
  const due = dueMinute(school, member.uniquecode, slot, startOfDay(head.clocktime))
  // An away punch isn't judged: it keeps the status out until a manager approves or corrects it.
  return store(call, { ...head, ...where, ...UNTOUCHED, ...(isAway ? AWAY : judge(slot, minute, due)) })
}

/** The remark that is added to every correction. */
function remarkOf({ params, member }: Call) {
  mustManage(member)
  const reason = text(params.reason).trim() || refuse('请填写备注')
  // Includes a normal status and its detail, so assigning the remark to a punch that was 12
  // minutes late clears the lateness as well.
  return { ...NORMAL, maker: member.uniquecode, reason, makeimage: text(params.makeimage) }
}

export const punches: Family = {
  'GET /Electronic.Clockinfo/index': ({ params, member, school }) => {
    const code = text(params.uniquecode)
    // An empty code asks for everybody's punches, so it needs the same permission as another
    // member's code.
    if (code !== member.uniquecode) mustManage(member)
    const ids = list(params.clockinid).map(Number)
    // The phone may have loaded the rule before it was changed, and not know the earlier version's id.
    const rules = ofMySchool(school.clockin.rules, member).filter(
      ({ id, past_of }) => ids.includes(id) || ids.includes(past_of),
    )
    const clockinids = rules.map(({ id }) => id)
    // Without an end time, the list has no upper limit.
    const [first, last] = [moment(params.starttime), moment(params.endtime) || Infinity]
    const rows = [...school.clockin.punches, ...excusedSlots(school, rules, first, last)]
      .filter(({ uniquecode, clockinid }) => (!code || uniquecode === code) && clockinids.includes(clockinid))
      .filter(({ clocktime }) => first <= clocktime && clocktime <= last)
      .sort((a, b) => a.clocktime - b.clocktime)
    return { rows, total: rows.length }
  },

  'POST /Electronic.Clockinfo/add': (call) => new Done('打卡成功', punchNow(call, false)),

  'POST /Electronic.Clockinfo/outAdd': (call) => new Done('外勤打卡已提交', punchNow(call, true)),

  'POST /Electronic.Clockinfo/update': (call) => {
    // Built before the row is looked up, so that missing permission or an empty reason stops the
    // request with nothing changed.
    const remark = remarkOf(call)
    const { punches, excused } = call.school.clockin
    const punch = foundInMySchool([...punches, ...excused], call.params.id, call.member)
    Object.assign(punch, remark)
    // A corrected excused slot moves to the punches, where openSlot then finds it and refuses
    // another punch for it. An ordinary punch is already there and mustn't be added twice.
    if (!punches.includes(punch)) punches.push(punch)
    removeRow(excused, punch)
    return new Done('更正成功', 1)
  },

  'POST /Electronic.Clockinfo/outCheck': (call) => {
    const remark = remarkOf(call)
    const punch = foundInMySchool(call.school.clockin.punches, call.params.id, call.member)
    // Approval sets the status to normal, so approving the same punch again ends here.
    if (punch.status !== STATUS.out) refuse('该记录不是待审核的外勤')
    Object.assign(punch, remark, { maketype: MADE.approved })
    return new Done('审核成功', 1)
  },

  'POST /Electronic.Clockinfo/replaceAdd': (call) => {
    const remark = remarkOf(call)
    const clocktime = moment(call.params.clocktime) || refuse('请选择打卡时间')
    if (clocktime > call.school.clock.now()) refuse('补卡时间不能晚于现在')
    const { head } = openSlot(call, text(call.params.uniquecode), clocktime)
    // The status is normal at whatever time was entered, since the remark brings it and judge
    // isn't called. No position is known, so NOWHERE fills those fields.
    return new Done('补卡成功', store(call, { ...head, ...NOWHERE, ...remark, maketype: MADE.replaced }))
  },
}
