/*
 * Registers students for a class through a form that also works without signing in. The lookup
 * finds a student by code or ID number, and the form then creates or updates the student and saves
 * a place in the class. How much a caller can see or change depends on `isTrusted`: others must
 * match name and ID number, and learn which of their entries weren't saved. Student, guardians and
 * place are written within one `changing` call, so its recount and notices cover them together.
 */
import { Done, guardiansOf, memberById, memberOf, refuse, text, whole } from '../core/index.ts'
import type { Family, Fields, Member, OpenCall, School, SchoolClass } from '../core/index.ts'
import { publicView } from './records.ts'
import {
  changing,
  classByCode,
  IN_USE,
  isManager,
  isSelfOrChild,
  JOINED,
  placeOf,
  savePlace,
  STUDENT,
  teaches,
  teachesStudent,
  WAITING,
} from './roster.ts'
import {
  addStudent,
  checkGuardian,
  fileOf,
  guardianFields,
  isIdcard,
  readGuardians,
  setGuardians,
  signInHint,
  storedPhoto,
  studentWith,
} from './students.ts'
import type { Guardian } from './tables.ts'

/**
 * Lies outside the statuses of a place (-1, 0 and 1), so the app can tell a student who never
 * applied from a refused one.
 */
const NOT_ASKED = -2
const AT_SCHOOL = 0
const UNKNOWN = { id: '', uniquecode: '', status: -1, classmemstatus: NOT_ASKED }
const MISMATCH = '姓名与身份证号不匹配'

export const registration: Family = {
  'GET /Unit.ClassMember/getStuinfo': {
    anyone: (call) => {
      const { params, school } = call
      const schoolClass = classByCode(school, params.classcode)
      const key = text(params.id)
      const isCode = key.startsWith('stu')
      // ID numbers are stored in upper case by `saveStudent`, so a final x must be converted
      // before searching.
      const student = isCode ? memberOf(school, key) : studentWith(school, 'idcard', key.toUpperCase())
      // A code alone isn't enough to see a student. Unknown codes and those of other people's
      // children get the same answer.
      if (isCode && !(student && isTrusted(call, student))) refuse('学生不存在')
      if (!student) return UNKNOWN
      if (!isTrusted(call, student) && student.name !== text(params.name).trim()) refuse(MISMATCH)
      return studentView(call, student, schoolClass)
    },
  },

  'POST /Unit.ClassMember/reg': {
    anyone: (call) => {
      const { params, member, school } = call
      const schoolClass = classByCode(school, params.classcode)
      if (schoolClass.status !== IN_USE) refuse('等待校方审核班级')
      const { lastMember } = school
      // `changing` returns the result of its callback, here the saved student.
      const student = changing(call, schoolClass, () => {
        const person = saveStudent(call, schoolClass)
        const place = placeOf(school, schoolClass, person)
        const status = member && isManager(schoolClass, member) ? JOINED : WAITING
        // A joined student keeps the place as it is; saving would put them back to waiting. A
        // waiting or refused application is replaced under its old id.
        if (place?.status !== JOINED)
          savePlace(school, { id: place?.id, person, schoolClass, role: STUDENT, note: '', status })
        return person
      })
      const view = studentView(call, student, schoolClass)
      const isIn = view.classmemstatus === JOINED
      // Evaluated after the place is saved. A teacher who has just let the child in is trusted by
      // now, and the form was stored in full.
      const unsaved = isTrusted(call, student) ? [] : differences(call, student, schoolClass)
      // The app signs visitors in by itself.
      const hint = member ? signInHint(school, student, lastMember) : ''
      if (!unsaved.length) return new Done((isIn ? '保存成功' : '注册成功，等待班级审核') + hint, view)
      const rest = `${unsaved.join('、')}未更改，请监护人登录后更改`
      // If the student had already joined, there was no application to report, so the unsaved
      // fields become a refusal. Otherwise the application did succeed, and they are added to its
      // message.
      return isIn ? refuse(rest) : new Done(`注册成功，等待班级审核。${rest}`, view)
    },
  },
}

/** Whether the caller is the student, a guardian, or one of the student's teachers. */
function isTrusted({ school, member }: OpenCall, student: Member): boolean {
  // Visitors without an account and guests stop here, before any comparison with the student.
  if (!member || member.guest) return false
  return isSelfOrChild(school, member, student) || teachesStudent(school, student, member)
}

function studentView({ school, member }: OpenCall, student: Member, schoolClass: SchoolClass) {
  const { mem_id, uniquecode, name, background } = student
  return {
    id: mem_id,
    uniquecode,
    name,
    background,
    idcard: fileOf(school, student).idcard,
    status: AT_SCHOOL,
    classmemstatus: placeOf(school, schoolClass, student)?.status ?? NOT_ASKED,
    ...guardianFields(school, student, member),
  }
}

