// Moves a leave along its chain, and tells the people concerned.
import { announce, notify, settleTask } from '../core/index.ts'
import type { Call, Member } from '../core/index.ts'
import {
  applicantsOf,
  askedApprovers,
  awaitedGuardians,
  awaitsReader,
  entryOf,
  isGateKeeper,
  membersOf,
  nextApprover,
  stageOf,
  STATUS,
  taskOf,
  typeName,
  wasApproved,
} from './leaves.ts'
import type { Entry, Leave } from './leaves.ts'

const PAGES = '/pages_index/leave'

/** Ending or revoking concerns the leave as a whole. */
const kindOf = ({ extension, status }: Leave) => (extension && status < STATUS.revoked ? '续假' : '请假')

function write(call: Call, leave: Leave, receivers: Member[], page: string, news: string, task = '') {
  notify(
    call,
    receivers.filter((receiver) => receiver !== call.member),
    {
      title: kindOf(leave) + news,
      content: `${leave.name}的${kindOf(leave)}申请（${typeName(leave)}）${news}`,
      url: `${PAGES}/${page}`,
      query: { ...(page === 'leave' && { leaveclass: leave.leaveclass }), msgid: leave.id },
      task,
    },
  )
}

/** For a message that waits for its receivers' answer. */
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

/** Only approved leaves notify the gate. */
function readersInTheKnow({ school }: Call, leave: Leave, entries: Entry[]): Member[] {
  return membersOf(school, entries).filter((reader) => wasApproved(leave) || !isGateKeeper(reader))
}

export function tellReaders(call: Call, leave: Leave, entries: Entry[]) {
  ask(call, leave, readersInTheKnow(call, leave, entries), 'ccer', '抄送给您')
}

/** For a refusal or a revocation: everybody who was asked hears of it, each once. */
export function tellEverybody(call: Call, leave: Leave, news: string) {
  const { school } = call
  const stages = leave.status === STATUS.revoked ? [leave, stageOf(leave)] : [stageOf(leave)]
  const readers = stages.flatMap(({ ccer }) => ccer)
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

/** Makes the open lists of everybody else who sees the leave load again. The caller's page changes its own row. */
export function refreshLists(call: Call, leave: Leave) {
  const { school, member } = call
  const stage = stageOf(leave)
  const others = (people: Member[]) => people.filter((person) => person !== member)
  const approvers = [leave, stage].flatMap(askedApprovers)
  announce(call, others(applicantsOf(school, leave)), { type: 'Leave' })
  announce(call, others(membersOf(school, approvers)), { type: 'Leave', action: 'approve' })
  const readers = readersInTheKnow(call, leave, [...leave.ccer, ...stage.ccer])
  announce(call, others(readers), { type: 'Leave', action: 'ccer' })
  const approver = nextApprover(stage)
  const isAwaited = (person: Member) =>
    awaitsReader(leave, person) || Boolean(approver && entryOf([approver], person))
  settleTask(call, taskOf(leave), isAwaited)
}

/** Closes the stage after a refusal or when nobody is left to ask. */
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

/** Starts a new application or extension. */
export function begin(call: Call, leave: Leave) {
  tellReaders(call, leave, stageOf(leave).ccer)
  settle(call, leave)
  askNextApprover(call, leave)
}

/** What people agree to. */
function termsOf(leave: Leave): string {
  const { duration, durationno, reason } = stageOf(leave)
  return [leave.start_time, leave.location, duration, durationno, reason].join('\n')
}

/** Makes an edit. When it changes the terms, whoever had answered is asked again; the editor's own answer stands. */
export function changeTerms(call: Call, leave: Leave, change: () => void) {
  const terms = termsOf(leave)
  change()
  if (termsOf(leave) === terms) return
  const stage = stageOf(leave)
  const next = nextApprover(stage)
  const isOutdated = (entry: Entry) => entry.result !== 0 && !entryOf([entry], call.member)
  const readers = stage.ccer.filter(isOutdated)
  // An answer to the extension counted for the leave itself, too.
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
  // It is no longer the turn of the one who was asked before.
  if (next) announce(call, membersOf(call.school, [next]), { type: 'Leave', action: 'approve' })
}
