/*
 * Serves the member lists of a class and lets its managers, teachers and parents change them.
 * Operations turn ids from the request into places, check the caller's rights in the class of that
 * place, and then write inside `changing`, which recounts heads and students and sends the
 * notices. `changing` itself undoes nothing, so checks belong before it wherever possible.
 */
import {
  childrenOf,
  classesOf,
  Done,
  found,
  isFromOutside,
  isStaff,
  list,
  memberById,
  records,
  refuse,
  text,
  whole,
} from '../core/index.ts'
import type { Call, Family, Fields, SchoolClass } from '../core/index.ts'
import {
  belongsTo,
  changing,
  classById,
  HEAD,
  isManager,
  isMaster,
  isSelfOrChild,
  JOINED,
  managed,
  placeById,
  placesIn,
  removePlace,
  savePlace,
  STUDENT,
  teacherRole,
  teaches,
  teachesStudent,
  WAITING,
} from './roster.ts'
import type { Place } from './roster.ts'
import { guardianFields, readGuardians, setGuardians, signInHint, storedPhoto } from './students.ts'

/**
 * The lists a request can name. 'teach' and 'stu' hold approved people only, 'wait' mixes teachers
 * and students, and 'teachall' also holds teachers who are waiting or were refused.
 */
const LISTS = new Map<unknown, (place: Place) => boolean>([
  ['teach', ({ role, status }) => role !== STUDENT && status === JOINED],
  ['stu', ({ role, status }) => role === STUDENT && status === JOINED],
  ['wait', ({ status }) => status === WAITING],
  ['teachall', ({ role }) => role !== STUDENT],
])

export const members: Family = {
  'GET /Unit.SchoolClass/getClassmems': (call) => {
    const { params, member, school } = call
    const schoolClass = classById(school, params.class_id)
    if (!belongsTo(school, schoolClass, member)) refuse('不是该班级成员')
    // Everybody in the class can open the two approved lists. The others show applications, so
    // they need a manager.
    if (params.flag !== 'teach' && params.flag !== 'stu') managed(schoolClass, member)
    const isParent = member.uniquecode.startsWith('par')
    // Parents see all teachers in the list, but of the students only their own children. Sorting
    // by role puts heads (5) before teachers (7) and students (9); within a role, the order of
    // `placesIn` remains.
    return listed(call, schoolClass, params.flag)
      .filter(({ role, person }) => !isParent || role !== STUDENT || isSelfOrChild(school, member, person))
      .sort((a, b) => a.role - b.role)
      .map((place) => memberRow(call, place))
  },

  'POST /Unit.ClassMember/delete': (call) => {
    const { params, member, school } = call
    // `placeById` searches all classes, so one request can name places in several of them.
    const places = list(params.ids).map((id) => placeById(school, id))
    if (!places.length) refuse('无删除数据')
    // Rights are checked for all places first. One foreign class refuses the request before
    // anything is removed.
    for (const { schoolClass } of places) managed(schoolClass, member)
    // Grouping by class means one recount and one round of notices for each class, not for each
    // place.
    for (const schoolClass of new Set(places.map((place) => place.schoolClass)))
      removeAll(
        call,
        schoolClass,
        places.filter((place) => place.schoolClass === schoolClass),
      )
    return new Done('删除成功', places.length)
  },

  'POST /Unit.ClassMember/clear': (call) => {
    const { params, member, school } = call
    // Here `ids` is the id of a single class.
    const schoolClass = managed(classById(school, params.ids), member)
    removeAll(call, schoolClass, listed(call, schoolClass, params.act))
    return new Done('清空成功', schoolClass.id)
  },

  'POST /Unit.ClassMember/setRole': (call) => {
    const { params, member, school } = call
    const place = placeById(school, params.id)
    const { schoolClass, person } = place
    const isStudent = place.role === STUDENT
    // Any teacher of the class can edit a student's entry, but a teacher's entry is open only to
    // that teacher and the managers.
    if (!(isStudent ? teaches(school, schoolClass, member) : person === member)) managed(schoolClass, member)
    const isHead = whole(params.role) === HEAD
    // Students keep their role, and so does everybody if the form sends none. Otherwise 5 makes a
    // head, and any other value, even 9, a teacher.
    const role = isStudent || !params.role ? place.role : teacherRole(schoolClass, person, isHead)
    // Stricter than `managed`: a head teacher who isn't the class's master can edit notes, but not
    // roles.
    if (role !== place.role && !isMaster(schoolClass, member)) refuse('只有班级管理员可以更改角色')
    changing(call, schoolClass, () => savePlace(school, { ...place, role, note: text(params.note).trim() }))
    return new Done('设置成功', place.id)
  },

  'POST /Unit.ClassMember/modGuarder': (call) => {
    const { params, member, school } = call
    const { id, person, role, schoolClass } = placeById(school, params.id)
    if (role !== STUDENT) refuse('只有学生有监护人')
    // Students can't change their own guardians, who request leaves for them and let them out of the gate.
    if (!teachesStudent(school, person, member) && !childrenOf(school, member).includes(person))
      refuse('无权修改该学生的监护人')
    const [first, second] = readGuardians(
      [params.first_name, params.first_relation, params.first_mobile],
      [params.second_name, params.second_relation, params.second_mobile],
    )
    // Read before the change, so that `signInHint` gets the value from before `setGuardians` ran.
    const { lastMember } = school
    changing(call, schoolClass, () => setGuardians(call, person, first, second))
    return new Done(`设置成功${signInHint(school, person, lastMember)}`, id)
  },

  'POST /Unit.ClassMember/batchAdd': (call) => {
    const { params, member, school } = call
    const schoolClass = managed(classById(school, params.class_id), member)
    // Check all rows before changing anything.
    const steps = records(params.datas).map((row) => batchStep(call, schoolClass, row))
    if (!steps.length) refuse('无数据需要更新')
    changing(call, schoolClass, () => {
      for (const { old, next } of steps) {
        // Needed when a row puts another teacher in this place: `savePlace` clears the id only
        // from the new person's classes, so the former teacher would keep the entry.
        if (old) removePlace(school, old)
        if (next) savePlace(school, next)
      }
    })
    // A row without `old` counts as added, even if it approves an application. One without `next`
    // is a deletion.
    return new Done('保存成功', {
      add: steps.filter(({ old }) => !old).length,
      update: steps.filter(({ old, next }) => old && next).length,
      delete: steps.filter(({ next }) => !next).length,
    })
  },

  'POST /Electronic.Student/addPhoto': (call) => {
    const { params, member, school } = call
    const student = memberById(school, whole(params.id))
    if (!student?.uniquecode.startsWith('stu')) refuse('学生不存在')
    // Takes the first of the student's classes that the caller manages; teaching the student isn't
    // enough.
    const schoolClass =
      classesOf(school, student).find((candidate) => isManager(candidate, member)) ?? refuse('无权管理该学生')
    const background = storedPhoto(school, params.background) || refuse('照片未上传')
    changing(call, schoolClass, () => Object.assign(student, { background }))
    return new Done('照片已保存', student.mem_id)
  },
}

