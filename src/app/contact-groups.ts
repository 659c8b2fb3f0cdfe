import { sort } from '@/lib/rows'
import { split } from '@/lib/text'
import { empty, toText } from '@/lib/utils'
import { inSteps } from '@/runtime/steps'
import type { ContactBook, ContactGroup, ContactMember, Membership, Open, UserInfo } from '@/store'
import { idOf, isParent, isStaff, isStudent, rows } from './contact-book'

/** The values of `grouptype`. The service may use others for its own groups. */
const FRIENDS = 0
const CUSTOM = 1
const CLASS = 2
const DEPARTMENT = 3

const HEAD_TEACHER = 5
/** Positions that don't belong to the school's staff group. */
const BESIDE_STAFF = ['19', '20', '21']

/** A person, with their role in the group if it is a class or a custom group. */
interface Belonging {
  member: ContactMember
  place?: Membership
}

type People = Map<string, Belonging[]>

/** Creates groups one at a time, as a large school has so many that creating them at once would block the phone. */
type Groups = Generator<ContactGroup, void>

const NONE: Belonging[] = []

function add(people: People, key: string, belonging: Belonging): void {
  const list = people.get(key)
  if (list) list.push(belonging)
  else people.set(key, [belonging])
}

// Sort everybody into groups in one pass, rather than search all people for each department and class.
function byDepartment(members: ContactMember[]): People {
  const people: People = new Map()
  for (const member of members) for (const id of new Set(split(member.depart_id))) add(people, id, { member })
  return people
}

function byPlace(
  members: ContactMember[],
  places: 'classes' | 'groupes',
  key: 'class_id' | 'group_id',
): People {
  const people: People = new Map()
  for (const member of members) {
    for (const place of rows(member[places])) {
      const id = toText(place[key])
      if (people.get(id)?.at(-1)?.member !== member) add(people, id, { member, place })
    }
  }
  return people
}

const heads = ({ fromid }: ContactMember, ...codes: unknown[]) => Boolean(fromid) && codes.includes(fromid)

/** Copies a person's record for use in lists, without their classes and groups. */
function entryOf({ classes: _classes, groupes: _groupes, ...member }: ContactMember): ContactMember {
  return member
}

/**
 * Copies a person's record for a group. Their entry in the group has its own ids, which must not replace the person's.
 */
function memberOf({ member, place }: Belonging, more: Partial<ContactMember>): ContactMember {
  const { id, memid, fromid, uniquecode } = member
  // `Object.assign`, since object spread is 20 times as slow, and a school has thousands of people.
  return Object.assign(entryOf(member), place, { id, memid, fromid, uniquecode }, more)
}

/**
 * Sorts people by these ranks, the highest first, and then by position. Those who have none, such as students, come last.
 */
export function byRank(people: ContactMember[], ranks: string): ContactMember[] {
  const hasPosition = ({ role_id }: ContactMember) => !empty(role_id)
  const placed = sort(people.filter(hasPosition), 'role_id')
  const others = people.filter((member) => !hasPosition(member))
  return sort([...placed, ...others], ranks, ranks.replace(/\w+/g, 'desc'))
}

const withoutPicture = ({ avatar: _avatar, ...group }: Open): Open => group

function* departmentGroups({ departes = [], mems = [] }: ContactBook): Groups {
  const people = byDepartment(mems)
  for (const department of departes.map(withoutPicture)) {
    const staff = (people.get(toText(department.id)) ?? NONE).map(({ member }) => {
      const { duty = 0, dutyheader = 0 } = member
      return memberOf({ member }, { header: Number(heads(member, department.headercode)), duty, dutyheader })
    })
    const teleList = byRank(staff, 'header,dutyheader,duty')
    yield { ...department, show: false, grouptype: DEPARTMENT, teleList }
  }
}

function* classGroups(book: ContactBook, forStaff: boolean): Groups {
  const { classes = [], mems = [], stumem = [], parmem = [] } = book
  const people = byPlace([...mems, ...stumem], 'classes', 'class_id')
  const guardians = new Map(parmem.map((guardian) => [idOf(guardian.memid), guardian]))
  /** Adds a student's guardians, whom staff can see. */
  const familyOf = ({ fromid, firstparent, secondparent }: ContactMember) => {
    const firstinfo = guardians.get(idOf(firstparent))
    const secondinfo = guardians.get(idOf(secondparent))
    return forStaff && isStudent(fromid)
      ? { ...(firstinfo && { firstinfo }), ...(secondinfo && { secondinfo }) }
      : {}
  }
  for (const schoolClass of classes) {
    const { id, headercode, mastercode } = schoolClass
    const members = (people.get(toText(id)) ?? NONE).map((belonging) => {
      const { member, place } = belonging
      const header = heads(member, headercode, mastercode) || Number(place?.role) === HEAD_TEACHER
      return memberOf(belonging, { ...familyOf(member), header: Number(header) })
    })
    const teleList = sort(members, 'header,dutyheader,duty,role', 'desc,desc,desc,asc')
    yield { ...schoolClass, show: false, grouptype: CLASS, teleList }
  }
}

