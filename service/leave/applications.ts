import {
  dateText,
  DAY,
  DICTIONARY,
  Done,
  found,
  guardiansOf,
  isStaff,
  list,
  memberOf,
  moment,
  nextId,
  refuse,
  text,
  timeText,
  whole,
} from '../core/index.ts'
import type { Call, Family, School } from '../core/index.ts'
import { approversOf, readersOf, stageFields, temperatureOf } from './input.ts'
import {
  endOf,
  entryOf,
  isApplicant,
  isGateKeeper,
  lastEndOf,
  leaveView,
  membersOf,
  presentReaders,
  requestedLeave,
  STATUS,
  STUDENT_LEAVE,
  TYPE_GROUPS,
  typeName,
} from './leaves.ts'
import type { Entry, Leave } from './leaves.ts'
import { begin, changeTerms, refreshLists, tellReaders } from './progress.ts'

const LAST_CHANCE_TO_EXTEND = 7 * DAY

/** The fields that both a new application and a change can set. The form doesn't send empty ones. */
function formFields({ params }: Call, leaveclass: number) {
  const types = DICTIONARY.filter(({ datagroup }) => datagroup === TYPE_GROUPS[leaveclass])
  return {
    leavetype: found(types, params.leavetype, '请假类型不能为空').id,
    start_time: moment(params.start_time) || refuse('开始时间不能为空'),
    ...stageFields(params, ''),
    temperature: temperatureOf(params.temperature),
    dorm: text(params.dorm),
    location: text(params.location),
    audio: text(params.audio),
    annex: text(params.annex),
  }
}

/** The student who needs the leave: the caller, the caller's child, or a student of the head teacher's class. */
function studentOf({ params, school, member }: Call) {
  const student = memberOf(school, text(params.memcode))
  if (!student || isStaff(student)) refuse('姓名不能为空')
  const ownClasses = school.classes.filter(({ id }) =>
    student.classes.some(({ class_id }) => class_id === id),
  )
  const { id, depart_id, headers } = found(ownClasses, params.class_id, '班级不能为空')
  const mayAsk =
    [student, ...guardiansOf(school, [student])].includes(member) || headers.includes(member.mem_id)
  if (!mayAsk) refuse('不能为该学生请假')
  return {
    memcode: student.uniquecode,
    name: student.name,
    unit_id: student.school_id,
    class_id: id,
    depart_id,
  }
}

function staffMemberOf({ params, member }: Call) {
  if (!isStaff(member)) refuse('只有教职工可以申请')
  if (!list(member.depart_id).includes(text(params.depart_id))) refuse('部门不能为空')
  const { uniquecode, name, school_id } = member
  return { memcode: uniquecode, name, unit_id: school_id, class_id: 0, depart_id: whole(params.depart_id) }
}

/** Refuses a leave that overlaps another one of the same person. */
function checkOverlap({ leave: { leaves } }: School, asked: Leave) {
  const other = leaves.find(
    (leave) =>
      leave.id !== asked.id &&
      leave.memcode === asked.memcode &&
      leave.leaveclass === asked.leaveclass &&
      leave.status === STATUS.approved &&
      leave.start_time < endOf(asked) &&
      asked.start_time < lastEndOf(leave),
  )
  if (!other) return
  const [start, end] = [other.start_time, lastEndOf(other)].map((at) => `${dateText(at)} ${timeText(at)}`)
  refuse(`与已批准的请假时间重叠：${typeName(other)}，${start} 至 ${end}`)
}

function create(call: Call, leaveclass: number): Leave {
  const { params, school, member } = call
  const person = leaveclass === STUDENT_LEAVE ? studentOf(call) : staffMemberOf(call)
  const now = school.clock.now()
  const approver = approversOf(school, person, params.approver)
  if (leaveclass === STUDENT_LEAVE) {
    const { headers } = found(school.classes, person.class_id)
    if (!headers.includes(membersOf(school, approver)[0].mem_id)) refuse('学生请假第一审批人是班主任')
    Object.assign(entryOf(approver, member) ?? {}, { result: 1, shendate: now })
  }
  const leave: Leave = {
    ...person,
    ...formFields(call, leaveclass),
    approver,
    ccer: readersOf(school, person, params.ccer),
    id: nextId(school),
    leaveclass,
    asker: member.uniquecode,
    status: STATUS.pending,
    create_time: now,
    back_time: 0,
  }
  checkOverlap(school, leave)
  school.leave.leaves.push(leave)
  begin(call, leave)
  return leave
}

function ownLeave(call: Call): Leave {
  const leave = requestedLeave(call)
  return isApplicant(call, leave) ? leave : refuse('只能操作自己的请假')
}

/** Changes a leave. It can add the dormitory keeper as a reader; other entries are kept, as they may be newer. */
function edit(call: Call): Leave {
  const leave = ownLeave(call)
  if (leave.status !== STATUS.pending) refuse('请假已在审批，不能修改')
  const fields = formFields(call, leave.leaveclass)
  checkOverlap(call.school, { ...leave, ...fields })
  const sent = readersOf(call.school, leave, call.params.ccer, leave.ccer)
  const added = sent.filter((entry) => !leave.ccer.includes(entry))
  // If the first value is empty, the form doesn't send the later ones, which must be kept.
  const temperature = fields.temperature || leave.temperature.replace(/^[^,]*/, '')
  changeTerms(call, leave, () => Object.assign(leave, fields, { temperature }))
  leave.ccer.push(...added)
  tellReaders(call, leave, added)
  return leave
}

const apply = (leaveclass: number) => (call: Call) => {
  const leave = whole(call.params.id) ? edit(call) : create(call, leaveclass)
  refreshLists(call, leave)
  return new Done('提交成功', leaveView(call.school, leave))
}

const pendingAgain = (entries: Entry[]): Entry[] => entries.map(({ id, name }) => ({ id, name, result: 0 }))

function extend(call: Call) {
  const { params, school } = call
  const leave = ownLeave(call)
  const { extension } = leave
  if (leave.status !== STATUS.approved) refuse('只有审批通过的请假可以续假')
  // Only the form for changes sends approvers for the extension.
  const isEdit = Boolean(params.approver2)
  if (extension && extension.status !== STATUS.pending)
    refuse(isEdit ? '续假已在审批，不能修改' : '只能续假一次')
  if (extension && !isEdit) refuse('已有续假在等待审批，请刷新后修改')
  if (!extension && school.clock.now() - endOf(leave) > LAST_CHANCE_TO_EXTEND) refuse('超假七天以上不能续假')
  const fields = stageFields(params, '2')
  leave.temperature = temperatureOf(params.temperature) || leave.temperature
  leave.annex = text(params.annex) || leave.annex
  const readers = presentReaders(school, leave).filter(
    (entry) => !membersOf(school, [entry]).some(isGateKeeper),
  )
  const start = {
    approver: pendingAgain(leave.approver),
    ccer: pendingAgain(readers),
    status: STATUS.pending,
  }
  if (extension) changeTerms(call, leave, () => Object.assign(extension, fields))
  else {
    leave.extension = { ...start, ...fields }
    begin(call, leave)
  }
  refreshLists(call, leave)
  return new Done('提交成功', leaveView(school, leave))
}

export const applications: Family = {
  'POST /Electronic.Leave/stuLeave': apply(1),
  'POST /Electronic.Leave/teachLeave': apply(2),
  'POST /Electronic.Leave/publicLeave': apply(3),
  'POST /Electronic.Leave/reLeave': extend,
}
