import {
  Done,
  GRADES,
  hasPosition,
  isStaff,
  nextId,
  ofMySchool,
  refuse,
  removeRow,
  text,
  whole,
} from '../core/index.ts'
import type { Call, Department, Family, SchoolClass } from '../core/index.ts'
import { drawQrcode, listRow, newClass, newPassword, publicView, searchRow, usualName } from './records.ts'
import type { ClassFields } from './records.ts'
import {
  allClasses,
  belongsTo,
  changing,
  classByCode,
  classById,
  HEAD,
  isMaster,
  isSelfOrChild,
  managed,
  placesIn,
  removePlace,
  takeAlong,
} from './roster.ts'

const SCHOOL_YEAR = /^[1-9]\d{3}-[1-9]\d{3}$/
const ONLINE = 2

export const classes: Family = {
  'GET /Unit.SchoolClass/getClasses': (call) => {
    const { params, member, school } = call
    if (!params.joincode) {
      const own = allClasses(school).filter((schoolClass) => isListed(call, schoolClass))
      return { rows: own.map((schoolClass) => listRow(school, schoolClass, member)) }
    }
    if (!isStaff(member)) refuse('仅教师可搜索班级')
    // New teachers begin by joining a class, before the school has accepted them.
    const school_id = member.school_id || member.applied_id
    const ofGrade = school.classes.filter(
      (row) => row.school_id === school_id && row.grade_id === whole(params.grade_id),
    )
    return { rows: ofGrade.map((schoolClass) => searchRow(school, schoolClass, member)) }
  },

  'GET /Unit.SchoolClass/view': {
    anyone: ({ params, member, school }) => publicView(school, classByCode(school, params.id), member),
  },

  'POST /Unit.SchoolClass/add': (call) => (whole(call.params.id) ? change(call) : create(call)),

  'POST /Unit.SchoolClass/delete': (call) => {
    const { params, member, school } = call
    const schoolClass = classById(school, params.ids)
    if (!isMaster(schoolClass, member)) refuse('只有班级管理员可以解散班级')
    changing(call, schoolClass, () => {
      removeEverybody(call, schoolClass)
      removeRow(school.classes, schoolClass)
      removeRow(school.classTools.unapproved, schoolClass)
    })
    return new Done('解散成功', schoolClass.id)
  },

  'POST /Unit.SchoolClass/createQrcode': (call) => {
    const { params, school } = call
    const schoolClass = classById(school, params.id)
    if (!isListed(call, schoolClass)) refuse('不是该班级成员')
    const address = drawQrcode(school, schoolClass)
    school.classTools.qrcodes.set(schoolClass.id, address)
    return address
  },

  'GET /Electronic.Task/getDepartes': ({ member, school }) => {
    if (!isStaff(member)) refuse('仅教职工可查看部门')
    return indented(school.departments.filter(({ unit_id }) => unit_id === member.school_id))
  },
}

function isListed({ school, member }: Call, schoolClass: SchoolClass): boolean {
  return (
    belongsTo(school, schoolClass, member) ||
    placesIn(school, schoolClass).some(({ person }) => isSelfOrChild(school, member, person))
  )
}

function create(call: Call): Done {
  const { member, school } = call
  if (!isStaff(member) || !hasPosition(member, HEAD)) refuse('无权创建班级')
  const schoolClass = newClass(nextId(school), member, fieldsOf(call))
  changing(call, schoolClass, () => school.classes.push(schoolClass))
  return new Done('创建成功', schoolClass.id)
}

function change(call: Call): Done {
  const { params, member, school } = call
  const schoolClass = managed(classById(school, params.id), member)
  const fields = fieldsOf(call, schoolClass)
  changing(call, schoolClass, () => {
    const { grade_id } = schoolClass
    Object.assign(schoolClass, fields, { classname: fields.username })
    if (!whole(params.clearable)) return takeAlong(school, schoolClass, grade_id)
    removeEverybody(call, schoolClass)
    // The emptied class then belongs to the member who emptied it.
    Object.assign(schoolClass, {
      mastercode: member.uniquecode,
      masterid: member.mem_id,
      tmppwd: newPassword(),
    })
  })
  return new Done('修改成功', schoolClass.id)
}

function removeEverybody({ school }: Call, schoolClass: SchoolClass) {
  for (const place of placesIn(school, schoolClass)) removePlace(school, place)
}

function fieldsOf({ params, member, school }: Call, current?: SchoolClass): ClassFields {
  const grade = GRADES.find(({ value }) => value === whole(params.grade_id)) ?? refuse('年级不存在')
  const year = SCHOOL_YEAR.test(text(params.year)) ? text(params.year) : refuse('学年格式2022-2023')
  const number = { grade_id: grade.value, class_name: whole(params.class_name) }
  if (number.class_name <= 0) refuse('班级是数字')
  const isSame = (other: SchoolClass) => other.year === year && usualName(other) === usualName(number)
  if (ofMySchool(allClasses(school), member).some((other) => other !== current && isSame(other)))
    refuse('该班级已存在')
  const depart_id = whole(params.depart_id)
  const isOwn = ({ id, unit_id }: Department) => id === depart_id && unit_id === member.school_id
  if (depart_id && !school.departments.some(isOwn)) refuse('部门不存在')
  return {
    ...number,
    year,
    depart_id,
    stage: grade.stage,
    type: whole(params.type) === ONLINE ? ONLINE : 1,
    username: text(params.classname).trim() || usualName(number),
    classmotto: text(params.classmotto).trim(),
    avatar: text(params.icon) || '/uploads/image/class/new.svg',
  }
}

/** Flattens the tree of departments to a list, with each department after its parent. */
function indented(departments: Department[], pid = 0, depth = 0): object[] {
  return departments
    .filter((department) => department.pid === pid)
    .flatMap(({ id, username }) => [
      { id, name: username, fullname: '&nbsp;&nbsp;'.repeat(depth) + username },
      ...indented(departments, id, depth + 1),
    ])
}
