/*
 * Creates, changes and publishes tasks, and lets receivers pass their assignments on. All three
 * routes first call `readOrder`, which checks the request without changing anything, and then
 * `giveOut`, which updates the records below and sends the messages. For a task, `saveTask` stores
 * the general requirements in the task itself; for an assignment passed on, they are copied into
 * the records below. `readOrder` must run before any change, because it also notes what the
 * receivers were asked to do until now.
 */
import { Done, list, mine, moment, nextId, refuse, removeRow, text, whole } from '../../core/index.ts'
import type { Call, Family, Fields, School } from '../../core/index.ts'
import { required } from '../checks.ts'
import { activeManagers, requirePublisher } from './managers.ts'
import {
  announceChange,
  announceNew,
  BLANK_TASK,
  filledIn,
  foundTask,
  isClosed,
  isReceiver,
  isSent,
  liveChildren,
  parentOf,
  peopleOf,
  receiverOf,
  sendMessage,
  settleMessages,
  STATUS,
} from './tree.ts'
import type { Task } from './tree.ts'

type Demands = Pick<Task, 'insist' | 'starttime' | 'endtime' | 'downattach'>

export const taskPublishing: Family = {
  'POST /Electronic.Task/add': (call) => {
    const { school, member } = call
    requirePublisher(member)
    const task = { ...newRecord(call), publisher: member.uniquecode }
    // The task enters the table only after this check, so a refused request leaves no row behind.
    const order = readOrder(call, task)
    school.office.tasks.push(task)
    return saveTask(call, task, order)
  },

  'POST /Electronic.Task/update': (call) => {
    requirePublisher(call.member)
    const task = mine(foundTask(call, call.params.id), 'publisher', call.member)
    // Passing an assignment on makes the member its publisher, so the check above would accept it.
    // Only tasks at the top can be changed here.
    if (task.pid) refuse('任务不存在')
    if (isClosed(task)) refuse('任务已结束，不能修改')
    return saveTask(call, task, readOrder(call, task))
  },

  'POST /Electronic.Task/distribute': (call) => {
    const { school, member } = call
    const assignment = foundTask(call, call.params.id)
    const parent = parentOf(school, assignment)
    if (!parent || !isSent(parent) || !isReceiver(call, assignment)) refuse('只能分配自己的任务')
    if (isClosed(assignment) || assignment.dstatus > STATUS.running) refuse('任务已结束，不能分配')
    const order = readOrder(call, assignment)
    // Compare with the filled-in times, because an assignment may have none of its own.
    const received = filledIn(school, assignment)
    // The form only has minutes, so ignore the seconds.
    const isEarly = order.overall.starttime < received.starttime - (received.starttime % 60)
    // If the received start is 08:00:40, an order from 08:00:00 is accepted and one from 07:59 is
    // refused. The end may be equal to the received end, but not later.
    if (isEarly || order.overall.endtime > received.endtime) refuse('分配时间不能超出任务时间')
    assignment.publisher = member.uniquecode
    // The assignment keeps its own requirements. Those for passing it on are stored in the records below.
    return giveOut(call, assignment, order, { ...order.heading, ...order.overall })
  },
}

const newRecord = ({ school, member }: Call): Task => ({
  ...BLANK_TASK,
  id: nextId(school),
  school_id: member.school_id,
  create_time: school.clock.now(),
})

/** The requirements. Rows of `multiArr` are [receiver id, label, requirement, start, end, files]; id 0 is for all. */
function demandsOf(params: Fields, tasker: number): Demands {
  const rows: unknown[] = Array.isArray(params.multiArr) ? params.multiArr : []
  // A receiver without a row gets blank requirements. If an id occurs twice, the first row counts.
  const row = rows.filter(Array.isArray).find(([id]) => whole(id) === tasker) ?? []
  return {
    insist: text(row[2]),
    starttime: moment(row[3]),
    endtime: moment(row[4]),
    downattach: text(row[5]),
  }
}