function listed({ school }: Call, schoolClass: SchoolClass, flag: unknown): Place[] {
  // The flag is looked up before filtering starts, so an unknown one is refused even for an empty
  // class.
  return placesIn(school, schoolClass).filter(LISTS.get(flag) ?? refuse('名单类型不存在'))
}

function removeAll(call: Call, schoolClass: SchoolClass, places: Place[]) {
  changing(call, schoolClass, () => places.forEach((place) => removePlace(call.school, place)))
}

/** A row in the list of members. Classmates can't see each other's guardians. */
function memberRow({ school, member }: Call, { id, role, note, status, person, schoolClass }: Place) {
  const { mem_id, uniquecode, name, background, create_time, firstparent, secondparent } = person
  const isOutsider = isFromOutside(member, schoolClass)
  const mobile = isOutsider ? '' : person.mobile
  // Staff from another school see neither mobile numbers nor guardians here, though students and
  // parents of the class do see the numbers.
  const seesFamily = (isStaff(member) && !isOutsider) || isSelfOrChild(school, member, person)
  // When `seesFamily` is false, the spread adds nothing, so the guardian fields are absent rather
  // than empty.
  return {
    ...{ id, role, note, status, mem_id, uniquecode, name, mobile, background, create_time },
    ...(seesFamily && { firstparent, secondparent, ...guardianFields(school, person) }),
    update_time: create_time,
  }
}

/**
 * Checks one row and plans its step without changing anything. The result has `old` alone to
 * delete, `old` and `next` to update, or only `next` to add.
 */
function batchStep(call: Call, schoolClass: SchoolClass, row: Fields) {
  const teachers = listed(call, schoolClass, 'teachall')
  // An id of 0 or none means a new row. Other ids must be among this class's teachers, so a place
  // in another class can't be edited through this one.
  const old = whole(row.id) ? found(teachers, row.id, '成员已变化，请重新打开') : undefined
  if (old && whole(row.delete)) return { old }
  const person = memberById(call.school, whole(row.teachid))
  const isColleague = person && isStaff(person) && person.school_id === schoolClass.school_id
  // New teachers must be staff of the class's school. Somebody from outside who already holds this
  // place can stay in it.
  if (!person || !(isColleague || person === old?.person)) refuse('教师不存在')
  const note = text(row.note) || refuse('学科不能为空')
  const request = teachers.find((place) => place.person === person && place.status !== JOINED)
  // Reusing the application's id makes `savePlace` replace it, so that the person isn't both
  // joined and waiting.
  const id = old?.id ?? request?.id
  const role = teacherRole(schoolClass, person, whole(row.role) === HEAD)
  return { old, next: { id, person, schoolClass, role, note, status: JOINED } }
}
