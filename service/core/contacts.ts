import type { School } from '../school.ts'
import { LEVEL, WEEKDAYS } from '../seed/index.ts'
import type { ChatGroup, Member, Registration, SchoolClass } from '../seed/index.ts'
import { calendar } from './clock.ts'
import { list } from './fields.ts'

const HEAD_OF_SCHOOL = 1

/** The member code of all people who use the app without an account. */
export const GUEST = 'guest'

export function isStaff(member: Member): boolean {
  return member.uniquecode.startsWith('usr')
}

export function memberOf(school: School, uniquecode: string): Member | undefined {
  return school.members.find((member) => member.uniquecode === uniquecode)
}

export const nameOf = (school: School, uniquecode: string) => memberOf(school, uniquecode)?.name ?? ''

export function memberById(school: School, mem_id: number): Member | undefined {
  return school.members.find((member) => member.mem_id === mem_id)
}

/** The member with this account name or code, for seeds and tests. Throws if there is none. */
export function named(school: Pick<School, 'members'>, account: string): Member {
  const member = school.members.find(({ nick, uniquecode }) => nick === account || uniquecode === account)
  if (!member) throw new Error(`No member "${account}"`)
  return member
}

/** Whether a member holds one of these positions. */
export function hasPosition(member: Member, ...positions: number[]): boolean {
  return list(member.role_id).some((position) => positions.includes(Number(position)))
}

const SCHOOL_POSITIONS = [1, 2, 3, 10, 12, 15, 16]
const GRADE_HEAD = 4

/** Whether the member may publish to the whole school, or to a whole grade. */
export const mayAddressSchool = (member: Member) => hasPosition(member, ...SCHOOL_POSITIONS)
export const mayAddressGrade = (member: Member) => mayAddressSchool(member) || hasPosition(member, GRADE_HEAD)

/** A unit's staff, optionally only those in certain positions. Members without a school have no colleagues. */
export function staffOf(school: School, school_id: number, ...positions: number[]): Member[] {
  if (!school_id) return []
  const staff = school.members.filter((member) => isStaff(member) && member.school_id === school_id)
  return positions.length ? staff.filter((member) => hasPosition(member, ...positions)) : staff
}

export function studentsOf(school: School, class_id: number): Member[] {
  return membersOfClass(school, class_id).filter((member) => !isStaff(member))
}

export function teachersOf(school: School, class_id: number): Member[] {
  return membersOfClass(school, class_id).filter(isStaff)
}

function membersOfClass(school: School, id: number): Member[] {
  return school.members.filter(({ classes }) => classes.some(({ class_id }) => class_id === id))
}

function headsSchool(member: Member): boolean {
  return isStaff(member) && !member.level && hasPosition(member, HEAD_OF_SCHOOL)
}

export function childrenOf(school: School, guardian: Member): Member[] {
  // Guests have the id 0, which also stands for a missing guardian.
  if (!guardian.mem_id) return []
  return school.members.filter(
    (member) => member.firstparent === guardian.mem_id || member.secondparent === guardian.mem_id,
  )
}

/** The pending applications of a guardian's children. */
export function registrationsOf(school: School, guardian: Member): Registration[] {
  const codes = childrenOf(school, guardian).map(({ uniquecode }) => uniquecode)
  return school.registrations.filter(({ uniquecode, status }) => status < 0 && codes.includes(uniquecode))
}

export function guardiansOf(school: School, children: Member[]): Member[] {
  const ids = new Set(children.flatMap((child) => [child.firstparent, child.secondparent]))
  return school.members.filter((member) => ids.has(member.mem_id))
}

export const relationOf = (child: Member, { mem_id }: Member) =>
  child.firstparent === mem_id ? child.first_relation : child.second_relation

/** A member's classes. For parents these are their children's, for the head of the school all of them. */
export function classesOf(school: School, member: Member): SchoolClass[] {
  if (headsSchool(member)) return school.classes.filter(({ school_id }) => school_id === member.school_id)
  const people = member.uniquecode.startsWith('par') ? childrenOf(school, member) : [member]
  const ids = new Set(people.flatMap((person) => person.classes.map(({ class_id }) => class_id)))
  return school.classes.filter(({ id }) => ids.has(id))
}

/**
 * The school to which a member's publications belong. For new teachers, it is that of the classes that accepted them.
 */
export function homeSchool(school: School, member: Member): number {
  return member.school_id || (classesOf(school, member).at(0)?.school_id ?? 0)
}

/** Whether a class belongs to another school than the member. They may only publish to it. */
export function isFromOutside(member: Member, { school_id }: { school_id: number }): boolean {
  return isStaff(member) && member.school_id !== school_id
}

function isOnDuty(school: School, member: Member): boolean {
  const roster = school.duty.find(({ unit_id }) => unit_id === member.school_id)
  return list(roster?.[WEEKDAYS[calendar(school.clock.now()).weekday]]).includes(member.uniquecode)
}

/** Whether a person belongs to the chat group with this code. */
export function inGroup(school: School, member: Member, code: string): boolean {
  if (code.startsWith('cls')) return classesOf(school, member).some(({ fromid }) => fromid === code)
  if (code.startsWith('dep')) return isStaff(member) && member.depart_id.split(',').includes(code.slice(3))
  if (member.school_id && code === `${member.schoolcode}-teach`) return isStaff(member)
  if (code === `${member.schoolcode}-duty`) return isOnDuty(school, member)
  if (code.endsWith('-bureau')) return Boolean(member.level) || headsSchool(member)
  return member.groupes.some(({ fromid }) => fromid === code)
}

