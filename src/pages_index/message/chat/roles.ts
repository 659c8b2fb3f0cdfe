import { idOf, isParent, isStaff } from '@/app/contact-book'
import { sameId } from '@/common/list'
import { hasPosition } from '@/common/rights'
import { empty, toText } from '@/lib/utils'
import type { ContactGroup, UserInfo } from '@/store'
import { isClassChat } from '../conversation'

/** Positions that may post notices to the whole staff. */
const STAFF_SPEAKERS = [2, 3, 10, 12, 15]

export function headsGroup(user: UserInfo, { headercode, header }: ContactGroup): boolean {
  return isStaff(user.uniquecode) && (headercode === user.uniquecode || sameId(idOf(header), user.mem_id))
}

/** What the member can send in a conversation. */
export function rolesIn(user: UserInfo, to: { id: string; type: string }, group: ContactGroup = {}) {
  const isSchools = (end: string) => to.type === 'group' && to.id.endsWith(toText(user.schoolcode) + end)
  const isStaffGroup = isSchools('-teach')
  const headerFlag =
    (isStaffGroup && hasPosition(STAFF_SPEAKERS, user)) ||
    ((isStaffGroup || isSchools('-duty')) && !empty(user.dutyheader)) ||
    headsGroup(user, group)
  return {
    headerFlag,
    subheaderFlag:
      (isClassChat(to.id) && isStaff(user.uniquecode)) || (isStaffGroup && !empty(user.school_notice)),
    getNoteFlag: isClassChat(to.id) && isParent(user.uniquecode),
    /** Whether all of this member's messages here are notices by default. */
    locksNotice: isStaffGroup && headerFlag,
  }
}

/** A member's name in a conversation. In a class, guardians are named after their child: "陆嘉树(陆子墨爸爸)". */
export function speakerName(name: string, user: UserInfo, { fromid, teleList }: ContactGroup = {}): string {
  if (!isClassChat(fromid) || !isParent(user.uniquecode)) return name
  const isGuardian = (parent: unknown) => sameId(parent, user.mem_id)
  const child = teleList?.find((member) => [member.firstparent, member.secondparent].some(isGuardian))
  if (!child) return name
  const relation = isGuardian(child.firstparent) ? child.first_relation : child.second_relation
  const suffix = `(${toText(child.username)}${toText(relation)})`
  return name.endsWith(suffix) ? name : name + suffix
}