function* serverGroups(book: ContactBook, own: UserInfo): Groups {
  const { groupes = [], mems = [], stumem = [], parmem = [], leaders = [], bureauers = [] } = book
  const schoolcode = toText(own.schoolcode)
  const people = byPlace([...mems, ...stumem, ...parmem], 'groupes', 'group_id')
  const all = (members: ContactMember[]): Belonging[] => members.map((member) => ({ member }))
  const membersOf = (code: string): Belonging[] => {
    if (code.endsWith('-bureau')) return all(code.startsWith(schoolcode) ? leaders : bureauers)
    if (code === `${schoolcode}-teach`) return all(mems.filter((member) => isColleague(member, own)))
    if (code === `${schoolcode}-duty`) return all(mems.filter(({ duty }) => Number(duty) === 1))
    return /^\d+$/.test(code) ? (people.get(code) ?? NONE) : NONE
  }
  for (const group of groupes.map(withoutPicture)) {
    const fromid = toText(group.fromid)
    const members = membersOf(fromid).map((belonging) =>
      memberOf(belonging, { header: Number(heads(belonging.member, group.headercode)) }),
    )
    const teleList = byRank(members, 'level,header,dutyheader,duty')
    const grouptype = Number(group.grouptype) || CUSTOM
    yield { ...group, fromid, show: false, grouptype, teleList }
  }
}

const atSameSchool = (member: ContactMember, own: UserInfo) => idOf(member.school_id) === idOf(own.school_id)

function isColleague(member: ContactMember, own: UserInfo): boolean {
  return atSameSchool(member, own) && !BESIDE_STAFF.includes(toText(member.role_id))
}

function byDuty(members: ContactMember[]): ContactMember[] {
  return byRank(members.map(entryOf), 'dutyheader,duty')
}

function friendGroup({ friendes = [], mems = [], stumem = [], parmem = [] }: ContactBook): ContactGroup {
  const codes = new Set<unknown>(friendes)
  const people = [...parmem, ...stumem, ...mems].filter(({ fromid }) => codes.has(fromid))
  const known = new Map(people.map((member) => [member.fromid, member]))
  const friends = friendes.map((code) => known.get(code)).filter((friend) => friend !== undefined)
  return {
    fromid: 'friendes',
    username: '好友',
    show: false,
    check: false,
    grouptype: FRIENDS,
    teleList: byDuty(friends),
  }
}

function* allGroups(book: ContactBook, own: UserInfo): Groups {
  const forStaff = isStaff(own.uniquecode)
  if (forStaff) yield* departmentGroups(book)
  yield* classGroups(book, forStaff)
  yield* serverGroups(book, own)
  yield friendGroup(book)
}

/** All groups that the member belongs to, except empty ones. */
export async function groupsOf(book: ContactBook, own: UserInfo): Promise<ContactGroup[]> {
  const groups = await inSteps(allGroups(book, own), (group) => group)
  return sort(
    groups.filter(({ teleList }) => teleList?.length),
    'grouptype',
    'desc',
  )
}

/** Separates the school's staff and duty groups, which are listed first, from the others. */
export function splitGroups(groups: ContactGroup[], schoolcode: unknown) {
  const find = (end: string) => groups.find(({ fromid }) => toText(fromid).endsWith(toText(schoolcode) + end))
  const first = [find('-teach'), find('-duty')].filter((group) => group !== undefined)
  const others = groups.filter((group) => !first.includes(group))
  return { first, others: sort(others, 'grouptype', 'desc') }
}

const parentsOf = (pupil: Open) => [idOf(pupil.firstparent), idOf(pupil.secondparent)].filter(Boolean)

/** The people whom a member can contact directly, except those who appear in a department's group. */
export function contactsOf(book: ContactBook, own: UserInfo, groups: ContactGroup[]): ContactMember[] {
  const { mems = [], stumem = [], parmem = [] } = book
  const isOwn = ({ fromid }: ContactMember) => fromid === own.uniquecode
  if (isStaff(own.uniquecode)) {
    const shown = new Set(groups.map(({ id }) => toText(id)))
    return byDuty(mems.filter((member) => atSameSchool(member, own) && !shown.has(toText(member.depart_id))))
  }
  if (isStudent(own.uniquecode)) {
    const guardians = parmem.filter(({ memid }) => parentsOf(own).includes(idOf(memid)))
    const ids = guardians.map(({ id }) => idOf(id))
    const siblings = stumem.filter(
      (pupil) => !isOwn(pupil) && parentsOf(pupil).some((id) => ids.includes(id)),
    )
    return byDuty([...guardians, ...siblings])
  }
  if (isParent(own.uniquecode)) {
    const children = stumem.filter((pupil) => parentsOf(pupil).includes(idOf(own.mem_id)))
    const guardians = new Set(children.flatMap(parentsOf))
    return byDuty(parmem.filter((guardian) => !isOwn(guardian) && guardians.has(idOf(guardian.memid))))
  }
  return []
}