/** Whether two people can contact each other, as they belong to the same school or work together. */
export function knows(school: School, member: Member, other: Member): boolean {
  // Don't trust people without a school, as anybody can register as a teacher, or register a child.
  if (!member.school_id || !other.school_id) return false
  const people = [member, other]
  if (member.school_id !== other.school_id) return people.every(isStaff) && people.some(({ level }) => level)
  // Families without a class may still belong to the school, for bills and letters, but can't contact other families.
  const isInClass = (person: Member) => classesOf(school, person).length > 0
  return people.some(isStaff) || people.every(isInClass) || isFamily(school, member, other)
}

/** Whether two people are a child and its guardian, siblings, or guardians of the same child. */
function isFamily(school: School, member: Member, other: Member): boolean {
  const guardians = (person: Member) => guardiansOf(school, [person, ...childrenOf(school, person)])
  const known = guardians(other)
  return guardians(member).some((guardian) => known.includes(guardian))
}

function groupsOf(school: School, member: Member): ChatGroup[] {
  return school.groups.filter(({ fromid }) => inGroup(school, member, fromid))
}

/** What others can see of a person. */
export function contactCard(school: School, member: Member) {
  const { mem_id, uniquecode, name, avatar, mobile, gender, school_id, depart_id, role_id, role_name } =
    member
  const departments = school.departments.filter(({ id }) => depart_id.split(',').includes(String(id)))
  const units = [...school.schools, ...school.bureaus]
  return {
    id: mem_id,
    memid: mem_id,
    fromid: uniquecode,
    uniquecode,
    username: name,
    avatar,
    mobile,
    gender,
    school_id,
    school_name: units.find(({ id }) => id === school_id)?.name ?? '',
    depart_id,
    departname: departments.map(({ username }) => username).join(','),
    role_id,
    role_name,
    background: member.background,
    grade_ids: member.grade_ids,
    subject_ids: member.subject_ids,
    duty: 0,
    dutyheader: 0,
    level: member.level ?? 0,
    notes: '',
    classes: member.classes,
    groupes: member.groupes,
    classmemstatus: member.classmemstatus,
    firstparent: member.firstparent,
    first_relation: member.first_relation,
    secondparent: member.secondparent,
    second_relation: member.second_relation,
  }
}

/** A person's contact book, with the people they can contact. */
export function contactBook(school: School, member: Member) {
  const classes = classesOf(school, member)
  const inClasses = (person: Member) =>
    person.classes.some(({ fromid }) => classes.some((c) => c.fromid === fromid))
  const pupils = school.members.filter((person) => person.uniquecode.startsWith('stu') && inClasses(person))
  const taught = pupils.filter((pupil) => !isFromOutside(member, pupil))
  // Teachers from another school find themselves in it, since their own entry contains their classes.
  const staff = school.members.filter(
    (person) => isStaff(person) && (person === member || sameUnit(person, member)),
  )
  const family = familyOf(school, member)
  const cards = (people: Member[]) => people.map((person) => contactCard(school, person))
  const officials = school.members.filter((person) => person.level || headsSchool(person))
  const inBureauGroup = inGroup(school, member, '-bureau')

  return {
    schooles: schoolsOf(school, member),
    departes: school.departments.filter(({ unit_id }) => unit_id === member.school_id),
    classes,
    groupes: groupsOf(school, member),
    mems: cards(isStaff(member) ? staff : staff.filter(inClasses)),
    stumem: isStaff(member)
      ? [...cards(taught), ...cards(pupils.filter((pupil) => !taught.includes(pupil))).map(withoutMobile)]
      : cards([...new Set([...family.children, ...pupils])]).map(withoutMobile),
    parmem: cards(isStaff(member) ? guardiansOf(school, taught) : family.guardians),
    friendes: [] as string[],
    leaders: inBureauGroup && member.level ? cards(officials) : [],
    bureauers: inBureauGroup && !member.level ? cards(officials) : [],
  }
}

function sameUnit(person: Member, member: Member): boolean {
  return Boolean(member.school_id) && person.school_id === member.school_id
}

function withoutMobile<T extends { mobile: string }>(card: T): T {
  return { ...card, mobile: '' }
}

/**
 * A member's family. Anybody can register a child with anybody's phone number. Until a class accepts the child, it
 * can't see its guardians, and if it is refused, they can't see it either.
 */
function familyOf(school: School, member: Member) {
  const isLetIn = ({ school_id }: Member) => school_id > 0
  const isWaiting = ({ uniquecode }: Member) =>
    school.registrations.some((request) => request.uniquecode === uniquecode && request.status < 0)
  const isChild = member.uniquecode.startsWith('stu')
  const guardians = isChild ? guardiansOf(school, [member].filter(isLetIn)) : [member]
  const children = [...new Set(guardians.flatMap((guardian) => childrenOf(school, guardian)))].filter(
    (child) => isLetIn(child) || isWaiting(child),
  )
  return { children, guardians: guardiansOf(school, children.filter(isLetIn)) }
}

/** The member's own unit and the schools of their children. For a bureau, the schools below it follow. */
function schoolsOf(school: School, member: Member) {
  const ids = [member, ...childrenOf(school, member)].map(({ school_id }) => school_id)
  const own = [...school.bureaus, ...school.schools].filter(({ id }) => ids.includes(id))
  if (!member.level) return own
  const below = school.schools.filter(
    ({ bureau }) => member.level === LEVEL.city || bureau === member.school_id,
  )
  return [...own, ...below]
}
