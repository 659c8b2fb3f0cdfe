/*
 * Carries out the steps in a task's life after it was assigned: confirming, submitting, returning,
 * finishing, stopping, resuming, sharing and deleting. A step first looks up the record and checks
 * the caller's role, as receiver, giver or publisher, and then the state. Only after that does it
 * change the shared row in place, so a refusal leaves the row as it was. Messages about the record
 * are settled before a new one is sent, because both carry the same link. At the end the boards
 * are told to reload or refresh.
 */
import { Done, memberOf, refuse, removeRow, text, whole } from '../../core/index.ts'
import type { Call, Family, School } from '../../core/index.ts'
import {
  announceChange,
  announceNew,
  childrenOf,
  descendantsOf,
  foundTask,
  isClosed,
  isGiver,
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

const NOT_AS_READ = '提交内容已变化，请重新查看'
const STALE = '任务状态已变化，请刷新'
/**
 * The refusal text in `finishTask` spells out this limit, so the two must change together.
 */
const MOST_STARS = 5

export const taskSteps: Family = {
  'POST /Electronic.Task/confirmTask': (call) => {
    const task = received(call)
    // Confirming again keeps the time of the first confirmation.
    task.confirmtime ||= call.school.clock.now()
    return changed(call, task, '确认成功')
  },

  'POST /Electronic.Task/uploadTask': (call) => {
    const { params, school } = call
    const task = received(call)
    const work = { note: text(params.note).trim(), upattach: text(params.upattach) }
    if (isClosed(task)) refuse('任务已结束，不能提交')
    if (!work.note && !work.upattach) refuse('说明和附件不能都为空')
    Object.assign(task, work)
    task.confirmtime ||= school.clock.now()
    // Without the flag the work is only saved. A fresh task becomes running, but a returned or
    // submitted one keeps its status, since `||=` replaces only 0.
    if (whole(params.flag) !== 1) {
      task.status ||= STATUS.running
      return changed(call, task, '保存成功')
    }
    // `backTask` and `finishTask` refuse a record without `finishtime`, so it has to be set
    // together with the status.
    Object.assign(task, { status: STATUS.submitted, finishtime: school.clock.now() })
    settleMessages(call, task)
    sendMessage(call, memberOf(school, parentOf(school, task)?.publisher ?? ''), '任务待检查', task)
    return changed(call, task, '提交成功')
  },

  'POST /Electronic.Task/backTask': (call) => {
    const task = given(call)
    const backinfo = text(call.params.backinfo).trim() || refuse('退回必须说明原因')
    // A finished task can still be returned; a stopped one has to be resumed first.
    if (!task.finishtime || task.status === STATUS.stopped) refuse(STALE)
    refuseUnread(call, task)
    // Stars and sharing belonged to the rejected submission, so they are taken back with it.
    Object.assign(task, { status: STATUS.returned, backinfo, rate: 0, share: 0 })
    settleMessages(call, task)
    sendMessage(call, receiverOf(call.school, task), '任务被退回', task)
    return changed(call, task, '退回成功')
  },

  // With `pid`, accepts one submission; without, ends everything that the caller assigned.
  'POST /Electronic.Task/finishTask': (call) => {
    const { params } = call
    if (!whole(params.pid)) return closeAll(call, STATUS.finished, '已全部完成')
    const task = given(call)
    const rate = whole(params.rate)
    // The form contains the reason of an earlier return, unless it was replaced.
    const comment = text(params.backinfo).trim()
    // Finished tasks are accepted too, so their stars can be changed. A record may also be
    // finished only because somebody below it delivered; it has no `finishtime` and is refused
    // here.
    if (![STATUS.submitted, STATUS.finished].includes(task.status) || !task.finishtime) refuse(STALE)
    refuseUnread(call, task)
    if (rate < 0 || rate > MOST_STARS) refuse('评价应为0到5个星')
    task.rate = rate
    closing(call, task, () => close(call.school, task, STATUS.finished))
    sendMessage(
      call,
      receiverOf(call.school, task),
      '任务已完成',
      task,
      comment === task.backinfo ? '' : comment,
    )
    return changed(call, task, '完成成功')
  },

  'POST /Electronic.Task/stopTask': (call) => {
    if (!whole(call.params.pid)) return closeAll(call, STATUS.stopped, '已全部终止')
    const task = given(call)
    // The same operation stops and resumes: any status other than 5 asks to resume.
    if (whole(call.params.status) !== STATUS.stopped) return resume(call, task)
    if (isClosed(task)) refuse(STALE)
    closing(call, task, () => close(call.school, task, STATUS.stopped))
    return changed(call, task, '终止成功')
  },

  'POST /Electronic.Task/share': (call) => {
    const task = given(call)
    if (![STATUS.submitted, STATUS.finished].includes(task.status)) refuse('未提交的任务不能分享')
    task.share = Number(whole(call.params.share) === 1)
    return changed(call, task, task.share ? '分享成功' : '已取消分享')
  },

  'POST /Electronic.Task/clear': (call) => {
    const { school, member } = call
    const task = foundTask(call, call.params.ids)
    // An assignment belongs to its receiver, a task at the top to its publisher.
    const isOwn = task.pid ? isReceiver(call, task) : task.publisher === member.uniquecode
    if (!isOwn && !isGiver(call, task)) refuse('只能操作自己的任务')
    // The people are collected before anything is deleted. Withdrawing removes the rows below, and
    // `peopleOf` could then no longer find their receivers, whose boards must be told.
    const people = peopleOf(school, task)
    const isDraft = !task.pid && !isSent(task)
    // An assignment whose parent was deleted has nobody left to stop it, so its receiver may
    // delete it in any state.
    const isOrphan = Boolean(parentOf(school, task)?.delete_time)
    if (isDraft || isOrphan || task.status === STATUS.stopped) remove(school, task)
    else if (isOwn && task.pid && task.publisher) withdrawDistribution(school, task)
    else refuse('请先终止任务')
    // After a mere withdrawal the assignment itself lives on, and so do its messages.
    if (task.delete_time) settleMessages(call, task)
    announceChange(call, task, people)
    return new Done('删除成功', task.id)
  },
}

/** Refuses a decision if the submission has changed since the sender read it. */
function refuseUnread({ params }: Call, { note, upattach }: Task) {
  // The receiver can upload again until the task is closed. If the giver has read note "A" and it
  // has since become "B", the decision arrives with "A" and is refused.
  if (text(params.note) !== note || text(params.upattach) !== upattach) refuse(NOT_AS_READ)
}

function received(call: Call): Task {
  const task = foundTask(call, call.params.id)
  const parent = parentOf(call.school, task)
  // A task at the top has no parent and is refused, as is an assignment that hasn't been published
  // yet.
  return parent && isSent(parent) && isReceiver(call, task) ? task : refuse('只能操作分配给自己的任务')
}

function given(call: Call): Task {
  const task = foundTask(call, call.params.id)
  return isGiver(call, task) ? task : refuse('只能检查自己分配的任务')
}

function changed(call: Call, task: Task, message: string) {
  announceChange(call, task)
  return new Done(message, task.id)
}

/** Whether the work was submitted, by the receiver or by somebody to whom it was passed on. */
const isDelivered = (school: School, task: Task) =>
  [task, ...descendantsOf(school, task)].some(
    ({ status }) => status === STATUS.submitted || status === STATUS.finished,
  )

/** Ends assignments, marks the messages about them as read, and notifies everybody whose work was stopped. */
function closing(call: Call, task: Task, close: () => void) {
  const { school, member } = call
  // The list is made before closing, while open records can still be told from those that ended
  // earlier. Filtering it by `isClosed` afterwards leaves exactly the records that this call
  // ended. Records under an unpublished parent are left out.
  const given = [task, ...descendantsOf(school, task)].filter((one) => {
    const parent = parentOf(school, one)
    return parent && isSent(parent) && !isClosed(one)
  })
  close()
  // A task at the top has no parent and so isn't in the list; its own messages are settled here.
  settleMessages(call, task)
  for (const one of given.filter(isClosed)) {
    settleMessages(call, one)
    const receiver = receiverOf(school, one)
    if (one.status === STATUS.stopped && receiver !== member) sendMessage(call, receiver, '任务已终止', one)
  }
}

/** Ends a record and everything below it that is still running. Without any submission, it counts as stopped. */
function close(school: School, task: Task, status: number) {
  // If a task with one submitted and one running assignment is finished, the task and the first
  // get 3, but the second gets 5. This is decided before the records below are closed, as their
  // status counts as delivery.
  const end = task.pid && !isDelivered(school, task) ? STATUS.stopped : status
  // `resume` restores this value, so it must be saved before the status is overwritten.
  if (end === STATUS.stopped) task.formerstatus = task.status
  task.status = end
  closeBelow(school, task, task.status)
}

function closeBelow(school: School, task: Task, status: number) {
  // A distribution that is still fresh stays so, because any other value would make `isSent` treat
  // it as published.
  if (task.dstatus === STATUS.running) {
    task.dstatus = status
    if (status === STATUS.finished) task.dfinishtime = school.clock.now()
  }
  // Records that are already closed keep their status, and nothing below them is visited.
  for (const child of liveChildren(school, task)) if (!isClosed(child)) close(school, child, status)
}

function closeAll(call: Call, status: number, message: string) {
  const task = foundTask(call, call.params.id)
  if (task.publisher !== call.member.uniquecode) refuse('只能操作自己发布的任务')
  // For an assignment, what counts is the state of what was passed on, not that of the receiver's
  // own work.
  if ((task.pid ? task.dstatus : task.status) !== STATUS.running) refuse(STALE)
  // An assignment keeps its own status and only the records below it end, so its receiver can
  // still submit. A task at the top ends as well.
  closing(call, task, () => (task.pid ? closeBelow : close)(call.school, task, status))
  return changed(call, task, message)
}

function resume(call: Call, task: Task) {
  const parent = parentOf(call.school, task)
  if (task.status !== STATUS.stopped || !parent) refuse(STALE)
  if (isClosed(parent)) refuse('上级任务已结束，不能恢复')
  // Only this record is resumed. Those below that were stopped with it stay stopped until they are
  // resumed themselves.
  task.status = task.formerstatus
  settleMessages(call, task)
  sendMessage(call, receiverOf(call.school, task), '任务已恢复', task)
  // Ending everything may have closed the parent's distribution, which now has a running
  // assignment again.
  if (parent.pid) parent.dstatus = STATUS.running
  // The assignment returns to the receiver's open tab, whose list doesn't contain it yet.
  announceNew(call, peopleOf(call.school, task))
  return new Done('恢复成功', task.id)
}

/** Removes a record. An assignment that was passed on remains until its receiver deletes it as well. */
function remove(school: School, task: Task) {
  task.delete_time = school.clock.now()
  // Unpublished children go with the record. A published one stays and is then the orphan that
  // `clear` lets its receiver delete.
  for (const child of liveChildren(school, task)) if (!isSent(child)) remove(school, child)
}

function withdrawDistribution(school: School, task: Task) {
  if (task.dstatus === STATUS.running || task.dstatus === STATUS.finished) refuse('请先终止分配')
  const drop = (above: Task) => {
    // Deleted rows are included, unlike with `liveChildren`, so none is left pointing to a missing
    // parent.
    for (const child of childrenOf(school, above)) {
      drop(child)
      removeRow(school.office.tasks, child)
    }
  }
  drop(task)
  // The assignment itself remains and is unpublished again, so it can be passed on anew.
  Object.assign(task, { publisher: '', publishtime: 0, dstatus: STATUS.fresh })
}
