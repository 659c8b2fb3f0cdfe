/*
 * Runs a visit from announcement to arrival. A visitor may act through an account or a key from
 * `getOpenidkey`; hosts and gate keepers need an account. `register` stores a visit as pending, or
 * as agreed where no host is required, then the host decides through `agree` and the gate through
 * `gate`. Steps that decide or withdraw a visit first end its old messages, then send new ones,
 * and changes are announced to open lists.
 */
import { randomBytes } from 'node:crypto'
import {
  announce,
  dateText,
  Done,
  found,
  isStaff,
  list,
  memberOf,
  moment,
  nextId,
  notify,
  refuse,
  removeRow,
  settleLinks,
  staffOf,
  text,
  timeText,
  unitOf,
  whole,
} from '../core/index.ts'
import type { Call, Family, Fields, Member, OpenCall, School } from '../core/index.ts'
import { appointmentList, approvalList, awaits, homeSummary, ownVisits, receivedVisits } from './lists.ts'
import { keepsGate, ownerOf, REASONS, STATUS, storedPhotos, visitRecord } from './visits.ts'
import type { Visit } from './visits.ts'

/**
 * The page of hosts and gate keepers; the next is the visitor's. `settleMessages` must know both.
 */
const APPROVALS = '/pages_work/visitor/visitor'
const APPOINTMENTS = '/pages_work/visitor/appoint'

export const visitorAccess: Family = {
  // Only `code` proves the visitor's identity, as anybody could send an `openid`.
  'GET /Base/getOpenidkey': {
    anyone: ({ params, school }) => {
      const identity = text(params.code) || refuse('授权失败')
      const { keys } = school.visitors
      // An identity that already has a key gets it back, so its earlier visits stay reachable.
      // Otherwise the key is 16 random bytes, written as 32 hex digits.
      const wxkey =
        [...keys.keys()].find((key) => keys.get(key) === identity) ?? randomBytes(16).toString('hex')
      keys.set(wxkey, identity)
      return { wxkey }
    },
  },

  'GET /Unit.School/view': {
    anyone: ({ params, school }) => {
      const { unit_id, bureauable } = gateCode(school, params.id)
      return { id: unit_id, name: unitOf(school, unit_id)?.name, bureauable }
    },
  },
}

export const electronicVisit: Family = {
  'GET /Electronic.Visit/getType': { anyone: () => REASONS },

  'GET /Electronic.Visit/index': {
    anyone: (call) => {
      if (call.params.flag === 'all') return homeSummary(call)
      // `receptcode` only selects the list. Its value is not used, as `approvalList` goes by the
      // logged-in member.
      return call.params.receptcode ? approvalList(call) : appointmentList(call)
    },
  },

  'POST /Electronic.Visit/add': { anyone: (call) => (whole(call.params.id) ? change(call) : register(call)) },

  'POST /Electronic.Visit/delete': {
    anyone: (call) => {
      // Searching the caller's own visits makes someone else's look deleted.
      const visit = found(ownVisits(call), call.params.ids, '预约已经删除')
      if (visit.result) refuse('已经到访，不可撤回')
      if (visit.status === STATUS.refused) refuse('已被拒绝，不可撤回')
      removeRow(call.school.visitors.visits, visit)
      settleMessages(call, visit)
      // Only a host who has agreed is told. The message carries no link, since the visit it would
      // open is gone.
      if (visit.status === STATUS.agreed)
        notify(call, hostsOf(call, visit), {
          title: '来访已取消',
          content: `${visit.name}取消了${timeOf(visit)}的来访。`,
        })
      announceChange(call, visit, 'delete')
      return new Done('撤回成功', visit.id)
    },
  },

  'POST /Electronic.Visit/agree': (call) => {
    // Pending visits are found by their host alone. Gate keepers do find decided ones, which the
    // next check turns down.
    const visit = receivedVisit(call)
    if (visit.status !== STATUS.pending) refuse('此来访已经审批')
    visit.status = decision(call.params)
    // Must come before `notify`: the new message links to the same visit and would otherwise be
    // ended as well.
    settleMessages(call, visit)
    const title = visit.status === STATUS.agreed ? '预约已通过' : '预约已拒绝'
    // An owner who is a key without an account has no member behind it, so nobody is notified.
    notify(call, membersOf(call.school, visit.owner), {
      title,
      content: `您${timeOf(visit)}的${title}。`,
      url: APPOINTMENTS,
      query: { msgid: visit.id, act: 'agree', status: visit.status },
    })
    announceChange(call, visit, 'agree')
    return new Done('审批成功', visit.id)
  },

  'POST /Electronic.Visit/gate': (call) => {
    if (!keepsGate(call.member)) refuse('只有门卫可以放行')
    const visit = receivedVisit(call)
    // Stops a second decision, as a visit that has arrived or was refused no longer awaits the
    // gate.
    if (!awaits(call.member, visit)) refuse('此来访已经处理')
    const result = decision(call.params)
    // For the app, any `result` means that the visitor has arrived, so store a refusal at the gate as the visit's
    // status.
    visit.status = result
    // After an arrival `status` and `result` are both 1. Someone turned away has `status` 2, with
    // `result` and `result_time` still 0.
    if (result === STATUS.agreed) Object.assign(visit, { result, result_time: call.school.clock.now() })
    settleMessages(call, visit)
    tellHost(call, visit, '来访提醒', result === STATUS.agreed ? '已到校' : '未获门卫放行', 'gate')
    announceChange(call, visit, 'gate')
    return new Done('登记成功', visit.id)
  },
}

