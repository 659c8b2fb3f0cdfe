import { Done, isStaff, moment, refuse, text } from '../core/index.ts'
import type { Call, Family } from '../core/index.ts'
import { approversOf, readersOf, temperatureOf, uncountedOf } from './input.ts'
import {
  entryOf,
  isApplicant,
  isApprover,
  isOpen,
  leaveView,
  nextApprover,
  requestedLeave,
  stageOf,
  STATUS,
} from './leaves.ts'
import type { Leave } from './leaves.ts'
import {
  askNextApprover,
  refreshLists,
  settle,
  tellApplicants,
  tellEverybody,
  tellReaders,
} from './progress.ts'

function mayEndOwn({ school, member }: Call): boolean {
  const setting = school.unitSettings.find(
    ({ name, school_id }) => name === 'leavendable' && school_id === member.school_id,
  )
  return isStaff(member) && Number(setting?.data) === 1
}

function changed(call: Call, leave: Leave, msg: string) {
  refreshLists(call, leave)
  return new Done(msg, leaveView(call.school, leave))
}

/** Changes the approvers. Only the current approver can do that, or applicants could remove them all. */
function changeLists(call: Call, leave: Leave) {
  const { params, school, member } = call
  const stage = stageOf(leave)
  const next = nextApprover(stage)
  if (!next || next !== entryOf(stage.approver, member)) refuse('只有当前审批人可以修改')
  const [approver, ccer] = leave.extension ? [params.approver2, params.ccer2] : [params.approver, params.ccer]
  if (approver === undefined && ccer === undefined) refuse('请假已有变动，请刷新后再试')
  const readers = stage.ccer
  Object.assign(stage, {
    ...(approver !== undefined && { approver: approversOf(school, leave, approver, stage.approver) }),
    ...(ccer !== undefined && { ccer: readersOf(school, leave, ccer, readers) }),
  })
  tellReaders(
    call,
    leave,
    stage.ccer.filter((entry) => !readers.includes(entry)),
  )
  settle(call, leave)
  if (nextApprover(stage) !== next) askNextApprover(call, leave)
}

export const changes: Family = {
  'POST /Electronic.Leave/updateLeave': (call) => {
    const { params } = call
    const leave = requestedLeave(call)
    if (!isApplicant(call, leave) && !isApprover(call, leave)) refuse('只能操作自己的请假')
    const temperature = temperatureOf(params.temperature ?? leave.temperature)
    if (['approver', 'ccer', 'approver2', 'ccer2'].some((name) => name in params)) changeLists(call, leave)
    Object.assign(leave, { temperature, annex: text(params.annex ?? leave.annex) })
    return changed(call, leave, '更新成功')
  },

  'POST /Electronic.Leave/endLeave': (call) => {
    const leave = requestedLeave(call)
    if (!isApprover(call, leave) && !(isApplicant(call, leave) && mayEndOwn(call))) refuse('请找审批人销假')
    if (leave.status !== STATUS.approved) refuse('只有审批通过的请假可以销假')
    Object.assign(leave, { status: STATUS.ended, back_time: call.school.clock.now() })
    // Keep the status of an approved extension, since the time overdue is counted from its end.
    if (leave.extension && isOpen(leave.extension)) leave.extension.status = STATUS.ended
    tellApplicants(call, leave, '已销假')
    return changed(call, leave, '已经销假')
  },

  'POST /Electronic.Leave/revokeLeave': (call) => {
    const leave = requestedLeave(call)
    const mayRevoke = isOpen(leave)
      ? isApplicant(call, leave)
      : leave.status === STATUS.approved && isApprover(call, leave)
    if (!mayRevoke) refuse('该请假不能撤回')
    Object.assign(leave, { status: STATUS.revoked, back_time: call.school.clock.now() })
    stageOf(leave).status = STATUS.revoked
    tellEverybody(call, leave, '已撤回')
    return changed(call, leave, '已经撤回')
  },

  'POST /Electronic.Leave/adjustLeave': (call) => {
    const { params } = call
    const leave = requestedLeave(call)
    if (!isApprover(call, leave)) refuse('您不是该请假的审批人')
    if (leave.status !== STATUS.approved && leave.status !== STATUS.ended)
      refuse('只有审批通过的请假可以调整')
    if (leave.extension && !params.approver2) refuse('请假已有变动，请刷新后再试')
    const durationno = uncountedOf(params.durationno)
    if (!leave.extension) leave.start_time = moment(params.start_time) || refuse('开始时间不能为空')
    stageOf(leave).durationno = durationno
    return changed(call, leave, '已经调整')
  },
}
