import { leaveReaders } from '../account/members.ts'
import { pageOfTab, passes, refuse, text, whole } from '../core/index.ts'
import type { Call, Family, Member, School } from '../core/index.ts'
import {
  allReaders,
  askedApprovers,
  awaitsReader,
  entryOf,
  guardianChoices,
  isApplicant,
  isApprover,
  isGateKeeper,
  isOpen,
  leaveView,
  mayFollow,
  membersOf,
  presentReaders,
  requestedLeave,
  stageOf,
  STATUS,
  wasApproved,
} from './leaves.ts'
import type { Leave } from './leaves.ts'

/** The status that determines the tab: the extension's, unless the whole leave was ended or revoked. */
const tabStatus = (leave: Leave) => (leave.status >= STATUS.revoked ? leave.status : stageOf(leave).status)

type Standing = 'waiting' | 'answered' | undefined

/** A leave as an approver sees it. If it isn't their turn yet, it counts as waiting, and the app hides it. */
function asApprover(leave: Leave, member: Member): Standing {
  const stage = stageOf(leave)
  if (isOpen(stage) && entryOf(stage.approver, member)?.result === 0) return 'waiting'
  return entryOf([leave, stage].flatMap(askedApprovers), member) && 'answered'
}

/** A leave as a reader sees it. Everybody who was asked keeps it after a refusal; the gate only gets approved ones. */
function asReader(school: School, leave: Leave, member: Member): Standing {
  if (awaitsReader(school, leave, member)) return 'waiting'
  const isAsked = isGateKeeper(member) ? wasApproved(leave) : mayFollow(school, leave, member)
  return isAsked && entryOf(allReaders(school, leave), member) ? 'answered' : undefined
}

function pageOfLeaves(call: Call) {
  const { params, school, member } = call
  const leaves = school.leave.leaves
    .filter(({ name }) => name.includes(text(params.leavename)))
    .sort((a, b) => b.create_time - a.create_time || b.id - a.id)
  if (params.flag === 'leave') {
    const own = leaves.filter(
      (leave) => leave.leaveclass === whole(params.leaveclass) && isApplicant(call, leave),
    )
    return pageOfTab(own, params, 'status', (leave, filter) => passes(filter, tabStatus(leave)))
  }
  if (params.flag !== 'approver' && params.flag !== 'ccer') refuse('未知的请假列表')
  const standing = (leave: Leave) =>
    params.flag === 'ccer' ? asReader(school, leave, member) : asApprover(leave, member)
  // The request contains the second tab's number, but `tabs` its results.
  const isInTab = (leave: Leave, filter: string) =>
    standing(leave) === (filter.includes('1') ? 'answered' : 'waiting')
  return pageOfTab(leaves.filter(standing), params, 'result', isInTab)
}

export const lists: Family = {
  'GET /Electronic.Leave/index': (call) => {
    const page = pageOfLeaves(call)
    return { ...page, rows: page.rows.map((leave) => leaveView(call.school, leave)) }
  },

  'GET /Electronic.Leave/getCcer': (call) => {
    const { school, member } = call
    const leave = requestedLeave(call)
    if (!isApprover(call, leave)) refuse('您不是该请假的审批人')
    const staff = leaveReaders(school, member).map(({ id, name, role_name }) => ({
      id: String(id),
      name,
      role_name,
    }))
    const present = presentReaders(school, leave, stageOf(leave)).map(({ id, name }) => ({
      id,
      name,
      role_name: '',
    }))
    const offered = [...guardianChoices(school, leave), ...staff]
    const known = membersOf(school, offered)
    return [...offered, ...present.filter((reader) => !known.includes(membersOf(school, [reader])[0]))]
  },
}
