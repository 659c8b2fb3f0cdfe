// The people in a class. Approved members have it in their `classes`, applicants are in `school.registrations`.
import {
  childrenOf,
  classesOf,
  found,
  guardiansOf,
  isFromOutside,
  isStaff,
  list,
  memberById,
  memberOf,
  nextId,
  notify,
  refuse,
  registrationsOf,
  removeRow,
  settleLinks,
  staffOf,
  studentsOf,
  teachersOf,
  text,
} from '../core/index.ts'
import type { Call, Member, OpenCall, Registration, School, SchoolClass } from '../core/index.ts'
import { takeIn } from './students.ts'

export const HEAD = 5
export const TEACHER = 7
export const STUDENT = 9
export const WAITING = -1
export const REFUSED = 0
export const JOINED = 1
export const IN_USE = 1

const HEAD_OF_SCHOOL = 1
const NO_CLASS = '班级不存在'

/** A person's role in a class, or their application for one. */
export interface Place extends Pick<Registration, 'id' | 'role' | 'note' | 'status'> {
  person: Member
  schoolClass: SchoolClass
}

export const allClasses = (school: School) => [...school.classes, ...school.classTools.unapproved]

export const classById = (school: School, id: unknown) => found(allClasses(school), id, NO_CLASS)

export function classByCode(school: School, code: unknown): SchoolClass {
  return allClasses(school).find(({ fromid }) => fromid === text(code)) ?? refuse(NO_CLASS)
}

/** Whether the id is that of the member. 0 never is: guests have it, and so do classes without a head teacher. */
const isIdOf = (id: number, { mem_id }: Member) => id > 0 && id === mem_id

export const isMaster = ({ masterid }: SchoolClass, member: Member) => isIdOf(masterid, member)

export const isManager = (schoolClass: SchoolClass, member: Member) =>
  isMaster(schoolClass, member) || isIdOf(schoolClass.header, member)

export function managed(schoolClass: SchoolClass, member: Member): SchoolClass {
  return isManager(schoolClass, member) ? schoolClass : refuse('无权管理该班级')
}

/** Whether a member belongs to a class: managers, members, their guardians and the head of the school. */
export function belongsTo(school: School, schoolClass: SchoolClass, member: Member): boolean {
  return isManager(schoolClass, member) || classesOf(school, member).includes(schoolClass)
}

/** Whether a member teaches the class and is responsible for its students, unlike a guest from another school. */
export const teaches = (school: School, schoolClass: SchoolClass, member: Member) =>
  isStaff(member) && !isFromOutside(member, schoolClass) && belongsTo(school, schoolClass, member)

/** Whether a member teaches a class that the student has joined. An application for a class isn't enough. */
export const teachesStudent = (school: School, student: Member, member: Member) =>
  classesOf(school, student).some((schoolClass) => teaches(school, schoolClass, member))

/** The role of a teacher in a class. Head teachers manage it. */
export function teacherRole(schoolClass: SchoolClass, person: Member, isHead: boolean): Place['role'] {
  if (isHead && isFromOutside(person, schoolClass)) refuse('非本校教职工不能担任班主任')
  return isHead ? HEAD : TEACHER
}

export const isSelfOrChild = (school: School, member: Member, person: Member) =>
  person === member || childrenOf(school, member).includes(person)

/** All roles and applications in a class; approved ones first. */
export function placesIn(school: School, schoolClass: SchoolClass): Place[] {
  const isHere = ({ class_id }: { class_id: number }) => class_id === schoolClass.id
  const joined = school.members.flatMap((person) =>
    person.classes
      .filter(isHere)
      .map(({ id, role, note }) => ({ id, role, note, status: JOINED, person, schoolClass })),
  )
  const asked = school.registrations.filter(isHere).flatMap(({ id, role, note, status, uniquecode }) => {
    const person = memberOf(school, uniquecode)
    return person ? { id, role, note, status, person, schoolClass } : []
  })
  return [...joined, ...asked]
}

export function placeOf(school: School, schoolClass: SchoolClass, member: Member): Place | undefined {
  return placesIn(school, schoolClass).find(({ person }) => person === member)
}

export function placeById(school: School, id: unknown): Place {
  const places = allClasses(school).flatMap((schoolClass) => placesIn(school, schoolClass))
  return found(places, id, '成员不存在')
}

/** Adds a role or application, or replaces the one with this id. */
export function savePlace(school: School, place: Omit<Place, 'id'> & { id?: number }) {
  const { id = nextId(school), person, schoolClass, role, note, status } = place
  const entry = { id, class_id: schoolClass.id, role, note }
  removePlace(school, { ...place, id })
  if (status !== JOINED) {
    school.registrations.push({ ...entry, status, uniquecode: person.uniquecode, name: person.name })
    return
  }
  person.classes.push({ ...entry, fromid: schoolClass.fromid })
  if (role === STUDENT) {
    person.grade_ids = String(schoolClass.grade_id)
    takeIn(school, [person, ...guardiansOf(school, [person])], schoolClass)
  }
  // A teacher from another school has no position yet, but needs one to publish to the class.
  else if (!person.role_id) Object.assign(person, { role_id: String(TEACHER), role_name: '任课教师' })
}

