import { idOf, isParent, isStaff, isStudent, rows } from './contact-book'
import { sort } from '@/lib/rows'
import { split } from '@/lib/text'
import { empty, toText } from '@/lib/utils'
import type { ContactBook, ContactGroup, ContactMember, Loose, Membership, Open, UserInfo } from '@/store'

export interface OwnClass extends ContactGroup {
  classname: string
  /** The head teacher's name. */
  headername?: string
  school_id?: Loose
  grade_id?: Loose
  class_name?: string
  /** The password with which the class signs in on a terminal. */
  tmppwd?: Loose
}

/** A child in one of its classes. A child in two classes has two entries. */
export interface ChildEntry {
  fromid?: string
  uniquecode?: string
  username?: string
  school_id?: Loose
  /** -1 means that the school hasn't accepted the child yet. */
  classmemstatus?: Loose
  classes?: Partial<OwnClass>
}

const COPY_READER = 8
export const PENDING = -1

const same = (a: unknown, b: unknown) => idOf(a) !== '' && idOf(a) === idOf(b)

function hasGuardian({ firstparent, secondparent }: ContactMember, ...ids: unknown[]): boolean {
  return ids.some((id) => same(firstparent, id) || same(secondparent, id))
}

/** A parent's own children. Their contact book also contains classmates. */
export function childrenOf({ stumem }: ContactBook, { mem_id }: UserInfo = {}): ContactMember[] {
  return rows(stumem).filter((pupil) => hasGuardian(pupil, mem_id))
}

/** The people through whom the member belongs to classes: the member, or a parent's children. */
function classPeople(book: ContactBook, { uniquecode, mem_id }: UserInfo): ContactMember[] {
  if (isParent(uniquecode)) return childrenOf(book, { mem_id })
  return rows(isStudent(uniquecode) ? book.stumem : book.mems).filter(({ fromid }) => fromid === uniquecode)
}

/** The classes that the member attends or teaches, or that their children attend. */
export function classesOf(book: ContactBook, own: UserInfo): OwnClass[] {
  const memberships = classPeople(book, own).flatMap(({ classes }) => rows(classes))
  const ids = new Set(memberships.map(({ class_id }) => idOf(class_id)))
  const staff = new Map(rows(book.mems).map(({ fromid, username }) => [fromid, username]))
  const classes = rows(book.classes)
    .filter(({ id }) => !empty(id) && ids.has(idOf(id)))
    .map((entry): OwnClass => {
      const headername = empty(entry.mastercode) ? undefined : staff.get(entry.headercode)
      const names = { classname: toText(entry.username), uniquecode: entry.fromid }
      return { ...entry, ...names, ...(headername && { headername }) }
    })
  return sort(classes, 'grade_id,class_name')
}

/** The position of the class to select: the first of `before` that still exists, or the one that the member heads. */
export function pickClass(classes: OwnClass[], before: Open[], { uniquecode }: UserInfo): number {
  const known = before.map(({ id }) => classes.findIndex((entry) => same(entry.id, id))).find((at) => at >= 0)
  if (known !== undefined) return known
  return Math.max(
    0,
    classes.findIndex(({ headercode }) => !empty(headercode) && headercode === uniquecode),
  )
}

type Department = NonNullable<ContactBook['departes']>[number] & { departname?: string; headername?: string }

function withHeader(department: Department, staff: ContactMember[]): Department {
  const head = staff.find(({ memid }) => same(memid, department.header))
  return {
    ...department,
    departname: toText(department.shortname || department.username),
    uniquecode: department.fromid,
    ...(head && { headercode: head.fromid, headername: head.username }),
  }
}

/** The departments to show: for staff their own, for families all of them. */
export function departmentsOf({ departes, mems }: ContactBook, own: UserInfo): Department[] {
  const ids = split(own.depart_id)
  return rows(departes)
    .filter(({ id }) => !isStaff(own.uniquecode) || ids.includes(idOf(id)))
    .map((department) => withHeader(department, rows(mems)))
}

