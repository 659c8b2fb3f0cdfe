// Students' files and guardians, for the registration, the import and the member list.
import {
  digest,
  guardiansOf,
  isPassword,
  isStaff,
  memberById,
  memberOf,
  refuse,
  Register,
  text,
  unitOf,
} from '../core/index.ts'
import type { Member, OpenCall, School } from '../core/index.ts'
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

type GuardianInput = [name: unknown, relation: unknown, mobile: unknown]

/** Reads a guardian from the form; undefined if both name and number are empty. */
export function readGuardian(...fields: GuardianInput): Guardian | undefined {
  const [name, relation, mobile] = fields.map((field) => text(field).trim())
  if (!name && !mobile) return undefined
  if (!name) refuse('监护人姓名不能为空')
  if (!MOBILE.test(mobile)) refuse('手机号格式不正确')
  return { name, relation, mobile }
}

export function readGuardians(...inputs: [first: GuardianInput, second: GuardianInput]) {
  const [first, second] = inputs.map((fields) => readGuardian(...fields))
  // A number is an account: with the same one, the second guardian would replace the first.
  if (first && first.mobile === second?.mobile) refuse('两位监护人的手机号不能相同')
  return [first, second]
}

/** Adds people to the school, unless they already belong to one. */
export function takeIn(school: School, people: Member[], { school_id }: Pick<Member, 'school_id'>) {
  const schoolcode = unitOf(school, school_id)?.uniquecode ?? ''
  for (const person of people) if (!person.school_id) Object.assign(person, { school_id, schoolcode })
}

const parentWith = (school: School, mobile: string) =>
  school.members.find((member) => member.uniquecode.startsWith('par') && member.mobile === mobile)

/** As long as a student belongs to no school, whoever registered them may have named anybody as a guardian. */
const mayChange = (student: Member, account: Member) => student.school_id > 0 || !account.school_id

/** Whether a form can correct the name of an account: only that of the student's own guardian. */
const mayRename = (student: Member, account: Member) =>
  [student.firstparent, student.secondparent].includes(account.mem_id) && mayChange(student, account)

const refuseNumber = ({ name }: Member) => refuse(`手机号需${name}本人更改：我的->头像->更换手机号`)

/** Refuses a guardian who isn't who the form says. For a new student, call it before anything is stored. */
export function checkGuardian({ school, member }: OpenCall, guardian?: Guardian, student?: Member) {
  if (!guardian || !member) return
  const { name, mobile } = guardian
  // With another number, parents would get a second account, and lose the child to it.
  if (member.uniquecode.startsWith('par') && name === member.name && mobile !== member.mobile)
    refuseNumber(member)
  // The child would end up with another family. Only staff are told, as others could find out whose number it is.
  const owner = parentWith(school, mobile)
  const isStranger = owner && owner.name !== name && !(student && mayRename(student, owner))
  if (isStranger && isStaff(member) && member.school_id)
    refuse('该手机号已登记在另一位家长名下，请核对姓名和电话')
}

/**
 * The account whose number the form corrects: that of the guardian in the same place, if it has the typed name. The
 * name that was typed before doesn't count, as a mistyped number may have led to a stranger.
 */
function correctedAccount(
  { school }: OpenCall,
  student: Member,
  account?: Member,
  guardian?: Guardian,
): Member | undefined {
  if (!guardian || account?.name !== guardian.name || parentWith(school, guardian.mobile)) return undefined
  if (!mayChange(student, account)) return undefined
  // Their phones sign in with the number, and would be signed out.
  if (!isPassword(school.passwords, account, PARENT_PASSWORD)) refuseNumber(account)
  return account
}

/** The account of a guardian. An existing one keeps its password. */
function accountOf(school: School, student: Member, { name, relation, mobile }: Guardian): number {
  const known = parentWith(school, mobile)
  if (known) {
    if (mayRename(student, known)) known.name = name
    return known.mem_id
  }
  const gender = FEMALE_RELATION.test(relation) ? 2 : 1
  const { school_id, applied_id } = student
  const parent = addMember(school, 'par', { name, gender, mobile, school_id, applied_id })
  school.passwords.set(parent.uniquecode, digest(PARENT_PASSWORD))
  return parent.mem_id
}

/** Stores a student's guardians as typed into the form. Refuses before it changes anything. */
export function setGuardians(call: OpenCall, student: Member, first?: Guardian, second?: Guardian) {
  const { school } = call
  const file = fileOf(school, student)
  const places = [first, second].map((typed, at) => {
    const account = memberById(school, at ? student.secondparent : student.firstparent)
    // The form may show a former number: see `guardianFields`.
    const isSame = !student.school_id && account && typed?.mobile === file.guardians?.[at]?.mobile
    const guardian = typed && { ...typed, mobile: isSame ? account.mobile : typed.mobile }
    checkGuardian(call, guardian, student)
    return { guardian, corrected: correctedAccount(call, student, account, guardian) }
  })
  for (const { guardian, corrected } of places) if (guardian && corrected) corrected.mobile = guardian.mobile
  const [firstparent, secondparent] = places.map(({ guardian }) =>
    guardian ? accountOf(school, student, guardian) : 0,
  )
  const [first_relation, second_relation] = [first?.relation ?? '', second?.relation ?? '']
  Object.assign(student, { firstparent, first_relation, secondparent, second_relation })
  school.classTools.students.set(student.uniquecode, { ...file, guardians: [first, second] })
  if (student.school_id) takeIn(school, guardiansOf(school, [student]), student)
}

/** How guardians get in whose accounts are newer than `lastMember`: nobody knows their initial password. */
export function signInHint(school: School, student: Member, lastMember: number): string {
  const hasNew = guardiansOf(school, [student]).some(({ mem_id }) => mem_id > lastMember)
  return hasNew ? '。新监护人请点“忘记密码”登录' : ''
}

/**
 * The guardians' fields. Until a class accepts the student, others than the viewer are as typed: a number must not
 * reveal its owner.
 */
export function guardianFields(school: School, student: Member, viewer?: Member) {
  const { firstparent, secondparent, first_relation, second_relation, school_id } = student
  const typed = fileOf(school, student).guardians ?? []
  const [first, second] = [firstparent, secondparent].map((id, at) => {
    const account = memberById(school, id)
    return school_id || (account && account === viewer) ? account : typed[at]
  })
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
