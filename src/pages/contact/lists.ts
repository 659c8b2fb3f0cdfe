/** Creates the lists on the contacts tab from the store's groups, contacts and conversations. */
import { avatarsOf, conversationAvatars } from '@/app/chat-open'
import { byRank } from '@/app/contact-groups'
import { guardiansOf, matches } from '@/common/contacts'
import { sort } from '@/lib/arr'
import { empty, toText } from '@/lib/utils'
import type { ContactGroup, ContactMember, MsgListEntry, Open } from '@/store'

/** A receiver of a shared file: a group, conversation or contact. */
export type Target = Open & { avatarArr: string[] }

export interface ListedGroup extends ContactGroup, Target {
  teleList: ContactMember[]
  telenum: number
  /** The members who match the search, unsorted. */
  found: ContactMember[]
}

/** A line on the tab: a section's title, a group or conversation, a contact, or a member of an open group. */
export interface Line {
  key: string
  title?: string
  group?: Target
  contact?: ContactMember & Target
  member?: ContactMember
  /** The group that the member belongs to. */
  of?: ListedGroup
  /** For a guardian: the student, and the relation to them. */
  student?: ContactMember
  relation?: string
}

export interface View {
  search: string
  /** The member code of the signed-in member. */
  own: string
  /** The picture for people who have none. */
  fallback: string
  /** The recent conversations. Only set while the user is choosing receivers for a shared file. */
  recent?: Target[]
}

const MOST_UNFOLDED = 20

export const codeOf = ({ fromid, id }: Open) => toText(fromid || id)
export const nameOf = ({ shortname, username }: Open) => toText(shortname || username)

/** Whether it is the school's group for notices, whose members are never listed. */
export const isStaffGroup = (group: Open) => codeOf(group).endsWith('-teach')

const isRecent = (item: Open, { recent = [] }: View) => recent.some((other) => codeOf(other) === codeOf(item))

/** Whether the member can chat in a group. In a department, only its head and its members can. */
export function mayChat({ fromid, headercode, teleList = [] }: ContactGroup, own: string): boolean {
  if (!own) return false
  return (
    !toText(fromid).startsWith('dep') ||
    headercode === own ||
    teleList.some((member) => member.fromid === own)
  )
}

/**
 * Prepares a group for the list. Its picture doesn't change during a search: a single person's would be misleading
 * beside a button that writes to the whole group. Members are only sorted when they are shown, since a large school has
 * thousands.
 */
function prepare(group: ContactGroup, { search, fallback }: View): ListedGroup {
  const people = group.teleList ?? []
  const isFound = (member: ContactMember) => matches(member, search, true)
  const found = search ? people.filter(isFound) : people
  let members: ContactMember[] | undefined
  const sorted = () => (members ??= inOrder(people))
  const isWholeStaff = isStaffGroup(group)
  return {
    ...group,
    found,
    telenum: isWholeStaff ? people.length : found.length,
    get teleList() {
      return isWholeStaff ? [] : sorted().filter(isFound)
    },
    get avatarArr() {
      return avatarsOf(sorted(), fallback)
    },
  }
}

function inOrder(people: ContactMember[]): ContactMember[] {
  const members = people.map((member) => ({ level: 0, header: 0, duty: 0, dutyheader: 0, ...member }))
  return byRank(members, 'level,header,dutyheader,duty')
}

export function listGroups(groups: ContactGroup[], view: View): ListedGroup[] {
  return groups
    .filter((group) => !view.recent || (mayChat(group, view.own) && !isRecent(group, view)))
    .map((group) => prepare(group, view))
    .filter(({ found }) => found.length > 0)
}

/** Whether a search has so few results that all groups are opened. */
export function isUnfolded(groups: ListedGroup[], { search, recent }: View): boolean {
  const found = new Set(groups.flatMap((group) => group.found.map(codeOf)))
  return !empty(search) && !recent && found.size <= MOST_UNFOLDED
}

/** The lines for a group's members. In a class, each student is followed by the guardians. */
export function membersOf(group: ListedGroup): Line[] {
  return group.teleList.flatMap((member) => [
    { key: `${codeOf(group)}-${member.fromid}`, member, of: group },
    ...guardiansOf(member).map(({ info, relation }) => ({
      key: `${codeOf(group)}-${member.fromid}-${info.fromid}`,
      member: info,
      of: group,
      student: member,
      relation,
    })),
  ])
}

export function sectionsOf(groups: ListedGroup[]) {
  const ofKind = (kind: number) => groups.filter(({ grouptype }) => Number(grouptype) === kind)
  return {
    schoolList: ofKind(5).filter(isStaffGroup),
    dutyList: ofKind(4),
    noticeList: ofKind(5).filter((group) => /-duty$|^\d+$/.test(codeOf(group))),
    departList: ofKind(3),
    classList: sort(ofKind(2), 'grade_id,class_name', 'asc,asc'),
    normalList: ofKind(1),
  }
}

/** The contacts who aren't already listed in a department, class or custom group. */
export function listContacts(
  contacts: ContactMember[],
  groups: ListedGroup[],
  view: View,
): (ContactMember & Target)[] {
  const open = groups.filter((group) => /^(dep|cls|\d+$)/.test(codeOf(group)))
  const grouped = new Set(open.flatMap(({ found }) => found.map(codeOf)))
  return contacts
    .filter(
      (contact) => matches(contact, view.search) && !grouped.has(codeOf(contact)) && !isRecent(contact, view),
    )
    .map((contact) => ({ ...contact, avatarArr: avatarsOf([contact], view.fallback) }))
}

export function listRecent(conversations: MsgListEntry[], search: string, fallback: string): Target[] {
  return conversations
    .filter(({ username }) => empty(search) || toText(username).includes(search.trim()))
    .map((entry) => ({ ...entry, avatarArr: conversationAvatars(entry, fallback) }))
}
