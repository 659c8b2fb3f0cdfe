import {
  announce,
  Done,
  found,
  foundInMySchool,
  GRADES,
  isStaff,
  list,
  memberById,
  mine,
  moment,
  nextId,
  ofMySchool,
  pageOf,
  records,
  refuse,
  removeRow,
  staffOf,
  startOfDay,
  text,
  textOf,
  whole,
} from '../core/index.ts'
import type { Call, Family, Member, School } from '../core/index.ts'
import { CLASS_TIMETABLE, concerns, dayText, GRADE_TIMETABLE, timetablesInForce } from './timetables.ts'
import type { Timetable } from './timetables.ts'

const NODES: Record<number, string | undefined> = {
  [CLASS_TIMETABLE]: 'course.timetable/classtimetable',
  [GRADE_TIMETABLE]: 'course.timetable/gradetimetable',
}
const NOT_FOUND = '课程表不存在'
const FILLED_CELL = /^\d+,\d+$/

const timetableOf = ({ school, member }: Call, id: unknown) =>
  foundInMySchool(school.study.timetables, id, member, NOT_FOUND)

const published = (call: Call, id: unknown) =>
  mine(timetableOf(call, id), 'memid', call.member, '发布者方可编辑')

/**
 * A timetable for the app. Like real services, it sends the days of a grade as an object, and those of a class as a
 * list.
 */
function view(timetable: Timetable) {
  const { type, items, gradeid } = timetable
  return {
    ...timetable,
    gradename: textOf(GRADES, gradeid),
    items: type === GRADE_TIMETABLE ? Object.fromEntries(items.map((day) => [day.numth, day])) : items,
  }
}

const namedView = (school: School, timetable: Timetable) => ({
  ...view(timetable),
  classname: school.classes.find(({ id }) => id === timetable.classid)?.classname,
  memname: memberById(school, timetable.memid)?.name,
})

const timetablesOf = ({ school, member }: Call) =>
  ofMySchool(school.study.timetables, member).filter((timetable) => concerns(school, member, timetable))

/** The timetable with this id, if the caller can read it. Staff can read all of them. */
function readable(call: Call, id: unknown): Timetable {
  return isStaff(call.member) ? timetableOf(call, id) : found(timetablesOf(call), id, NOT_FOUND)
}

/**
 * The current timetables. With names, the app takes the list as complete, so they are only added if none has started.
 */
function activeViews(call: Call) {
  const { params, school, member } = call
  const inForce = timetablesInForce(school, member)
  if (params.homework) return inForce.map(view)
  const own = inForce.filter((timetable) => concerns(school, member, timetable))
  return own.length ? own.map(view) : timetablesOf(call).map((timetable) => namedView(school, timetable))
}

function readHead({ params, school, member }: Call) {
  const [type, total, nums] = [whole(params.type), whole(params.total), whole(params.nums)]
  if (!member.nodes.includes(NODES[type] ?? refuse('课程表类型有误'))) refuse('没有创建课程表的权限')
  const schoolClass =
    type === CLASS_TIMETABLE
      ? foundInMySchool(school.classes, params.classid, member, '班级不存在')
      : undefined
  const gradeid = schoolClass?.grade_id ?? whole(params.gradeid)
  if (!GRADES.some(({ value }) => value === gradeid)) refuse('年级不存在')
  if (total < 7 || total > (schoolClass ? 14 : 7)) refuse('课程周期有误')
  if (nums < 4 || nums > 20) refuse('每日课程节数有误')
  const timelist = text(params.timelist)
  if (timelist.split('|').filter(Boolean).length !== nums) refuse('课程时间不能为空')
  const starttime = startOfDay(moment(params.starttime) || refuse('开始时间不能为空'))
  const title = text(params.title).trim()
  return { type, title, classid: schoolClass?.id ?? 0, gradeid, starttime, total, nums, timelist }
}

