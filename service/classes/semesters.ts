/*
 * Serves the dates of a school's semesters and the period in which students can enrol. Both
 * writing routes check the permission first, have `period` turn the two times into a valid range,
 * and then update the school's existing row or add one. Nothing is stored until every check has
 * passed, since `refuse` doesn't return.
 */
import {
  Done,
  hasPosition,
  isStaff,
  moment,
  nextId,
  ofMySchool,
  pageOf,
  refuse,
  termAt,
  text,
  whole,
} from '../core/index.ts'
import type { Family } from '../core/index.ts'

/** Positions that can change the dates of semesters, on which all statistics depend. */
const KEEPERS = [1, 2]

export const semesters: Family = {
  // Returns all semesters, newest first, although the app sends a `limit` of 1: it then chooses among them.
  'GET /Unit.Semester/index': ({ member, school }) => {
    const rows = ofMySchool(school.semesters, member).sort((a, b) => b.starttime - a.starttime)
    return { ...pageOf(rows, {}), ...termAt(school.clock.now()) }
  },

  // A semester is identified by its year and number, so repeating a request doesn't add a second one.
  'POST /Unit.Semester/add': ({ params, member, school }) => {
    if (!isStaff(member) || !member.school_id) refuse('无权设置学期时间')
    const year = /^\d{4}-\d{4}$/.test(text(params.year)) ? text(params.year) : refuse('学年格式不正确')
    const semester = whole(params.semester) ? 1 : 0
    const [starttime, endtime] = period(params.starttime, params.endtime)
    const own = ofMySchool(school.semesters, member)
    const known = own.find((row) => row.year === year && row.semester === semester)
    const isSame = known?.starttime === starttime && known.endtime === endtime
    // Staff without these positions can enter a semester that isn't there yet, or send the stored
    // dates again, but not move them.
    if (known && !isSame && !hasPosition(member, ...KEEPERS)) refuse('学期时间已设置，请找校长或教务主任修改')
    // Both ends count, so a semester that starts at the very moment another ends overlaps it. The
    // known row is left out, or shifting a semester slightly would clash with its own old dates.
    const other = own.find((row) => row !== known && row.starttime <= endtime && starttime <= row.endtime)
    if (other) refuse(`与${other.year}学年${other.semester ? '下' : '上'}学期的时间重叠`)
    const id = known?.id ?? nextId(school)
    if (known) Object.assign(known, { starttime, endtime })
    else school.semesters.push({ id, school_id: member.school_id, year, semester, starttime, endtime })
    return new Done('设置成功', id)
  },

  'GET /Unit.Enroll/getSetting': {
    // Needs no signed-in member, so the school comes from `id`. Without a window for it, the
    // result is undefined.
    anyone: ({ params, school }) =>
      school.classTools.enrollWindows.find(({ school_id }) => school_id === whole(params.id)),
  },

  'POST /Unit.Enroll/setting': ({ params, member, school }) => {
    if (!member.nodes.includes('unit.enroll/verify')) refuse('无权设置报名时间')
    const { enrollWindows } = school.classTools
    const [enrollstart, enrollend] = period(params.enrollstart, params.enrollend)
    const [known] = ofMySchool(enrollWindows, member)
    // Changing the row in place keeps one window per school, which the `find` above relies on.
    if (known) Object.assign(known, { enrollstart, enrollend })
    else enrollWindows.push({ school_id: member.school_id, enrollstart, enrollend })
    return new Done('设置成功', 1)
  },
}

function period(from: unknown, to: unknown): [start: number, end: number] {
  const [start, end] = [moment(from), moment(to)]
  // A time of 0 counts as missing. Equal times pass the next check, so a period can start and end
  // at the same moment.
  if (!start || !end) refuse('请选择开始和结束时间')
  if (end < start) refuse('结束时间不能早于开始时间')
  return [start, end]
}
