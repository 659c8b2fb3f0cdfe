/** The lists of the contact tab, made from the store's groups, contacts and conversations. */
import { avatarsOf, conversationAvatars } from '@/app/chat-open'
import { matches } from '@/common/contacts'
import { sort } from '@/lib/arr'
import { empty, toText } from '@/lib/utils'
import type { ContactGroup, ContactMember, MsgListEntry, Open } from '@/store'

/** Whom a shared file can go to: a group, a conversation or a contact. */
export type Target = Open & { avatarArr: string[] }

export type ListedGroup = ContactGroup & Target & { teleList: ContactMember[]; telenum: number }

export interface View {
  search: string
  /** The viewer's member code. */
  own: string
  /** The picture of people without one. */
  fallback: string
  /** The recent conversations; given while a shared file is pending, and only then. */
  recent?: Target[]
}

export const codeOf = ({ fromid, id }: Open) => toText(fromid || id)
export const nameOf = ({ shortname, username }: Open) => toText(shortname || username)

const isRecent = (item: Open, { recent = [] }: View) => recent.some((other) => codeOf(other) === codeOf(item))

/** Only its head and its members chat in a department. */
export function mayChat({ fromid, headercode, teleList = [] }: ContactGroup, own: string): boolean {
  if (!own) return false
  return (
    !toText(fromid).startsWith('dep') ||
    headercode === own ||
    teleList.some((member) => member.fromid === own)
  )
}

function prepare(group: ContactGroup, { search, fallback }: View): ListedGroup {
  const found = (group.teleList ?? [])
    .filter((member) => matches(member, search, true))
    .map((member) => ({ level: 0, header: 0, duty: 0, dutyheader: 0, ...member }))
  const members = sort(found, 'level,header,dutyheader,duty,role_id', 'desc,desc,desc,desc,asc')
  const teleList = codeOf(group).endsWith('-teach') ? [] : members
  return { ...group, teleList, telenum: members.length, avatarArr: avatarsOf(members, fallback) }
}

export function listGroups(groups: ContactGroup[], view: View): ListedGroup[] {
  return groups
    .filter((group) => !view.recent || (mayChat(group, view.own) && !isRecent(group, view)))
    .map((group) => prepare(group, view))
    .filter(({ telenum }) => telenum > 0)
}

export function sectionsOf(groups: ListedGroup[]) {
  const ofKind = (kind: number) => groups.filter(({ grouptype }) => Number(grouptype) === kind)
  return {
    schoolList: ofKind(5).filter((group) => codeOf(group).endsWith('-teach')),
    dutyList: ofKind(4),
    noticeList: ofKind(5).filter((group) => /-duty$|^\d+$/.test(codeOf(group))),
    departList: ofKind(3),
    classList: sort(ofKind(2), 'grade_id,class_name', 'asc,asc'),
    normalList: ofKind(1),
  }
}

/** The direct contacts, without those who stand under a listed department, class or custom group. */
export function listContacts(
  contacts: ContactMember[],
  groups: ListedGroup[],
  view: View,
): (ContactMember & Target)[] {
  const open = groups.filter((group) => /^(dep|cls|\d+$)/.test(codeOf(group)))
  const grouped = new Set(open.flatMap(({ teleList }) => teleList.map(codeOf)))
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
