import { Done, isStaff, record, refuse, text, whole } from '../core/index.ts'
import type { Call, Family, Fields } from '../core/index.ts'
import {
  awaitedGuardians,
  awaitsReader,
  entryOf,
  isGateKeeper,
  isOpen,
  nextApprover,
  presentReaders,
  requestedLeave,
  stageOf,
  STATUS,
} from './leaves.ts'
import type { Leave } from './leaves.ts'
import { askNextApprover, refreshLists, settle } from './progress.ts'

const IDEA_LENGTH = 200

function resultOf(answer: Fields): number {
  const result = whole(answer.result)
  return Math.abs(result) === 1 ? result : refuse('请选择同意或拒绝')
}

/** Refuses an answer to a leave that was extended meanwhile: it would count for an extension that nobody has read. */
function answerFor({ params }: Call, list: 'approver' | 'ccer', forExtension: boolean): Fields {
  return record(params[forExtension ? `${list}2` : list] ?? refuse('请假已有变动，请刷新后再试'))
}

function checkGate({ school }: Call, leave: Leave) {
  if (leave.status !== STATUS.approved) refuse('只能放行审批通过的请假')
  if (awaitedGuardians(school, leave).length) refuse('需等待家长确认才可放行')
}

export const answers: Family = {
  'POST /Electronic.Leave/approve': (call) => {
    const leave = requestedLeave(call)
    const stage = stageOf(leave)
    const entry = entryOf(stage.approver, call.member) ?? refuse('您不是该请假的审批人')
    if (entry.result) refuse('您已经审批过了')
    if (!isOpen(stage)) refuse('该请假已不需要审批')
    if (entry !== nextApprover(stage)) refuse('请等待前面的审批人')
    const answer = answerFor(call, 'approver', Boolean(leave.extension))
    const idea = [...text(answer.idea)].slice(0, IDEA_LENGTH).join('')
    Object.assign(entry, { result: resultOf(answer), shendate: call.school.clock.now(), idea })
    stage.status = STATUS.running
    settle(call, leave)
    askNextApprover(call, leave)
    refreshLists(call, leave)
    return new Done('审批成功', 1)
  },

  'POST /Electronic.Leave/ccer': (call) => {
    const { school, member } = call
    const leave = requestedLeave(call)
    const isGate = isGateKeeper(member)
    const stage = isGate ? leave : stageOf(leave)
    // A guardian may answer in the place of a former one.
    if (!isStaff(member)) for (const part of [leave, stage]) part.ccer = presentReaders(school, leave, part)
    const entry = entryOf([...stage.ccer, ...leave.ccer], member) ?? refuse('您不是该请假的抄送人')
    if (entry.result) refuse('您已经处理过了')
    const result = resultOf(answerFor(call, 'ccer', stage !== leave))
    if (isGate) checkGate(call, leave)
    else if (result < 0) refuse('只有门卫可以拒绝')
    if (!awaitsReader(school, leave, member)) refuse('该请假已拒绝或撤回，不需要确认')
    const answer = { result, shendate: school.clock.now() }
    Object.assign(entry, answer)
    // The gate only reads the first list, which guardians can't answer once there is an extension, so answer it here,
    // too.
    const first = entryOf(leave.ccer, member)
    if (first && !first.result) Object.assign(first, answer)
    refreshLists(call, leave)
    return new Done('处理成功', 1)
  },
}
