/** The task record and the texts for it. `P` is the record one level above. */
import type { Tone } from '@/kit/tone'
import { currentMember } from '@/lib/http'
import { format } from '@/lib/time'
import { empty } from '@/lib/utils'
import { state, type Loose } from '@/store'

/** A task, an assignment or a sub-assignment. Times are seconds. */
export type Task = {
  id: Loose
  pid?: Loose
  title?: string
  tasktype?: Loose
  status?: Loose
  /** The status of the assignments that the receiver has passed on. */
  dstatus?: Loose
  /** The code of the member who created the assignments below. */
  publisher?: string
  publishtime?: Loose
  create_time?: Loose
  /** The receiver: the id in the list of task managers, and the name. */
  tasker?: Loose
  taskman?: string
  /** Whether the member has received it, can see its details, or has published it. */
  taskself?: Loose
  pushtask?: Loose
  pusherself?: Loose
  /** Whether the receiver has started, and so can't be removed. */
  pushing?: Loose
  /** The number of receivers, and how many have confirmed, finished, or are waiting for a decision. */
  taskmore?: Loose
  taskconfirm?: Loose
  taskfinish?: Loose
  taskupload?: Loose
  confirmtime?: Loose
  starttime?: Loose
  endtime?: Loose
  finishtime?: Loose
  dfinishtime?: Loose
  insist?: string
  downattach?: string
  upattach?: string
  note?: string
  rate?: Loose
  backinfo?: string
  /** Whether it is marked as exemplary. */
  share?: Loose
  delete_time?: Loose
  children?: Task[]
}

export type Label = { text: string; color: string }

export const STATUS = { fresh: 0, running: 1, submitted: 2, finished: 3, returned: 4, stopped: 5 }
export const ROLE = {
  nobody: -1,
  onlooker: 0,
  publisher: 1,
  distributor: 2,
  receiver: 3,
  checker: 11,
  subChecker: 12,
}
export const TIME = { stopped: -1, used: 1, left: 2, overdue: 3 }
export const COLOR = {
  grey: '#909399',
  red: '#fa3534',
  green: '#19be6b',
  orange: '#ff9900',
  action: '#F5370C',
  alert: '#ff5733',
  link: '#0BBA51',
}

export const TYPES: (Label & { value: number; tone: Tone })[] = [
  { value: 1, text: '常规', tone: 'good', color: COLOR.green },
  { value: 2, text: '紧急', tone: 'warn', color: COLOR.orange },
  { value: 3, text: '特急', tone: 'bad', color: COLOR.red },
]

const STATUS_TEXTS = ['未发布', '已发布', '已提交', '已完成', '已退回', '已终止']
const ASSIGNMENT_TEXTS = ['未提交', '已分配', ...STATUS_TEXTS.slice(2)]
const STATUS_COLORS = [COLOR.grey, COLOR.red, COLOR.red, COLOR.green, COLOR.orange, COLOR.orange]

/** Converts a number, which the service may send as text, or leave out if it is 0. */
export const num = (value: unknown): number => Number(value) || 0

export const hasStatus = ({ status }: Partial<Task>, ...wanted: number[]) => wanted.includes(num(status))

export const isHandedIn = (R: Task) => hasStatus(R, STATUS.submitted, STATUS.finished)

export const duration = (seconds: number, dropZeros = false) =>
  format(Math.max(seconds, 0), 'd天h时m分', dropZeros)

/** The fields that identify the member in every change. */
export function viewerFields() {
  const { uniquecode, name, school_id } = state.vuex_user.userInfo ?? {}
  return { memcode: uniquecode, memname: name, school_id }
}

/** The record, with empty fields taken from the one above. */
export function inherit(R: Task, P?: Task): Task {
  const names = ['tasktype', 'title', 'insist', 'starttime', 'endtime', 'publishtime', 'downattach'] as const
  return { ...R, ...Object.fromEntries(names.map((name) => [name, empty(R[name]) ? P?.[name] : R[name]])) }
}

export function getTaskrole(R: Task, P?: Task): number {
  const viewer = currentMember()
  if (!viewer) return ROLE.nobody
  if (R.publisher === viewer) return empty(R.taskself) ? ROLE.publisher : ROLE.distributor
  if (P?.publisher === viewer) return empty(P.taskself) ? ROLE.checker : ROLE.subChecker
  return empty(R.taskself) ? ROLE.onlooker : ROLE.receiver
}

export function getStatus(R: Task, P?: Task): Label {
  const status = num(R.status) in STATUS_TEXTS ? num(R.status) : STATUS.fresh
  const color = empty(R.delete_time) ? STATUS_COLORS[status] : COLOR.red
  if (!P) return { text: STATUS_TEXTS[status], color }
  if (!empty(R.delete_time)) return { text: '已删除', color }
  if (empty(R.confirmtime) && status !== STATUS.stopped) return { text: '', color }
  return {
    text: status === STATUS.running && empty(R.publisher) ? '继续提交' : ASSIGNMENT_TEXTS[status],
    color,
  }
}

export function getConfirm(R: Task): Label {
  if (!empty(R.confirmtime)) return { text: '已确认', color: COLOR.green }
  return { text: num(R.taskself) === 1 ? '未确认(点击确认)' : '未确认', color: COLOR.grey }
}

export function getTime(R: Task, P: Task | undefined, now: number): Label & { code?: number } {
  const none = { text: '', color: '' }
  const start = num(R.starttime) || num(P?.starttime)
  const end = num(R.endtime) || num(P?.endtime)
  if (hasStatus(R, STATUS.stopped)) return { ...none, code: TIME.stopped }
  const used = (finish: number) => ({ text: `用时:${duration(finish - start)}`, color: COLOR.green })
  if (hasStatus(R, STATUS.finished)) {
    const finish = num(R.dfinishtime) || num(R.finishtime)
    return start && finish ? { ...used(finish), code: TIME.used } : none
  }
  if (!end) return none
  if (now > end) {
    // Don't count the time spent waiting for a decision, which isn't the receiver's fault.
    const done = (hasStatus(R, STATUS.submitted) && num(R.finishtime)) || now
    const overdue = { text: `超时:${duration(done - end)}`, color: COLOR.red }
    return { ...(done > end ? overdue : used(done)), code: TIME.overdue }
  }
  return { text: `剩余:${duration(end - now)}`, color: COLOR.orange, code: TIME.left }
}

/** What a tap on the record opens. Undefined for stopped ones among finished tasks. */
export function getFlag(R: Task, P?: Task, isFinishedTab = false): (Label & { key: string }) | undefined {
  if (isFinishedTab && hasStatus(R, STATUS.stopped)) return undefined
  const role = getTaskrole(R, P)
  if (role >= ROLE.checker) return { key: 'check', text: '检查', color: COLOR.action }
  if (role >= ROLE.distributor) return { key: 'upload', text: '上传', color: COLOR.action }
  return { key: 'look', text: '查看', color: '' }
}

export const getType = ({ tasktype }: Partial<Task>) => TYPES.find(({ value }) => value === num(tasktype))

/** The title. An assignment only has its own if its task no longer exists. */
export function getTitle(R: Task): string {
  const isGone = getTaskrole(R) >= ROLE.distributor || !empty(R.delete_time)
  return (R.title ?? '') + (isGone ? '(已删除)' : '')
}
