/*
 * Keeps the daily reports of students lost by a class, and serves the learning records of single
 * students. Loss reports are for managers of the class, while a learning record is also open to
 * its teachers, the student and the guardians.
 */
import {
  Done,
  moment,
  nextId,
  pageOf,
  refuse,
  removeRow,
  startOfDay,
  studentsOf,
  text,
} from '../core/index.ts'
import type { Family } from '../core/index.ts'
import { classByCode, isSelfOrChild, managed, teaches } from './roster.ts'

export const reports: Family = {
  'GET /Unit.SchoolClass/studentOutList': ({ params, member, school }) => {
    const { id } = managed(classByCode(school, params.classcode), member)
    const rows = school.classTools.losses.filter(({ class_id }) => class_id === id)
    // `filter` made a new array, so sorting newest first doesn't reorder the stored reports.
    return { rows: rows.sort((a, b) => b.datetime - a.datetime) }
  },

  // There is one report for each class and day. Reporting 0 removes it.
  'POST /Unit.SchoolClass/studentOut': ({ params, member, school }) => {
    const { losses } = school.classTools
    const class_id = managed(classByCode(school, params.classcode), member).id
    const size = studentsOf(school, class_id).length
    // Times on the same day become equal, which lets the search below find that day's report.
    const datetime = startOfDay(moment(params.datetime) || refuse('上报日期不能为空'))
    // An empty field becomes -1 and is refused, while the text '0' isn't empty and stays a valid
    // 0.
    const outs = Number(text(params.outs) || -1)
    if (!Number.isInteger(outs) || outs < 0 || outs > size)
      refuse(size ? `流失人数应为1到${size}的整数` : '班级还没有学生')
    const earlier = losses.find((report) => report.class_id === class_id && report.datetime === datetime)
    if (earlier) removeRow(losses, earlier)
    // A corrected report keeps its id. With 0, the removal above is all that happens.
    if (outs) losses.push({ id: earlier?.id ?? nextId(school), class_id, datetime, outs })
    return new Done('上报成功', 1)
  },

  'GET /Website.OpenData/getRecord': ({ params, member, school }) => {
    const schoolClass = classByCode(school, params.classcode)
    // Searched among the students of this class only, so the rights checked next concern the right
    // class.
    const student =
      studentsOf(school, schoolClass.id).find(({ uniquecode }) => uniquecode === params.uniquecode) ??
      refuse('学生不存在')
    if (!teaches(school, schoolClass, member) && !isSelfOrChild(school, member, student)) refuse('无权查看')
    const rows = school.classTools.learning.filter(({ uniquecode }) => uniquecode === student.uniquecode)
    return pageOf(rows, params)
  },
}