/** Finds a student by ID number, or by the form's `id` (maybe a sibling's) if that student has no ID number yet. */
function knownStudent(call: OpenCall, idcard: string): Member | undefined {
  const { params, school } = call
  const named = memberById(school, whole(params.id))
  const lacksNumber =
    named?.uniquecode.startsWith('stu') && isTrusted(call, named) && !fileOf(school, named).idcard
  // The ID number wins over the form's `id`. If the form was opened from a sibling who has a
  // number, a new number finds nobody, and a new student is created.
  return studentWith(school, 'idcard', idcard) ?? (lacksNumber ? named : undefined)
}

/** Whether the form changes the student's guardians. */
function namesOthers(school: School, student: Member, guardians: (Guardian | undefined)[]): boolean {
  const known = guardianFields(school, student)
  const stored = [known.first_name, known.first_relation, known.first_mobile]
  stored.push(known.second_name, known.second_relation, known.second_mobile)
  // A missing guardian becomes three empty strings, to match empty stored fields. Order counts:
  // swapping the two guardians is a change.
  const typed = guardians.flatMap((one) => [one?.name ?? '', one?.relation ?? '', one?.mobile ?? ''])
  return typed.join() !== stored.join()
}

/** The fields in which the form differs from the student's records. */
function differences({ params, school }: OpenCall, student: Member, schoolClass: SchoolClass): string[] {
  const photo = storedPhoto(school, params.background)
  // If the field was left empty, the app sends the class's own value.
  const months = ['', fileOf(school, student).yearmonth, publicView(school, schoolClass).yearmonth]
  // An empty photo field means no change, so it isn't reported.
  return [
    ...(namesOthers(school, student, typedGuardians(params)) ? ['监护人信息'] : []),
    ...(photo && photo !== student.background ? ['照片'] : []),
    ...(months.includes(text(params.yearmonth)) ? [] : ['入学年月']),
  ]
}

const typedGuardians = ({ name1, relation1, mobile1, name2, relation2, mobile2 }: Fields) =>
  readGuardians([name1, relation1, mobile1], [name2, relation2, mobile2])

function saveStudent(call: OpenCall, schoolClass: SchoolClass): Member {
  const { params, school, member } = call
  const name = text(params.name).trim() || refuse('学生姓名不能为空')
  const idcard = text(params.idcard).toUpperCase()
  if (!isIdcard(idcard)) refuse('身份证号错误')
  // The default is evaluated only if there is no first guardian; the second is optional.
  const [first = refuse('监护人姓名不能为空'), second] = typedGuardians(params)
  const file = { idcard, yearmonth: text(params.yearmonth) }

  const known = knownStudent(call, idcard)
  if (known && !isTrusted(call, known)) {
    if (known.name !== name) refuse(MISMATCH)
    // Anybody who knows name and ID number can apply for a class, but not replace the child's guardians.
    const mobiles = guardiansOf(school, [known]).map(({ mobile }) => mobile)
    // Guardians are compared by mobile number. If A and B are stored, a form with A alone passes,
    // but one with A and C is refused.
    const isChanged = [first, second].some((guardian) => guardian && !mobiles.includes(guardian.mobile))
    if (isChanged && mobiles.length) refuse('该学生已有监护人。监护人请登录后更改，新监护人请由其添加')
    // A teacher of the class accepts the child with this form, and can change the guardians from then on.
    const letsIn = member && isManager(schoolClass, member) && teaches(school, schoolClass, member)
    // The records stay as they are, but `reg` still saves the application for this student. A
    // child without guardians goes on and gets those in the form.
    if (mobiles.length && !letsIn) return known
  }
  // Students can't change their own guardians, as in the list of members.
  const isOwn = known !== undefined && known === member
  if (isOwn && namesOthers(school, known, [first, second])) refuse('学生不能更改监护人，请家长或老师更改')
  // Runs before `addStudent`, so a refusal here leaves no new student behind.
  if (!known) for (const guardian of [first, second]) checkGuardian(call, guardian)
  const student = known ?? addStudent(school, name, schoolClass.school_id, { ...file, studentno: '' })
  if (!isOwn) setGuardians(call, student, first, second)
  // Merged over the stored file, so that fields missing from the form, such as `studentno`,
  // survive.
  school.classTools.students.set(student.uniquecode, { ...fileOf(school, student), ...file })
  Object.assign(student, { name, background: storedPhoto(school, params.background) || student.background })
  return student
}
