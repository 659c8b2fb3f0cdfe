// Tasks, their assignments and those passed on are rows of the same table, linked by `pid`.
import { announce, memberOf, notify, refuse, settleLinks, unitOf, whole } from '../../core/index.ts'
import type { Call, Member, School } from '../../core/index.ts'

/** The values of `status`, and of `dstatus`, the state of what was passed on (fresh, running, finished or stopped). */
export const STATUS = { fresh: 0, running: 1, submitted: 2, finished: 3, returned: 4, stopped: 5 }

export interface TaskManager {
  id: number
  school_id: number
  uniquecode: string
  /** the project */
  name: string
  /** Whether the manager was removed. The record is kept, as assignments refer to it. */
  isRemoved: boolean
}

/** An empty record. An assignment's empty fields are taken from the record above. */
export const BLANK_TASK = {
  pid: 0,
  title: '',
  tasktype: 0,
  status: STATUS.fresh,
  /** the status to restore when a stopped record is resumed */
  formerstatus: STATUS.fresh,
  dstatus: STATUS.fresh,
  /** the code of the member who created the records below */
  publisher: '',
  publishtime: 0,
  /** the receiver's id in the list of task managers */
  tasker: 0,
  confirmtime: 0,
  starttime: 0,
  endtime: 0,
  finishtime: 0,
  dfinishtime: 0,
  insist: '',
  downattach: '',
  upattach: '',
  note: '',
  rate: 0,
  backinfo: '',
  share: 0,
  delete_time: 0,
}

export type Task = typeof BLANK_TASK & { id: number; school_id: number; create_time: number }

export const isClosed = ({ status }: Task) => status === STATUS.finished || status === STATUS.stopped

/** Whether the records below have been published. */
export const isSent = (task: Task) => (task.pid ? task.dstatus : task.status) !== STATUS.fresh

export const parentOf = (school: School, { pid }: Task) => school.office.tasks.find(({ id }) => id === pid)

export const childrenOf = (school: School, { id }: Task) =>
  school.office.tasks.filter(({ pid }) => pid === id)

export const liveChildren = (school: School, task: Task) =>
  childrenOf(school, task).filter(({ delete_time }) => !delete_time)

export const descendantsOf = (school: School, task: Task): Task[] =>
  liveChildren(school, task).flatMap((child) => [child, ...descendantsOf(school, child)])

export function ancestorsOf(school: School, task: Task): Task[] {
  const parent = parentOf(school, task)
  return parent ? [parent, ...ancestorsOf(school, parent)] : []
}

export function receiverOf(school: School, { tasker }: Task): Member | undefined {
  const manager = school.office.taskManagers.find(({ id }) => id === tasker)
  return manager && memberOf(school, manager.uniquecode)
}

/** A person's name as shown to a unit. People from elsewhere are shown with their unit's name. */
export function nameFor(school: School, unit: number, { school_id, name }: Member): string {
  const other = school_id === unit ? undefined : unitOf(school, school_id)
  return other ? `${other.name} ${name}` : name
}

export const isReceiver = ({ school, member }: Call, task: Task) => receiverOf(school, task) === member

export const isGiver = ({ school, member }: Call, task: Task) =>
  parentOf(school, task)?.publisher === member.uniquecode

/** The task with this id, if it belongs to the member's unit or was assigned to it by a bureau. */
export function foundTask({ school, member }: Call, id: unknown): Task {
  const task = school.office.tasks.find((one) => one.id === whole(id) && !one.delete_time)
  const isInReach = task && (task.school_id === member.school_id || peopleOf(school, task).includes(member))
  return isInReach ? task : refuse('任务不存在')
}

/** The record, with empty fields taken from those above. */
export function filledIn(school: School, task: Task): Task {
  const parent = parentOf(school, task)
  if (!parent) return task
  const above = filledIn(school, parent)
  return {
    ...task,
    title: task.title || above.title,
    tasktype: task.tasktype || above.tasktype,
    insist: task.insist || above.insist,
    starttime: task.starttime || above.starttime,
    endtime: task.endtime || above.endtime,
    downattach: task.downattach || above.downattach,
  }
}

/** Everybody who may have the record, or one related to it, on their board. */
export function peopleOf(school: School, task: Task): Member[] {
  const root = ancestorsOf(school, task).at(-1) ?? task
  const below = (above: Task): Task[] => childrenOf(school, above).flatMap((one) => [one, ...below(one)])
  const receivers = isSent(root) ? below(root).map((one) => receiverOf(school, one)) : []
  return [memberOf(school, root.publisher), ...receivers].flatMap((member) => member ?? [])
}

/** Makes boards reload, as they ignore updates of records that they don't contain. */
export function announceNew(call: Call, people: Member[]) {
  announce(call, people, { type: 'Task' })
}

/** Makes boards refresh a row. For receivers, what was passed on is a separate row, so its id is sent, too. */
export function announceChange(call: Call, task: Task, people = peopleOf(call.school, task)) {
  const distributions = descendantsOf(call.school, task).filter(isSent)
  for (const { id, pid } of [task, ...distributions]) announce(call, people, { type: 'Task', id, pid })
}

const linkTo = ({ id }: Task) => ({ url: '/pages_teach/task/index', query: { msgid: id } })

/** Marks the messages about the record as read, as there is nothing left to do. */
export const settleMessages = (call: Call, task: Task) => settleLinks(call, linkTo(task))

/** What the sender did, by the title of the message. The content says it too, as notifications don't show the title. */
const DEEDS = {
  新任务: '布置了',
  任务已修改: '修改了',
  任务待检查: '提交了',
  任务被退回: '退回了',
  任务已完成: '通过了',
  任务已终止: '终止了',
  任务已恢复: '恢复了',
}

/** Sends a system message that opens the board at this record. */
export function sendMessage(
  call: Call,
  receiver: Member | undefined,
  title: keyof typeof DEEDS,
  task: Task,
  comment = '',
) {
  const about = `${call.member.name}${DEEDS[title]}任务「${filledIn(call.school, task).title}」`
  notify(call, receiver ? [receiver] : [], {
    title,
    content: comment ? `${about}：${comment}` : about,
    ...linkTo(task),
  })
}
