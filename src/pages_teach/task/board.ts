import { sameId } from '@/common/list'
import { NEWEST } from '@/common/newest'
import type { Linked } from '@/common/notices'
import { api } from '@/lib/api'
import { currentMember, type Paged } from '@/lib/http'
import { empty } from '@/lib/utils'
import type { Loose } from '@/store'
import {
  COLOR,
  duration,
  getTaskrole,
  hasStatus,
  inherit,
  num,
  ROLE,
  STATUS,
  viewerFields,
  type Label,
  type Task,
} from './record'

export type TaskList = Paged<Task> & Linked & { taskeres?: Loose }

export const TAB_STATUSES = JSON.stringify([
  { value: 0, status: '0,1,2,4' },
  { value: 1, status: '3,5' },
])

const childrenOf = ({ children }: Task): Task[] => (Array.isArray(children) ? children : [])

/** Lists the newest unfinished tasks, to find out whether a request whose reply got lost was successful. */
export function newestTasks(more: object = {}) {
  const { memcode, school_id } = viewerFields()
  return api.getTask<TaskList>({ ...NEWEST, memcode, school_id, status: 0, tabs: TAB_STATUSES, ...more })
}

export const treeOf = (R: Task): Task[] => [R, ...childrenOf(R).flatMap(treeOf)]

const holds = (R: Task, ids: unknown[]) => treeOf(R).some(({ id }) => ids.some((one) => sameId(one, id)))

export const newestFirst = (rows: Task[]) =>
  [...rows].sort((a, b) => num(b.create_time) - num(a.create_time) || num(b.id) - num(a.id))

export const getTaskindex = (rows: Task[], id: unknown) => rows.findIndex((row) => holds(row, [id]))

/** All values of `id` and `pid` in a task and its assignments. */
export function getTaskidByindex(rows: Task[], index: number): string {
  const ids = rows[index] ? treeOf(rows[index]).flatMap(({ id, pid }) => [id, pid]) : []
  return [...new Set(ids.filter((id) => !empty(id)).map(String))].sort((a, b) => num(a) - num(b)).join()
}

/** Which of these ids occur in the rows. */
export const getTaskid = (rows: Task[], ids: string) =>
  ids
    .split(',')
    .filter((id) => getTaskindex(rows, id) >= 0)
    .join()

/** Updates the rows with reloaded ones. Rows that were requested but not returned no longer belong to the tab. */
export function getTaskUpdate(rows: Task[], fresh: Task[], ids: string): Task[] {
  // If a task was deleted, the member's own assignment takes its place.
  const heirs = fresh.filter(({ id }) => !rows.some((row) => sameId(row.id, id)))
  const updated = rows.flatMap((row) => {
    const next =
      fresh.find(({ id }) => sameId(id, row.id)) ??
      heirs.find(({ id }) => !rows.some((other) => other !== row && holds(other, [id])) && holds(row, [id]))
    return next ?? (holds(row, ids.split(',')) ? [] : row)
  })
  return newestFirst(updated)
}

/** The assignments of a task, exemplary ones first. */
export const getChildren = (R: Task) => [...childrenOf(R)].sort((a, b) => num(b.share) - num(a.share))

/** The member's own assignment of the task, if it was passed on. */
export const getDist = (R: Task) =>
  childrenOf(R).find((A) => num(A.taskself) === 1 && A.publisher === currentMember() && A.children?.length)

export const getTotaltime = ({ endtime }: Task, now: number) => duration(Math.abs(num(endtime) - now), true)

export function endLabel(status: unknown): Label | undefined {
  if (num(status) === STATUS.finished) return { text: '已完成', color: COLOR.green }
  return num(status) === STATUS.stopped ? { text: '已终止', color: COLOR.alert } : undefined
}

const isOrphan = (P?: Task) => !P || !empty(P.delete_time)

/** Whether the record has a menu. */
export function getTaskmore(R: Task, P: Task | undefined, isFinishedTab: boolean): boolean {
  const role = getTaskrole(R, P)
  if (role < ROLE.publisher || role > ROLE.receiver) return false
  if (role !== ROLE.publisher && isOrphan(P)) return true
  if (isFinishedTab) return hasStatus(R, STATUS.stopped)
  return role === ROLE.publisher || (role === ROLE.distributor && num(R.taskmore) > 0)
}

export function menuOf(R: Task, P: Task | undefined, isFinishedTab: boolean): string[] {
  if (!getTaskmore(R, P, isFinishedTab)) return []
  const role = getTaskrole(R, P)
  const running = ['完成', '终止', '修改']
  if (role === ROLE.publisher && !isFinishedTab && num(R.status) > 0) return running
  if (role === ROLE.distributor && !isOrphan(P) && num(R.taskmore) > 0) {
    if (num(R.dstatus) === STATUS.running) return running
    if (num(R.dstatus) === STATUS.finished) return []
  }
  return ['删除']
}

/** The data that the form needs: a task, or an assignment to pass on and what its receiver got. */
export type Opened = { item: Task; distribution?: Task }

/** The data that the form needs to pass on assignment `A` of task `R`. */
export function distributionOf(A: Task, R: Task): Opened {
  const { id, tasktype, title, insist, starttime, endtime, downattach, status, dstatus } = inherit(A, R)
  return {
    distribution: { id, tasktype, title, insist, starttime, endtime, downattach, status, dstatus },
    item: { ...A, tasktype, title, insist: '', starttime: '', endtime: '', downattach: '' },
  }
}

/**
 * The same for the task or assignment with this id, from newly loaded rows. An assignment whose task was deleted has a row
 * of its own.
 */
export function openedIn(rows: Task[], id: unknown): Opened | undefined {
  const R = rows.find((row) => [row, ...childrenOf(row)].some((one) => sameId(one.id, id)))
  const A = R && [...childrenOf(R), ...(num(R.pid) ? [R] : [])].find((one) => sameId(one.id, id))
  return A ? distributionOf(A, R) : R && { item: R }
}