function register(call: OpenCall) {
  const { params, school } = call
  const owner = ownerOf(call) || refuse('未登录需要授权')
  // Settled before the details, because a photo is required only if a host has to approve.
  const place = destination(call)
  const hasHost = place.status === STATUS.pending
  const visit: Visit = {
    ...place,
    ...details(call, hasHost),
    hasHost,
    id: nextId(school),
    owner,
    create_time: school.clock.now(),
    result: 0,
    result_time: 0,
  }
  school.visitors.visits.unshift(visit)
  tellHost(call, visit, hasHost ? '来访待审批' : '来访提醒', `预约${timeOf(visit)}来访`, 'add')
  announceChange(call, visit, 'add')
  // After a scan, the app shows its own confirmation, which a message would replace.
  return new Done(params.uniquecode ? '' : '预约成功', visitRecord(school, visit))
}

/**
 * Covers the visitor's details but not the unit or host, which stay as registered. The host gets
 * no new message, only a refreshed list.
 */
function change(call: OpenCall) {
  const visit = found(ownVisits(call), call.params.id, '预约已经删除')
  if (visit.status !== STATUS.pending) refuse('已经审批，不可修改')
  // `details` finishes before anything is assigned, so refused input leaves the visit unchanged. A
  // pending visit has a host, hence the photo is required.
  Object.assign(visit, details(call, true))
  announceChange(call, visit, 'update')
  return new Done('修改成功', visitRecord(call.school, visit))
}

function gateCode(school: School, sent: unknown) {
  return school.visitors.codes.find(({ code }) => code === text(sent)) ?? refuse('单位访问码不存在')
}

const HEAD = '1'

/**
 * The unit and host of a visit. If the unit doesn't require a host, its head is notified, but doesn't have to approve.
 */
function destination({ params, school }: OpenCall): Pick<Visit, 'school_id' | 'receptcode' | 'status'> {
  const unit = params.uniquecode ? gateCode(school, params.uniquecode) : undefined
  if (unit?.bureauable) {
    const head = staffOf(school, unit.unit_id).find(({ role_id }) => list(role_id).includes(HEAD))
    // If nobody holds the head's role, the code is empty and the visit is agreed without a notice.
    return { school_id: unit.unit_id, receptcode: head?.uniquecode ?? '', status: STATUS.agreed }
  }
  const mobile = text(params.recepttel) || refuse('请输入被访人手机号')
  // A scanned code limits the search to staff of that unit; without one, staff of any unit can be
  // the host.
  const staff = unit ? staffOf(school, unit.unit_id) : school.members.filter(isStaff)
  const host = staff.find((member) => member.school_id && member.mobile === mobile) ?? refuse('被访人不存在')
  // The unit is taken from the host, so it is known even without a code.
  return { school_id: host.school_id, receptcode: host.uniquecode, status: STATUS.pending }
}

function details({ params, school }: OpenCall, needsPhoto: boolean) {
  const now = school.clock.now()
  const photo = storedPhotos(params.photo, now)
  if (needsPhoto && !photo) refuse('访客照片不能为空')
  // The reason must be one of `REASONS`. A party counts at least one person, so 0 becomes 1, and a
  // missing start time means now.
  return {
    type: REASONS.find(({ value }) => value === text(params.visittype))?.value ?? refuse('来访事由不能为空'),
    visittext: text(params.visittext).trim(),
    name: text(params.name).trim() || refuse('姓名不能为空'),
    tel: text(params.tel),
    car: text(params.car),
    number: Math.max(whole(params.number), 1),
    photo,
    start_time: moment(params.start_time) || now,
  }
}

const receivedVisit = ({ school, member, params }: Call) =>
  found(receivedVisits(school, member), params.id, '来访已经删除')

/**
 * Refusing other values keeps a request from setting a decided visit back to pending.
 */
function decision(params: Fields): number {
  const status = whole(params.status)
  return status === STATUS.agreed || status === STATUS.refused ? status : refuse('请选择同意或拒绝')
}

const timeOf = ({ start_time }: Visit) => `${dateText(start_time)} ${timeText(start_time)}`

/**
 * Codes without a member are dropped, such as a visitor's key or an empty host.
 */
const membersOf = (school: School, ...codes: string[]): Member[] =>
  codes.flatMap((code) => memberOf(school, code) ?? [])

/** Ends the messages about a visit, both the host's and the visitor's. */
function settleMessages(call: OpenCall, { id }: Visit) {
  for (const url of [APPROVALS, APPOINTMENTS]) settleLinks(call, { url, query: { msgid: id } })
}

/**
 * Leaves out the caller, who needs no message about their own action.
 */
const hostsOf = ({ school, member }: OpenCall, { receptcode }: Visit) =>
  membersOf(school, receptcode).filter((host) => host !== member)

/**
 * The name and the news join into one sentence, such as 魏青已到校。
 */
function tellHost(call: OpenCall, visit: Visit, title: string, news: string, act: string) {
  notify(call, hostsOf(call, visit), {
    title,
    content: `${visit.name}${news}。`,
    url: APPROVALS,
    query: { msgid: visit.id, act },
  })
}

/** Makes open lists refresh, except the caller's, where a linked visit would otherwise open another tab. */
function announceChange(call: OpenCall, visit: Visit, action: string) {
  // Gate keepers can't see pending visits, so they hear of one only once it is decided. Callers
  // must therefore set the new status first.
  const gate = visit.status === STATUS.pending ? [] : staffOf(call.school, visit.school_id).filter(keepsGate)
  const people = [...membersOf(call.school, visit.owner, visit.receptcode), ...gate]
  announce(
    call,
    people.filter((person) => person !== call.member),
    { type: 'visit', action },
  )
}
