import {
  classesOf,
  Done,
  found,
  foundInMySchool,
  GRADES,
  homeSchool,
  isStaff,
  list,
  mayAddressGrade,
  mayAddressSchool,
  mine,
  moment,
  nextId,
  ofMySchool,
  refuse,
  removeRow,
  startOfDay,
  text,
  whole,
} from '../core/index.ts'
import type { Call, Family, SchoolClass } from '../core/index.ts'
import { belongsTo, classById } from './roster.ts'
import type { CountDay } from './tables.ts'

const ENDED_TAB = 2
const SCOPES = { classes: 0, grade: 1, school: 2 }
const NOT_FOUND = '倒计日不存在'

export const countdays: Family = {
  'GET /Electronic.Countday/index': (call) => {
    const { params, member, school } = call
    const schoolClass = params.classid ? classById(school, params.classid) : undefined
    const isEnded = ({ endtime }: CountDay) => endtime <= school.clock.now()
    const rows = readable(call)
      .filter((day) => (schoolClass ? isFor(day, schoolClass) : day.memcode === member.uniquecode))
      .filter((day) => isEnded(day) === (whole(params.flag) === ENDED_TAB))
    return { rows: rows.map(view), total: rows.length }
  },

  'GET /Electronic.Countday/view': (call) => view(found(readable(call), call.params.id, NOT_FOUND)),

  'POST /Electronic.Countday/add': (call) => {
    const { member, school } = call
    if (!isStaff(member)) refuse('仅教师可发布倒计日')
    const day = {
      ...fieldsOf(call),
      id: nextId(school),
      school_id: homeSchool(school, member),
      memcode: member.uniquecode,
    }
    school.classTools.countdays.push(day)
    return new Done('发布成功', day.id)
  },

  'POST /Electronic.Countday/update': (call) => {
    const day = ownDay(call, call.params.id)
    Object.assign(day, fieldsOf(call, day))
    return new Done('修改成功', day.id)
  },

  'POST /Electronic.Countday/delete': (call) => {
    const day = ownDay(call, call.params.ids)
    removeRow(call.school.classTools.countdays, day)
    return new Done('删除成功', day.id)
  },
}

/** The days that a member can see. For families, these are the ones for their classes. */
function readable({ school, member }: Call): CountDay[] {
  const days = ofMySchool(school.classTools.countdays, member)
  const own = classesOf(school, member)
  return isStaff(member) ? days : days.filter((day) => own.some((schoolClass) => isFor(day, schoolClass)))
}

const view = (day: CountDay) => ({ ...day, unitid: day.school_id })

function isFor({ type, classids, gradeids }: CountDay, { id, grade_id }: SchoolClass): boolean {
  return type === SCOPES.school || list(classids).includes(String(id)) || gradeids === String(grade_id)
}

function ownDay({ member, school }: Call, id: unknown): CountDay {
  return mine(foundInMySchool(school.classTools.countdays, id, member, NOT_FOUND), 'memcode', member)
}

function fieldsOf(call: Call, stored?: CountDay) {
  const { params } = call
  const timeunit = whole(params.timeunit, 1) ? 1 : 0
  const title = text(params.title).trim() || refuse('标题不能为空')
  const end = moment(params.endtime) || refuse('日期不能为空')
  return {
    ...scopeOf(call, stored),
    title,
    timeunit,
    endtime: timeunit ? startOfDay(end) : end,
    remind: whole(params.remind),
    info: text(params.info).trim(),
    top: whole(params.top) ? 1 : 0,
  }
}

/**
 * Whom a day is for. The form also sends choices for other scopes, which are ignored. A stored day can keep classes that
 * its author no longer has.
 */
function scopeOf({ params, member, school }: Call, stored?: CountDay) {
  const scope = { type: whole(params.type), classids: '', gradeids: '' }
  if (scope.type === SCOPES.school) return mayAddressSchool(member) ? scope : refuse('无权发布全校倒计日')
  if (scope.type === SCOPES.grade) {
    if (!mayAddressGrade(member)) refuse('无权发布年级倒计日')
    const grade = GRADES.find(({ value }) => value === whole(params.gradeids)) ?? refuse('请选择年级')
    return { ...scope, gradeids: String(grade.value) }
  }
  const ids = list(params.classids)
  if (!ids.length) refuse('请选择班级')
  const isAllowed = (id: string) =>
    list(stored?.classids).includes(id) || belongsTo(school, classById(school, id), member)
  if (!ids.every(isAllowed)) refuse('只能发布到自己的班级')
  return { ...scope, type: SCOPES.classes, classids: ids.join() }
}
