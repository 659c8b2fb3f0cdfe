/*
 * Publishes notices to classes, a grade or the whole school, and lists them for the people they
 * address. Reading goes through `visibleNotices`, changing through `ownNotice`, which accepts the
 * author alone. Adding and updating share `noticeFields`, which checks everything before a row is
 * touched, with `scope` deciding whom the notice is for and whether the caller may address them. A
 * notice with status 0 is a draft that only its author sees.
 */
import {
  Done,
  foundInMySchool,
  GRADES,
  homeSchool,
  isStaff,
  mayAddressGrade,
  mayAddressSchool,
  mine,
  nextId,
  ofMySchool,
  pageOf,
  passes,
  refuse,
  removeRow,
  text,
  whole,
} from '../core/index.ts'
import type { Call, Family } from '../core/index.ts'
import { parentEntries } from '../classroom/parents.ts'
import { isAddressed, isOnClassDay, period, required, schoolClassIds } from './checks.ts'
import type { ClassNotice } from './tables.ts'

const TYPE = { classes: 0, grade: 1, school: 2, teaching: 3 }
const NOT_FOUND = '通知不存在'

export const electronicClassNotice: Family = {
  'GET /Electronic.ClassNotice/index': (call) => {
    const { params, member } = call
    // The app requests a single type for people without a school, who only see their own notices. Show all types.
    const types = member.school_id || member.applied_id ? params.type : ''
    // Drafts aren't shown in a class's day, not even to their author.
    const notices = visibleNotices(call).filter(
      (notice) => (notice.status || !params.date) && isOnClassDay(params, notice),
    )
    const rows = notices.filter(
      ({ id, type, title }) =>
        passes(params.id, id) && passes(types, type) && title.includes(text(params.title)),
    )
    // Only the rows of the page are passed on, without a total. The parents' entries come along
    // just when a day is asked for.
    return { rows: pageOf(rows, params).rows, parentes: params.date ? parentEntries(call) : undefined }
  },

  'GET /Electronic.ClassNotice/view': (call) =>
    foundInMySchool(visibleNotices(call), call.params.id, call.member, NOT_FOUND),

  'POST /Electronic.ClassNotice/add': (call) => {
    const { member, school } = call
    const school_id = homeSchool(school, member)
    if (!isStaff(member) || !school_id) refuse('仅限本校教职工')
    // `noticeFields` is evaluated first, so a refused request never reaches the table. A new
    // notice is published at once; it becomes a draft only through the publish operation.
    const notice = {
      ...noticeFields(call),
      id: nextId(school),
      school_id,
      memcode: member.uniquecode,
      status: 1,
      create_time: school.clock.now(),
    }
    // The index doesn't sort, so the newest notice has to go to the front.
    school.office.classNotices.unshift(notice)
    return new Done('发布成功', notice.id)
  },

  'POST /Electronic.ClassNotice/update': (call) =>
    new Done('修改成功', Object.assign(ownNotice(call, call.params.id), noticeFields(call)).id),

  'POST /Electronic.ClassNotice/publish': (call) => {
    const notice = ownNotice(call, call.params.id)
    // Only 1 publishes; other numbers turn the notice into a draft.
    notice.status = Number(whole(call.params.status) === 1)
    return new Done(notice.status ? '发布成功' : '已取消发布', notice.id)
  },

  'POST /Electronic.ClassNotice/delete': (call) => {
    const notice = ownNotice(call, call.params.ids)
    removeRow(call.school.office.classNotices, notice)
    return new Done('删除成功', notice.id)
  },
}

/** The caller's own notices, and published ones that are for the caller. */
function visibleNotices(call: Call): ClassNotice[] {
  return ofMySchool(call.school.office.classNotices, call.member).filter(
    ({ memcode, status, gradeids, classids }) =>
      memcode === call.member.uniquecode || (status && isAddressed(call, gradeids, classids)),
  )
}

/**
 * Searches all notices of the caller's school, so a colleague's notice is refused as not one's
 * own, while one of another school counts as not found.
 */
function ownNotice({ member, school }: Call, id: unknown): ClassNotice {
  const notice = foundInMySchool(school.office.classNotices, id, member, NOT_FOUND)
  return mine(notice, 'memcode', member, '只能操作自己的通知')
}

/**
 * Author, school and status are left out on purpose of the result, so an update keeps them and a
 * draft stays a draft.
 */
function noticeFields(call: Call) {
  const { params } = call
  const [starttime, endtime] = period(params.starttime, params.endtime)
  const level = whole(params.level)
  if (level < 0 || level > 2) refuse('通知等级不存在')
  const title = required(params.title, '标题')
  return { ...scope(call), level, title, content: text(params.content), starttime, endtime }
}

/** Whom a notice is for. The form also sends choices for other types, which are ignored. */
function scope(call: Call) {
  const { params, member } = call
  const type = whole(params.type)
  // Both types are stored as class ids. An empty selection comes back from `schoolClassIds` as an
  // empty string and is refused here.
  if (type === TYPE.classes || type === TYPE.teaching)
    return { type, gradeids: '', classids: schoolClassIds(call, params.classids) || refuse('未选择班级') }
  if (type !== TYPE.grade && type !== TYPE.school) refuse('通知类型不存在')
  const mayAddress = type === TYPE.grade ? mayAddressGrade : mayAddressSchool
  if (!mayAddress(member)) refuse('没有发布该类通知的权限')
  // With both lists empty, `isAddressed` lets everyone in the school through. That is why the
  // other types must refuse an empty choice: it would reach the whole school.
  if (type === TYPE.school) return { type, gradeids: '', classids: '' }
  // Just one grade can be chosen, and it has to be one of `GRADES`.
  const grade = GRADES.find(({ value }) => value === whole(params.gradeids)) ?? refuse('未选择年级')
  return { type, gradeids: String(grade.value), classids: '' }
}
