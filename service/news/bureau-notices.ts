/*
 * Lets a bureau publish notices to its own staff and the units below, and lets those addressed
 * read them. Listing, viewing, changing and deleting all start from `readable`, which keeps the
 * notices whose scope takes in the caller; changes then pass through `own`, which also demands
 * authorship. Each write ends in `report`, which tells the readers and answers with the notice's
 * id.
 */
import { Done, found, mine, nextId, refuse, removeRow, whole } from '../core/index.ts'
import type { Call, Family } from '../core/index.ts'
import {
  articleView,
  blankArticle,
  isInScope,
  latest,
  SCOPE,
  tellReaders,
  writtenFields,
} from './articles.ts'
import type { BureauNotice } from './tables.ts'

export const electronicBureauNotice: Family = {
  // A district's bureau also sees the notices that the city's bureau has sent to the units below.
  'GET /Electronic.BureauNotice/index': (call) => {
    const { params, school, member } = call
    if (!member.level) refuse('没有权限查看')
    // A department of 0 switches the filter off.
    const depart = whole(params.depart)
    const { rows, total } = latest(
      readable(call).filter((notice) => !depart || notice.depart === depart),
      params,
    )
    return {
      types: departments(call).map(({ id, username, avatar }) => ({ id, name: username, avatar })),
      rows: rows.map((notice) => articleView(school, notice)),
      total,
    }
  },

  'GET /Electronic.BureauNotice/view': (call) =>
    articleView(call.school, found(readable(call), call.params.id)),

  'POST /Electronic.BureauNotice/add': (call) => {
    const { member, school } = call
    if (!member.level) refuse('没有发布权限')
    // The checked fields are spread last so that they replace the blank ones. A refusal among them
    // comes before the push, so nothing is stored.
    const notice = { ...blankArticle(call, nextId(school)), ...fieldsOf(call) }
    school.news.bureauNotices.push(notice)
    return report(call, notice, '发布成功')
  },

  'POST /Electronic.BureauNotice/update': (call) => {
    const notice = own(call, call.params.id)
    // Read before `Object.assign` overwrites it: when scope goes from 2 to 0, the row keeps 0 but
    // the readers to tell are picked with 2.
    const { scope: before } = notice
    Object.assign(notice, fieldsOf(call))
    // Also notify those who may no longer read it, so that it leaves their lists.
    return report(call, { ...notice, scope: Math.max(before, notice.scope) }, '修改成功')
  },

  'POST /Electronic.BureauNotice/delete': (call) => {
    const notice = own(call, call.params.ids)
    // The removed object still carries its scope, from which `report` picks the readers.
    removeRow(call.school.news.bureauNotices, notice)
    return report(call, notice, '删除成功')
  },
}

const departments = ({ school, member }: Call) =>
  school.departments.filter(({ unit_id }) => unit_id === member.school_id)

const readable = ({ school, member }: Call) =>
  school.news.bureauNotices.filter((notice) => isInScope(school, member, notice))

const own = (call: Call, id: unknown) => mine(found(readable(call), id), 'mem_code', call.member)

function fieldsOf(call: Call) {
  const { params } = call
  const scope = whole(params.scope)
  if (!Object.values(SCOPE).includes(scope)) refuse('范围不存在')
  // The name comes from the caller's own department found by this id, not from the request.
  const { id: depart, username: departname } = found(departments(call), params.depart, '科室不存在')
  return { ...writtenFields(params), scope, depart, departname }
}

function report(call: Call, notice: BureauNotice, msg: string) {
  tellReaders(call, 'BureauNotice', notice.id, (member) => isInScope(call.school, member, notice))
  return new Done(msg, notice.id)
}
