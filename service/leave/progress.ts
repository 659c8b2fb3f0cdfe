// Moves a leave through its approvals, and notifies the people concerned.
import { announce, notify, settleLinks, settleTask } from '../core/index.ts'
import type { Call, Member } from '../core/index.ts'
import {
  allReaders,
  applicantsOf,
  askedApprovers,
  awaitedGuardians,
  awaitsReader,
  entryOf,
  isGateKeeper,
  mayFollow,
  membersOf,
  nextApprover,
  presentReaders,
  stageOf,
  STATUS,
  taskOf,
  typeName,
  wasApproved,
} from './leaves.ts'
import type { Entry, Leave } from './leaves.ts'

const PAGES = '/pages_index/leave'

/** The word for what has changed: the extension or, if the whole leave was ended or revoked, the leave. */
const kindOf = ({ extension, status }: Leave) => (extension && status < STATUS.revoked ? '续假' : '请假')

function write(call: Call, leave: Leave, receivers: Member[], page: string, news: string, task = '') {
  const isNews = page === 'leave'
  const link = {
    url: `${PAGES}/${page}`,
    query: { ...(isNews && { leaveclass: leave.leaveclass }), msgid: leave.id },
  }
  // Of what the applicants are told, only the latest stays unread.
  if (isNews) settleLinks(call, link)
  notify(
    call,
    receivers.filter((receiver) => receiver !== call.member),
    {
      title: kindOf(leave) + news,
      content: `${leave.name}的${kindOf(leave)}申请（${typeName(leave)}）${news}`,
      ...link,
      task,
    },
  )
}

/** Sends a message that asks its receivers for a decision. */
function ask(call: Call, leave: Leave, receivers: Member[], page: 'approval' | 'ccer', news: string) {
  write(call, leave, receivers, page, news, taskOf(leave))
}

export function tellApplicants(call: Call, leave: Leave, news: string) {
  write(call, leave, applicantsOf(call.school, leave), 'leave', news)
}

export function askNextApprover(call: Call, leave: Leave) {
  const next = nextApprover(stageOf(leave))
  if (next) ask(call, leave, membersOf(call.school, [next]), 'approval', '等待您审批')
}

/** The readers to notify. The gate is only notified about approved leaves. */
function readersInTheKnow({ school }: Call, leave: Leave, entries: Entry[]): Member[] {
  return membersOf(school, entries).filter((reader) =>
    isGateKeeper(reader) ? wasApproved(leave) : mayFollow(school, leave, reader),
  )
}

export function tellReaders(call: Call, leave: Leave, entries: Entry[]) {
  ask(call, leave, readersInTheKnow(call, leave, entries), 'ccer', '抄送给您')
}

/** Tells everybody who was asked about a refusal or revocation, once each. */
export function tellEverybody(call: Call, leave: Leave, news: string) {
  const { school } = call
  const stages = leave.status === STATUS.revoked ? [leave, stageOf(leave)] : [stageOf(leave)]
  const readers = stages.flatMap((stage) => presentReaders(school, leave, stage))
  const groups: [page: string, people: Member[]][] = [
    ['leave', applicantsOf(school, leave)],
    ['approval', membersOf(school, stages.flatMap(askedApprovers))],
    ['ccer', readersInTheKnow(call, leave, readers)],
  ]
  const told = new Set<Member>()
  for (const [page, people] of groups) {
    const others = people.filter((person) => !told.has(person))
    write(call, leave, others, page, news)
    for (const person of others) told.add(person)
  }
}

/** Makes other people's open lists refresh. The caller's page updates its own row. */
export function refreshLists(call: Call, leave: Leave) {
  const { school, member } = call
  const stage = stageOf(leave)
  const others = (people: Member[]) => people.filter((person) => person !== member)
  const approvers = [leave, stage].flatMap(askedApprovers)
  announce(call, others(applicantsOf(school, leave)), { type: 'Leave' })
  announce(call, others(membersOf(school, approvers)), { type: 'Leave', action: 'approve' })
  const readers = readersInTheKnow(call, leave, allReaders(school, leave))
  announce(call, others(readers), { type: 'Leave', action: 'ccer' })
  const approver = nextApprover(stage)
  const isAwaited = (person: Member) =>
    awaitsReader(school, leave, person) || Boolean(approver && entryOf([approver], person))
  settleTask(call, taskOf(leave), isAwaited)
}

/** Ends the decision if somebody has refused, or if all have approved. */
export function settle(call: Call, leave: Leave) {
  const stage = stageOf(leave)
  if (stage.approver.some(({ result }) => result < 0)) {
    stage.status = STATUS.refused
    tellEverybody(call, leave, '审批拒绝')
  } else if (stage.approver.every(({ result }) => result > 0)) {
    stage.status = STATUS.approved
    const gates = membersOf(call.school, stage.ccer).filter(isGateKeeper)
    const guardians = gates.length ? awaitedGuardians(call.school, leave) : []
    const others = applicantsOf(call.school, leave).filter((person) => !guardians.includes(person))
    write(call, leave, others, 'leave', '审批通过')
    ask(call, leave, guardians, 'ccer', '审批通过，等待您确认后放行')
    ask(call, leave, gates, 'ccer', '等待放行')
  }
}

/** Starts the approval of a new application or extension. */
export function begin(call: Call, leave: Leave) {
  tellReaders(call, leave, stageOf(leave).ccer)
  settle(call, leave)
  askNextApprover(call, leave)
}

/** The facts on which approvers decide. */
function termsOf(leave: Leave): string {
  const { duration, durationno, reason } = stageOf(leave)
  return [leave.start_time, leave.location, duration, durationno, reason].join('\n')
}

/** Changes a leave. If that affects the decision, people who have answered are asked again, except the caller. */
export function changeTerms(call: Call, leave: Leave, change: () => void) {
  const terms = termsOf(leave)
  change()
  if (termsOf(leave) === terms) return
  const stage = stageOf(leave)
  const next = nextApprover(stage)
  const isOutdated = (entry: Entry) => entry.result !== 0 && !entryOf([entry], call.member)
  const readers = stage.ccer.filter(isOutdated)
  // An answer to the extension was also stored for the leave itself.
  const copies = leave.ccer.filter(({ id, shendate }) =>
    readers.some((reader) => reader.id === id && reader.shendate === shendate),
  )
  for (const entry of new Set([...stage.approver.filter(isOutdated), ...readers, ...copies])) {
    entry.result = 0
    delete entry.shendate
    delete entry.idea
  }
  tellReaders(call, leave, readers)
  if (nextApprover(stage) === next) return
  askNextApprover(call, leave)
  // Somebody else may have been asked before, whose turn it no longer is.
  if (next) announce(call, membersOf(call.school, [next]), { type: 'Leave', action: 'approve' })
}