/** Reads the request, and checks all of it before anything is changed. */
function readOrder(call: Call, above: Task) {
  const { params, member, school } = call
  const heading = { title: required(params.title, '标题'), tasktype: whole(params.tasktype) }
  if (![1, 2, 3].includes(heading.tasktype)) refuse('任务类型不能为空')
  const overall = demandsOf(params, 0)
  if (!overall.starttime || !overall.endtime) refuse('开始或结束时间不能为空')
  if (overall.starttime >= overall.endtime) refuse('开始时间要小于结束时间')

  // Repeated receivers are merged, so nobody gets two assignments of the same task.
  const taskers = [...new Set(list(params.receiver).map(Number))]
  const present = liveChildren(school, above)
  // Members can't give tasks to themselves. Present receivers stay allowed even if they are no
  // longer active managers, or an old task could not be saved again.
  const allowed = [
    ...activeManagers(call).flatMap(({ id, uniquecode }) => (uniquecode === member.uniquecode ? [] : id)),
    ...present.map(({ tasker }) => tasker),
  ]
  if (!taskers.length) refuse('任务没有负责人')
  if (taskers.some((id) => !allowed.includes(id))) refuse('负责人不存在')
  const dropped = present.filter(({ tasker }) => !taskers.includes(tasker))
  // A receiver can be taken off only before starting, because the record is deleted with all that
  // it holds.
  if (dropped.some(({ status }) => status !== STATUS.fresh)) refuse('已开始的负责人不能移除')
  // Receivers of a draft have not been told about it, so there is nothing to compare for them.
  const informed = isSent(above) ? present.map((child) => ({ child, asked: askedOf(school, child) })) : []
  return { heading, overall, taskers, dropped, informed }
}

/** What the receiver has to do, to find out whether a change affects them. */
function askedOf(school: School, task: Task): string {
  // The filled-in values matter here: `saveTask` writes a new title or time to the task only, yet
  // it can concern the receivers below.
  const { title, tasktype, insist, starttime, endtime, downattach } = filledIn(school, task)
  return JSON.stringify([title, tasktype, insist, starttime, endtime, downattach])
}

type Order = ReturnType<typeof readOrder>

function saveTask(call: Call, task: Task, order: Order) {
  Object.assign(task, order.heading, order.overall)
  return giveOut(call, task, order, {})
}

/** Updates the records below a task, publishes a draft if requested, and notifies everybody. */
function giveOut(call: Call, above: Task, order: Order, common: Partial<Task>) {
  const { params, school } = call
  // Collected before records are removed, so that people who are dropped still count among those
  // to notify.
  const before = peopleOf(school, above)
  for (const child of order.dropped) {
    removeRow(school.office.tasks, child)
    settleMessages(call, child)
  }
  for (const tasker of order.taskers) assign(call, above, tasker, common)
  // Publishing happens once. On a task that is already sent, `publishable` has no effect and the
  // request only saves.
  const isPublishing = whole(params.publishable) === 1 && !isSent(above)
  if (isPublishing) {
    send(above, school.clock.now())
    settleMessages(call, above)
  }

  const present = liveChildren(school, above)
  // Receivers hear of a change only if their own requirements differ from before and their
  // assignment is still open.
  for (const { child, asked } of order.informed)
    if (present.includes(child) && !isClosed(child) && askedOf(school, child) !== asked)
      sendMessage(call, receiverOf(school, child), '任务已修改', child)
  // When a draft is published, `informed` is empty, so all its receivers count as new. If a sent
  // task goes from receivers 1 and 2 to 2 and 3, only 3 does.
  const added = present.filter((one) => !order.informed.some(({ child }) => child === one))
  if (isSent(above)) for (const child of added) sendMessage(call, receiverOf(school, child), '新任务', child)
  if (added.length) announceNew(call, [...before, ...peopleOf(school, above)])
  else announceChange(call, above, before)
  return new Done(isPublishing ? '发布成功' : '保存成功', above.id)
}

function assign(call: Call, above: Task, tasker: number, common: Partial<Task>) {
  const { school, params } = call
  // A present receiver keeps the same record, and with it the progress and notes.
  const known = liveChildren(school, above).find((child) => child.tasker === tasker)
  const child = known ?? { ...newRecord(call), pid: above.id, tasker }
  if (!known) school.office.tasks.push(child)
  const own = demandsOf(params, tasker)
  const given = Object.entries(own).filter(([, value]) => value)
  // The order matters. `own` first clears old values, `common` then sets the general ones, and the
  // filled-in individual ones win. With a general end of 5000, a blank individual end gives 5000
  // and an end of 4000 gives 4000.
  Object.assign(child, own, common, Object.fromEntries(given))
}

function send(above: Task, now: number) {
  above.publishtime = now
  above.status ||= STATUS.running
  // A task at the top has no receiver of its own, so the remaining steps concern only assignments
  // that are passed on.
  if (!above.pid) return
  above.dstatus = STATUS.running
  // Passing an assignment on also confirms it, but an earlier confirmation keeps its time.
  above.confirmtime ||= now
}
