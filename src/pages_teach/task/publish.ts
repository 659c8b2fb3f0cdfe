import { getAttachData, getAttachList } from '@/common/attachments'
import { rowsIn } from '@/common/stored'
import { timeText } from '@/common/times'
import type { AttachItem } from '@/kit/attach/item'
import { required } from '@/kit/forms/rules'
import { strtotime } from '@/lib/time'
import type { Opened } from './board'
import { inherit, num, type Task } from './record'

export const RULES = {
  tasktype: required('任务类型不能为空'),
  title: required('标题不能为空'),
  receiver: required('接收者不能为空'),
}

/** The requirements for one receiver, or for all. Times are texts. */
export type Demand = { insist: string; starttime: string; endtime: string; list: AttachItem[] }

/** The requirements by receiver id. Those under `OVERALL` apply to everybody. */
export type Demands = Record<number, Demand>
export const OVERALL = 0

export type Receiver = { value: number; text: string }

/** The requirements as they are sent: receiver id, label, requirement, start, end, files. */
type Row = [number, ...string[]]

const fullTime = (time: unknown) => timeText(time, 'yy-mm-dd hh:ii:ss')

export const demandOf = ({ insist, starttime, endtime, downattach }: Partial<Task> = {}): Demand => ({
  insist: insist ?? '',
  starttime: fullTime(starttime),
  endtime: fullTime(endtime),
  list: getAttachList(downattach),
})

export const getMultiArr = (R: Task): Demands => ({
  ...Object.fromEntries((R.children ?? []).map((child) => [num(child.tasker), demandOf(child)])),
  [OVERALL]: demandOf(R),
})

const valuesOf = ({ insist, starttime, endtime, list }: Demand) => [
  insist,
  starttime,
  endtime,
  getAttachData(list),
]

/** Whether any receiver has their own requirements. */
export function getMultiFlag(demands: Demands): boolean {
  const overall = valuesOf(demands[OVERALL])
  return Object.values(demands).some((demand) =>
    valuesOf(demand).some((value, index) => value && value !== overall[index]),
  )
}

export function getLockdata({ pushing, children }: Task): string {
  const started = num(pushing) ? rowsIn(children).filter(({ status }) => num(status) > 0) : []
  return started.map(({ tasker }) => tasker).join()
}

/**
 * The record to edit. What was passed on before is stored with each receiver: its type and title are edited, and also the
 * requirements if all have got the same, and not what the member has received.
 */
export function editedRecord({ item, distribution }: Opened): Task {
  const children = rowsIn(item.children).filter(({ delete_time }) => !num(delete_time))
  const R = { ...inherit(item, distribution), children }
  if (!distribution || !children.length) return R
  const given = new Set(children.map((child) => JSON.stringify(valuesOf(demandOf(child)))))
  const { tasktype, title, insist, starttime, endtime, downattach } = inherit(children[0], R)
  return { ...R, tasktype, title, ...(given.size === 1 && { insist, starttime, endtime, downattach }) }
}

/** What the form edits: a new task, or the stored one. */
export function fieldsOf(opened?: Opened) {
  const R: Task = opened ? editedRecord(opened) : { id: 0, tasktype: 1 }
  const receivers = (R.children ?? []).map(({ tasker }) => num(tasker))
  const multiArr = getMultiArr(R)
  const multiFlag = getMultiFlag(multiArr)
  return {
    formData: { id: R.id, tasktype: num(R.tasktype), title: R.title ?? '', receiver: receivers.join() },
    multiArr,
    multiFlag,
    /** Whose requirements are shown. */
    tabvalue: opened?.distribution && multiFlag ? receivers[0] : OVERALL,
  }
}

/** The general requirements. An empty start or end is replaced by the earliest or latest time of any receiver. */
function withWindow(overall: Demand, own: Demand[]): Demand {
  const extreme = (field: 'starttime' | 'endtime', pick: (...times: number[]) => number) => {
    const times = own.flatMap((demand) => (demand[field] ? strtotime(demand[field]) : []))
    return overall[field] || (times.length ? fullTime(pick(...times)) : '')
  }
  return { ...overall, starttime: extreme('starttime', Math.min), endtime: extreme('endtime', Math.max) }
}

/** The actual requirements for each receiver, to compare a request with a stored task. */
export function askedIn([[, , ...overall], ...own]: Row[]): string {
  const asked = own.map(([tasker, , ...values]) => {
    const [insist, starttime, endtime, files] = overall.map((value, index) => values[index] || value)
    return [tasker, insist, fullTime(starttime), fullTime(endtime), files]
  })
  return JSON.stringify(asked.sort(([a], [b]) => num(a) - num(b)))
}

/** The requirements of a stored task, as they are sent. */
export const rowsOf = (R: Task): Row[] => [
  [OVERALL, '', ...valuesOf(demandOf(R))],
  ...(R.children ?? []).map((child): Row => [num(child.tasker), '', ...valuesOf(demandOf(child))]),
]

function isOutside({ starttime, endtime }: Demand, start: number, end: number): boolean {
  const startsOutside = starttime && (strtotime(starttime) < start || strtotime(starttime) >= end)
  return Boolean(startsOutside || (endtime && (strtotime(endtime) > end || strtotime(endtime) <= start)))
}

/** The rows to send, or the message if something is wrong. Receivers' own requirements only count with `isMulti`. */
export function setMultiArr(demands: Demands, receivers: Receiver[], isMulti: boolean): Row[] | string {
  const own = receivers.map(({ value }) => (isMulti && demands[value]) || demandOf())
  const overall = withWindow(demands[OVERALL], own)
  if (!overall.starttime || !overall.endtime) return '开始或结束时间不能为空'
  const [start, end] = [strtotime(overall.starttime), strtotime(overall.endtime)]
  if (start >= end) return '开始时间要小于结束时间'
  if (!receivers.length) return '任务没有负责人'
  const faulty = own.findIndex((demand) => isOutside(demand, start, end))
  if (faulty >= 0) return `${receivers[faulty].text}时间设置有误`
  const shared = overall.insist ? [overall.insist] : []
  const rows = receivers.map(({ value, text }, index): Row => [
    value,
    text,
    ...(isMulti ? valuesOf(own[index]) : shared),
  ])
  return [[OVERALL, '', ...valuesOf(overall)], ...rows]
}
