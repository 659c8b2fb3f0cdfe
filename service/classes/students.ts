// Students' files and guardians, for the registration, the import and the member list.
import { digest, guardiansOf, memberById, memberOf, refuse, Register, text, unitOf } from '../core/index.ts'
import type { Member, School } from '../core/index.ts'
import type { Guardian, StudentFile } from './tables.ts'

/** The initial password of parents' accounts that were created by a registration. */
export const PARENT_PASSWORD = '246813'

const MOBILE = /^1[1-9]\d{9}$/
const FEMALE_RELATION = /[妈母奶婆姥姐姑姨]/

/** Adds the check digit to the first 17 digits of an ID number (ISO 7064 MOD 11-2). */
export function withCheckDigit(digits: string): string {
  const rest = [...digits].reduce((sum, digit) => ((sum + Number(digit)) * 2) % 11, 0)
  return digits + '10X98765432'[rest]
}

export const isIdcard = (value: string) =>
  /^\d{17}[\dX]$/.test(value) && withCheckDigit(value.slice(0, 17)) === value

export function fileOf(school: School, { uniquecode }: Member): StudentFile {
  return school.classTools.students.get(uniquecode) ?? { idcard: '', studentno: '', yearmonth: '' }
}

export function studentWith(
  school: School,
  field: 'idcard' | 'studentno',
  value: string,
): Member | undefined {
  const [code = ''] = [...school.classTools.students].find(([, file]) => value && file[field] === value) ?? []
  return memberOf(school, code)
}

function addMember(
  school: School,
  kind: 'stu' | 'par',
  person: Partial<Member> & Pick<Member, 'name' | 'gender'>,
) {
  const now = school.clock.now()
  return new Register(school, now, school.members).add(kind, { initials: '', create_time: now, ...person })
}

/**
 * Creates a student. Neither the student nor new guardians belong to a school until a class accepts them, see `takeIn`.
 */
export function addStudent(school: School, name: string, applied_id: number, file: StudentFile): Member {
  const gender = Number(file.idcard[16]) % 2 === 0 ? 2 : 1
  const student = addMember(school, 'stu', { name, gender, school_id: 0, applied_id, background: '' })
  school.classTools.students.set(student.uniquecode, file)
  return student
}

/** Reads a guardian from the form; undefined if both name and number are empty. */
export function readGuardian(
  ...fields: [name: unknown, relation: unknown, mobile: unknown]
): Guardian | undefined {
  const [name, relation, mobile] = fields.map((field) => text(field).trim())
  if (!name && !mobile) return undefined
  if (!name) refuse('监护人姓名不能为空')
  if (!MOBILE.test(mobile)) refuse('手机号格式不正确')
  return { name, relation, mobile }
}

/** Adds people to the school, unless they already belong to one. */
export function takeIn(school: School, people: Member[], { school_id }: Pick<Member, 'school_id'>) {
  const schoolcode = unitOf(school, school_id)?.uniquecode ?? ''
  for (const person of people) if (!person.school_id) Object.assign(person, { school_id, schoolcode })
}

/**
 * The account of a guardian. An existing one keeps its password, and only the student's own guardians can be renamed.
 */
function accountOf(school: School, student: Member, { name, relation, mobile }: Guardian): number {
  const known = school.members.find(
    (member) => member.uniquecode.startsWith('par') && member.mobile === mobile,
  )
  if (known) {
    const isGuardian = [student.firstparent, student.secondparent].includes(known.mem_id)
    // As long as the student belongs to no school, whoever registered them may have named anybody as a guardian.
    if (isGuardian && (student.school_id || !known.school_id)) known.name = name
    return known.mem_id
  }
  const gender = FEMALE_RELATION.test(relation) ? 2 : 1
  const { school_id, applied_id } = student
  const parent = addMember(school, 'par', { name, gender, mobile, school_id, applied_id })
  school.passwords.set(parent.uniquecode, digest(PARENT_PASSWORD))
  return parent.mem_id
}

export function setGuardians(school: School, student: Member, first?: Guardian, second?: Guardian) {
  Object.assign(student, {
    firstparent: first ? accountOf(school, student, first) : 0,
    first_relation: first?.relation ?? '',
    secondparent: second ? accountOf(school, student, second) : 0,
    second_relation: second?.relation ?? '',
  })
  const { students } = school.classTools
  students.set(student.uniquecode, { ...fileOf(school, student), guardians: [first, second] })
  if (student.school_id) takeIn(school, guardiansOf(school, [student]), student)
}

/** The guardians' fields. Until a class accepts the student, they are as typed: a number must not reveal its owner. */
export function guardianFields(school: School, student: Member) {
  const { firstparent, secondparent, first_relation, second_relation, school_id } = student
  const accounts = [firstparent, secondparent].map((id) => memberById(school, id))
  const [first, second] = school_id ? accounts : (fileOf(school, student).guardians ?? [])
  return {
    first_relation,
    first_name: first?.name ?? '',
    first_mobile: first?.mobile ?? '',
    second_relation,
    second_name: second?.name ?? '',
    second_mobile: second?.mobile ?? '',
  }
}

/** The address if it is an uploaded file, otherwise ''. */
export const storedPhoto = (school: School, address: unknown) =>
  school.files.has(text(address)) ? text(address) : ''