/** Moves people to the new grade with their class, but keeps the old one for those with another class there. */
export function takeAlong(school: School, schoolClass: SchoolClass, former: number) {
  const { grade_id } = schoolClass
  if (grade_id === former) return
  for (const person of [...studentsOf(school, schoolClass.id), ...teachersOf(school, schoolClass.id)]) {
    const known = list(person.grade_ids).map(Number)
    if (!known.includes(former)) continue
    const isLeft = !classesOf(school, person).some((one) => one.grade_id === former)
    const grades = new Set([...known.filter((id) => !isLeft || id !== former), grade_id])
    person.grade_ids = [...grades].sort((a, b) => a - b).join()
  }
}

export function removePlace(school: School, { id, person }: Place) {
  person.classes = person.classes.filter((entry) => entry.id !== id)
  const request = school.registrations.find((entry) => entry.id === id)
  if (request) removeRow(school.registrations, request)
}

/** Removes a member whose account is deleted from all classes. Those they managed pass to the head of the school. */
export function leaveClasses(call: Call, member: Member) {
  const { school } = call
  const heir = staffOf(school, member.school_id, HEAD_OF_SCHOOL).find((head) => head !== member)
  for (const schoolClass of allClasses(school)) {
    const places = placesIn(school, schoolClass).filter(({ person }) => person === member)
    const isMine = isMaster(schoolClass, member)
    if (!places.length && !isMine) continue
    changing(call, schoolClass, () => {
      for (const place of places) removePlace(school, place)
      if (isMine)
        Object.assign(schoolClass, { masterid: heir?.mem_id ?? 0, mastercode: heir?.uniquecode ?? '' })
    })
  }
  school.classTools.students.delete(member.uniquecode)
}

/** Changes a class, then updates everything that depends on its members, and notifies everybody concerned. */
export function changing<Result>(
  call: Call | OpenCall,
  schoolClass: SchoolClass,
  change: () => Result,
): Result {
  const { school, live } = call
  const before = concerned(school, schoolClass)
  const students = studentsOf(school, schoolClass.id)
  const waiting = waitingIn(school, schoolClass)
  const result = change()
  recount(school, schoolClass)
  const remaining = studentsOf(school, schoolClass.id)
  for (const student of remaining) if (!students.includes(student)) tellOtherHeads(call, schoolClass, student)
  for (const student of students) if (!remaining.includes(student)) settleLinks(call, linkTo(student))
  // Notify the guardians, too. Otherwise they would only see the decision after their next sign-in.
  for (const guardian of guardiansOf(school, [...waiting, ...waitingIn(school, schoolClass)])) {
    const regs = registrationsOf(school, guardian)
    live.tell([guardian.uniquecode], 'update-vuex', { key: 'vuex_user', value: { regs } })
  }
  live.tell([...before, ...concerned(school, schoolClass)], 'cmdMessage', 'contact')
  return result
}

/** The link of the messages about a student in two classes. */
const linkTo = ({ uniquecode }: Member) => ({
  url: '/pages_teach/classes/index',
  query: { memcode: uniquecode },
})

/** Tells the heads of a student's other classes, since being in two classes may be a mistake. */
function tellOtherHeads(call: Call | OpenCall, added: SchoolClass, student: Member) {
  const { school } = call
  for (const known of classesOf(school, student).filter((one) => one !== added)) {
    // Two classes may have the same name in different years: the message then adds the year.
    const isSame = known.classname === added.classname
    const nameOf = ({ classname, year }: SchoolClass) => (isSame ? `${classname}(${year})` : classname)
    const heads = [known, added].flatMap(
      ({ header, masterid }) => memberById(school, header || masterid) ?? [],
    )
    notify(call, heads, {
      title: '学生在两个班级',
      content: `${student.name}已在${nameOf(known)}，又加入${nameOf(added)}，请核对。`,
      ...linkTo(student),
    })
  }
}

const waitingIn = (school: School, schoolClass: SchoolClass) =>
  placesIn(school, schoolClass).flatMap(({ status, person }) => (status === WAITING ? person : []))

function concerned(school: School, schoolClass: SchoolClass): string[] {
  const people = placesIn(school, schoolClass).map(({ person }) => person)
  const others = [...guardiansOf(school, people), ...staffOf(school, schoolClass.school_id, HEAD_OF_SCHOOL)]
  return [schoolClass.mastercode, ...[...people, ...others].map(({ uniquecode }) => uniquecode)]
}

function recount(school: School, schoolClass: SchoolClass) {
  const places = placesIn(school, schoolClass).filter(
    ({ role, status }) => role === HEAD && status === JOINED,
  )
  const heads = [...new Set(places.map(({ person }) => person))]
  const first = heads.find(({ mem_id }) => mem_id === schoolClass.header) ?? heads.at(0)
  Object.assign(schoolClass, {
    header: first?.mem_id ?? 0,
    headercode: first?.uniquecode ?? '',
    headers: heads.map(({ mem_id }) => mem_id),
    headercodes: heads.map(({ uniquecode }) => uniquecode),
    stunum: studentsOf(school, schoolClass.id).length,
  })
}