/** The division that the member's department belongs to, directly below the top department. */
export function divisionOf({ departes }: ContactBook, { depart_id }: UserInfo): string {
  let name = ''
  const passed = new Set<string>()
  for (let id = idOf(depart_id); Number(id) > 0 && !passed.has(id);) {
    passed.add(id)
    const department = rows(departes).find((entry) => same(entry.id, id))
    if (!department || !(Number(department.pid) > 0)) break
    name = toText(department.username)
    id = idOf(department.pid)
  }
  return name
}

/** A student's guardians and siblings. */
export function familyOfStudent({ parmem, stumem }: ContactBook, own: UserInfo) {
  const parent = rows(parmem).filter(
    ({ memid }) => same(memid, own.firstparent) || same(memid, own.secondparent),
  )
  const ids = parent.map(({ id }) => id)
  const child = rows(stumem).filter((pupil) => pupil.fromid !== own.uniquecode && hasGuardian(pupil, ...ids))
  return { parent, child }
}

/** A child's class, with the details of the class. */
function inClass(membership: Membership, classes: OwnClass[]): Partial<OwnClass> {
  const known = classes.find(({ id }) => same(id, membership.class_id))
  const joined = { ...known, ...membership }
  return classes.length ? { ...joined, classname: toText(joined.username || joined.classname) } : joined
}

function entriesOf(pupil: ContactMember, regs: Open[], known: OwnClass[]): ChildEntry[] {
  const { classes: memberships, ...child } = pupil
  const registration = regs.find(({ uniquecode }) => !empty(uniquecode) && uniquecode === pupil.uniquecode)
  const entries: ChildEntry[] = rows(memberships).map((place) => ({
    ...child,
    classes: inClass(place, known),
  }))
  if (!registration) return entries
  // A child without a class, as the school hasn't accepted the registration yet.
  const waiting = { username: toText(registration.name), classmemstatus: PENDING, classes: { classid: '' } }
  return [...entries, { ...child, ...waiting }]
}

/** A parent's children, with an entry for each class, and their other guardians. */
export function familyOfParent(
  { parmem, stumem }: ContactBook,
  own: UserInfo,
  regs: Open[],
  classes: OwnClass[],
) {
  const pupils = childrenOf({ stumem }, own)
  const child = pupils.flatMap((pupil) => entriesOf(pupil, regs, classes))
  const parent = rows(parmem).filter(
    ({ fromid, memid }) => fromid !== own.uniquecode && pupils.some((pupil) => hasGuardian(pupil, memid)),
  )
  return { parent, child }
}

/** The child to select: the same one, if possible in the same class, or one at the selected school. */
export function pickChild(
  children: ChildEntry[],
  before: ChildEntry,
  school_id: unknown,
): ChildEntry | undefined {
  return (
    children.find(
      ({ fromid, classes }) => same(fromid, before.fromid) && same(classes?.id, before.classes?.id),
    ) ??
    // A child that changes classes must not give way to a sibling, for whom an open form would then be sent.
    children.find(({ fromid }) => same(fromid, before.fromid)) ??
    children.find((child) => same(child.school_id, school_id)) ??
    children[0]
  )
}

/** A child's name for lists, with its class or state. */
export function childName({ username, classes, classmemstatus }: ChildEntry): string {
  if (!username) return ''
  const name = [classes?.classname, username].filter(Boolean).join(' ')
  return Number(classmemstatus) === PENDING ? `${name}(待审核)` : name
}

interface LeaveFacts {
  own: UserInfo
  /** The people who receive copies of leaves. */
  sender?: Open[]
  classes?: Open[]
  /** All departments of the unit. */
  departments?: Department[]
}

/** The member's rights for leaves: "leave" or "ccer", and "approver" for heads of a class or department. */
export function leaveRoles({ own, sender, classes, departments }: LeaveFacts): string {
  const { uniquecode, mem_id, role_id } = own
  const readsCopies = Number(role_id) === COPY_READER || rows(sender).some(({ id }) => same(id, mem_id))
  const lists = (ids: unknown, id: unknown) => !empty(id) && split(ids).includes(toText(id))
  const heads =
    rows(classes).some(({ headercode }) => lists(headercode, uniquecode)) ||
    rows(departments).some(({ headercode, header }) => lists(headercode, uniquecode) || lists(header, mem_id))
  return [readsCopies ? 'ccer' : 'leave', ...(heads ? ['approver'] : [])].join()
}
