// Creates class records, and decides what each member can see of them.
import { randomInt } from 'node:crypto'
import { encodeQR } from 'qr'
import { classCode, GRADES, isStaff, memberById, textOf, unitOf } from '../core/index.ts'
import type { Member, School, SchoolClass } from '../core/index.ts'
import { belongsTo, IN_USE, isSelfOrChild, JOINED, placeOf, placesIn, STUDENT, WAITING } from './roster.ts'

/** The id of a stage's first grade. */
const firstGradeOf = (stage: number) => GRADES.find((grade) => grade.stage === stage)?.value ?? 0

/**
 * The upper bound is exclusive, so the result runs from 100000 to 999999: always six digits, with
 * no leading zero.
 */
export const newPassword = () => String(randomInt(100_000, 1_000_000))

/**
 * With the grade text 一年级 and the class name 3, this gives 一年级3班. `listRow` compares it with
 * `username` to find classes without a name of their own.
 */
export function usualName({ grade_id, class_name }: Pick<SchoolClass, 'grade_id' | 'class_name'>): string {
  return `${textOf(GRADES, grade_id)}${class_name}班`
}

/**
 * What the caller has to supply; `newClass` derives the rest from the id and the master.
 */
export type ClassFields = Pick<
  SchoolClass,
  'grade_id' | 'class_name' | 'stage' | 'year' | 'type' | 'depart_id' | 'classmotto' | 'avatar' | 'username'
>

/**
 * A new class has no head teacher. Its `header` of 0 matches nobody in `isManager`, so at first
 * only the master manages it, until `recount` finds an approved head.
 */
export function newClass(id: number, master: Member, fields: ClassFields): SchoolClass {
  return {
    ...fields,
    id,
    fromid: classCode(id),
    classname: fields.username,
    school_id: master.school_id,
    status: IN_USE,
    header: 0,
    headercode: '',
    headers: [],
    headercodes: [],
    mastercode: master.uniquecode,
    masterid: master.mem_id,
    stunum: 0,
    tmppwd: newPassword(),
  }
}

export function drawQrcode({ files }: School, { fromid }: SchoolClass): string {
  // A function, so the picture isn't drawn until `files.put` calls it.
  const picture = () => encodeQR(`act=add&code=${fromid}`, 'gif', { scale: 12, border: 4 })
  return files.put(`/uploads/qrcode/${fromid}.gif`, picture)
}

/**
 * A class as shown in the member's list. For parents, the membership is that of their child, preferably an approved
 * one.
 */
export function listRow(school: School, schoolClass: SchoolClass, viewer: Member) {
  const places = placesIn(school, schoolClass)
  const own = places.filter(({ person }) => isSelfOrChild(school, viewer, person))
  const isInside = belongsTo(school, schoolClass, viewer)
  // Staff who belong to the class get the codes of all its students, other viewers only their own
  // or their children's.
  const students = (isStaff(viewer) && isInside ? places : own).filter(({ role }) => role === STUDENT)
  const codes = (state: number) =>
    students.filter(({ status }) => status === state).map(({ person }) => person.uniquecode)
  const teachers = places.filter(({ role, status }) => role !== STUDENT && status === JOINED)
  // Waiting (-1) and joined (1) are both truthy, refused (0) isn't. As `placesIn` lists approved
  // places first, the order of preference is joined, waiting, refused.
  const membership = own.find(({ status }) => status) ?? own.at(0)
  // The fields after the spread override those of the class, so viewers outside it get an empty
  // `tmppwd`. `teachnum` counts people, not places: a teacher with two entries counts once.
  return {
    ...schoolClass,
    tmppwd: isInside ? schoolClass.tmppwd : '',
    icon: schoolClass.avatar,
    noname: Number(schoolClass.username === usualName(schoolClass)),
    schoolname: unitOf(school, schoolClass.school_id)?.name ?? '',
    qrcode: school.classTools.qrcodes.get(schoolClass.id) ?? '',
    teachnum: new Set(teachers.map(({ person }) => person)).size,
    waitnum: places.filter(({ status }) => status === WAITING).length,
    classmemid: membership?.id ?? '',
    classmemstatus: membership?.status ?? '',
    stues: codes(JOINED),
    waites: codes(WAITING),
  }
}

export function searchRow(school: School, schoolClass: SchoolClass, viewer: Member) {
  const { id, fromid, username, year } = schoolClass
  // Looks at the viewer's own place only, not at those of children. A waiting application counts
  // as 0.
  const isJoined = placeOf(school, schoolClass, viewer)?.status === JOINED
  return { value: id, uniquecode: fromid, text: username, year, joinstatus: Number(isJoined) }
}

/** What everybody with the class's code can see. */
export function publicView(school: School, schoolClass: SchoolClass, viewer?: Member) {
  const { id, username, year, school_id, status, grade_id, stage } = schoolClass
  const head = memberById(school, schoolClass.header)
  // Without a viewer there is no place, and both membership fields stay empty.
  const place = viewer && placeOf(school, schoolClass, viewer)
  // `yearmonth` is the September in which the class began its stage. For the year 2024, grade 3
  // and a stage starting with grade 1, it is 2024 - (3 - 1), so 202209.
  return {
    id,
    classname: username,
    year,
    status,
    school_id,
    schoolid: school_id,
    schoolname: unitOf(school, school_id)?.name ?? '',
    memname: head?.name ?? '',
    memcode: head?.uniquecode ?? '',
    mobile: head?.mobile ?? '',
    yearmonth: `${parseInt(year) - (grade_id - firstGradeOf(stage))}09`,
    classmemid: place?.id ?? '',
    classmemstatus: place?.status ?? '',
  }
}
