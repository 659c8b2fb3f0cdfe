/*
 * Lets members report software problems and follow them up, each member seeing only their own.
 * Reports live in `school.support.bugs`, newest first, which `index` filters and pages. Changing
 * or deleting goes through `pendingBug`, which checks ownership before state, while `described`
 * reads the same fields for new and changed reports.
 */
import { Done, found, mine, nextId, pageOf, refuse, removeRow, text, whole } from '../core/index.ts'
import type { Call, Family, Fields } from '../core/index.ts'

export const BUG_STATUS = { pending: 0, confirmed: 1, fixed: 2, dismissed: 3 }

export interface Bug {
  id: number
  sender: string
  status: number
  os: string
  os_version: string
  softname: string
  softtype: string
  soft_version: string
  /** the description, followed by an image tag for each screenshot */
  note: string
  reply: string
  /** 1 if the app reported it automatically */
  sysable?: number
  create_time: number
}

export const softBug: Family = {
  'GET /Soft.Bug/index': ({ params, member, school }) => {
    const wanted = text(params.softname).toLowerCase()
    const rows = school.support.bugs.filter(
      ({ sender, status, softname }) =>
        sender === member.uniquecode &&
        status === whole(params.status) &&
        softname.toLowerCase().includes(wanted),
    )
    return pageOf(rows, params)
  },

  'POST /Soft.Bug/add': ({ params, member, school }) => {
    // `described` runs first, so an empty note is refused before an id is drawn or a row stored.
    const bug: Bug = {
      ...described(params),
      id: nextId(school),
      sender: member.uniquecode,
      status: BUG_STATUS.pending,
      reply: '',
      sysable: whole(params.sysable),
      create_time: school.clock.now(),
    }
    // Put at the front to keep the table sorted from newest to oldest.
    school.support.bugs.unshift(bug)
    return new Done('添加成功', bug)
  },

  'POST /Soft.Bug/update': (call) =>
    new Done('修改成功', Object.assign(pendingBug(call, call.params.id), described(call.params))),

  'POST /Soft.Bug/delete': (call) => {
    removeRow(call.school.support.bugs, pendingBug(call, call.params.ids))
    return new Done('删除成功', 1)
  },
}

/**
 * Returns just the fields a member may edit. `update` assigns them over the stored row, so
 * `sender`, `status` and `reply` stay as they were.
 */
function described(params: Fields) {
  return {
    os: text(params.os),
    os_version: text(params.os_version),
    softname: text(params.softname),
    softtype: text(params.softtype),
    soft_version: text(params.soft_version),
    note: text(params.note).trim() || refuse('反馈问题不能为空'),
  }
}

/**
 * Returns the stored row itself, not a copy: `update` writes to it and `delete` removes it.
 */
function pendingBug({ school, member }: Call, id: unknown): Bug {
  const bug = mine(found(school.support.bugs, id), 'sender', member)
  return bug.status === BUG_STATUS.pending ? bug : refuse('问题已在处理，不能再修改或撤销')
}