function tell(call: Call, { id, school_id }: Timetable, _action: string, _type = 'Course.Timetable') {
  announce(call, staffOf(call.school, school_id), {
    _type,
    _action,
    id,
    clientid: text(call.params.clientid),
  })
}

function create(call: Call, source?: Timetable): number {
  const { school, member } = call
  const { mem_id: memid, school_id } = member
  const items = (source?.items ?? []).map((day) => ({ ...day, id: nextId(school), memid }))
  const timetable = { ...readHead(call), id: nextId(school), school_id, memid, status: 0, items }
  school.study.timetables.push(timetable)
  tell(call, timetable, source ? 'copy' : 'add')
  return timetable.id
}

/** Merges a saved day with the stored one. Members can only change free periods and their own: their copy may be old. */
function savedDay(timetable: Timetable, member: Member, stored: string, sent: string): string {
  const [before, after] = [stored.split('|'), sent.split('|')]
  const isOpen = (cell: string) =>
    timetable.memid === member.mem_id || !cell || cell.endsWith(`,${member.mem_id}`)
  const cells = Array.from({ length: timetable.nums }, (_, period) => {
    const old = before[period] ?? ''
    const wanted = FILLED_CELL.test(after[period] ?? '') ? after[period] : ''
    if (isOpen(old) && isOpen(wanted)) return wanted
    // A colleague was quicker.
    if (wanted && isOpen(wanted)) refuse('不可编辑其它人')
    return old
  })
  return dayText(cells)
}

export const courseTimetable: Family = {
  'GET /Course.Timetable/view': (call) =>
    call.params.id === 'active' ? activeViews(call) : namedView(call.school, readable(call, call.params.id)),

  // All timetables except `id`. The one on screen comes first, so that it is on the first page.
  'GET /Course.Timetable/index': (call) => {
    const { params, school } = call
    const isShown = ({ id }: Timetable) => Number(id === whole(params.dataid))
    const rows = timetablesOf(call)
      .filter(({ id }) => !list(params.id).includes(String(id)))
      .sort((a, b) => isShown(b) - isShown(a) || b.starttime - a.starttime)
    return pageOf(
      rows.map((timetable) => namedView(school, timetable)),
      params,
    )
  },

  'POST /Course.Timetable/add': (call) => new Done('创建成功', create(call)),

  'POST /Course.Timetable/copy': (call) =>
    new Done('复制成功', create(call, timetableOf(call, call.params.id))),

  'POST /Course.Timetable/update': (call) => {
    const timetable = Object.assign(published(call, call.params.id), readHead(call))
    tell(call, timetable, 'update')
    return new Done('修改成功', 1)
  },

  'POST /Course.Timetable/updateExt': (call) => {
    const timetable = published(call, call.params.id)
    timetable.status = timetable.status ? 0 : 1
    tell(call, timetable, 'updateExt')
    return 1
  },

  'POST /Course.Timetable/delete': (call) => {
    const timetable = published(call, call.params.ids)
    removeRow(call.school.study.timetables, timetable)
    tell(call, timetable, 'delete')
    return new Done('删除成功', 1)
  },

  'POST /Course.TimetableItem/add': (call) => {
    const { params, school, member } = call
    const timetable = timetableOf(call, params.pid)
    if (timetable.memid !== member.mem_id && !(timetable.status && isStaff(member))) refuse('不可编辑')
    const sent = records(params.items)
    if (!sent.length) refuse('没有课时')
    const days = Array.from({ length: timetable.total }, (_, index) => {
      const day = timetable.items[index] ?? { id: nextId(school), numth: index + 1, numtext: '' }
      const change = sent.find(({ numth }) => whole(numth) === day.numth)
      const numtext = change ? savedDay(timetable, member, day.numtext, text(change.numtext)) : day.numtext
      return { ...day, numtext, memid: member.mem_id }
    })
    // Only now, as nothing is stored if one of the days is refused.
    timetable.items.splice(0, days.length, ...days)
    tell(call, timetable, 'add', 'Course.TimetableItem')
    return 1
  },
}
