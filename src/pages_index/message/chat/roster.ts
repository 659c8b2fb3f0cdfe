/** The people in a conversation, and who counts when showing who has read or signed a message. */
import { idOf, isStaff, isStudent } from '@/app/contact-book'
import { whole } from '@/app/conversations'
import { isLater, latestId } from '@/app/message-id'
import { sameId } from '@/common/list'
import { split } from '@/lib/str'
import type { ContactGroup, ContactMember } from '@/store'
import { isClassChat } from '../conversation'
import { isMail, isNotice, isVoice, type ChatItem } from './item'

/** The `cid` up to which each member has read, by member code. */
export type Positions = Record<string, string>

export interface MemberRow {
  fromid: string
  username: string
  mobile: string
  header: number
  /** The member's code, followed by those of a student's guardians. */
  family: string[]
}

export type ReaderRow = MemberRow & { read: boolean }

function rowOf(member: ContactMember, parmem: ContactMember[]): MemberRow {
  const { fromid = '', username = '', mobile = '', header = 0 } = member
  // For others than staff, the class doesn't contain the guardians' records, but a family's contact book has its own.
  const guardian = (info: ContactMember | undefined, id: unknown) =>
    info ?? (idOf(id) ? parmem.find(({ memid }) => sameId(memid, id)) : undefined)
  const guardians = [
    guardian(member.firstinfo, member.firstparent),
    guardian(member.secondinfo, member.secondparent),
  ]
  return {
    fromid,
    username,
    mobile,
    header,
    family: [fromid, ...guardians.flatMap((info) => info?.fromid ?? [])],
  }
}

const hasReached = (position = '', { cid }: ChatItem) => cid !== '' && !isLater(cid, position)

export class Roster {
  readonly isClass: boolean
  readonly groupMems: MemberRow[]
  /** The people who have to sign a notice. */
  readonly groupMem: MemberRow[]
  /** The people whose reading is shown to the member. */
  readonly readMem: MemberRow[]
  readonly getReadTotal: number
  readonly getNoticeTotal: number

  constructor(
    readonly own: string,
    readonly to: { id: string; type: string },
    group: ContactGroup = {},
    parmem: ContactMember[] = [],
  ) {
    this.isClass = isClassChat(to.id)
    this.groupMems = (group.teleList ?? []).map((member) => rowOf(member, parmem))
    const others = this.groupMems.filter(({ fromid }) => fromid !== own)
    this.groupMem = this.isClass ? this.groupMems.filter(({ fromid }) => isStudent(fromid)) : others
    const isFamilyView = this.isClass && !isStaff(own)
    this.readMem = isFamilyView
      ? others.filter(({ fromid, family }) => isStaff(fromid) || family.includes(own))
      : this.groupMem
    // Only count people in the list, or no message would ever be read by all.
    this.getReadTotal = to.type === 'group' ? this.readMem.length : 1
    this.getNoticeTotal = isFamilyView ? whole(group.stunum) : this.groupMem.length
  }

  /** The members whose read positions have to be loaded. */
  get groupCodes(): string[] {
    if (this.to.type !== 'group') return [this.own, this.to.id]
    const isAsked = ({ fromid, family }: MemberRow) =>
      isStaff(this.own) ? isStudent(fromid) : isStaff(fromid) || family.includes(this.own)
    return this.groupMems.filter((row) => !this.isClass || isAsked(row)).flatMap(({ family }) => family)
  }

  /** How far everybody has read. For staff, a student counts with the family member who has read furthest. */
  getReaderes(readids: Positions): Positions {
    if (!this.isClass) return readids
    if (isStaff(this.own)) {
      const furthest = (family: string[]) => latestId(family.map((code) => readids[code] ?? ''))
      return Object.fromEntries(this.groupMem.map(({ fromid, family }) => [fromid, furthest(family)]))
    }
    const relatives = this.groupMem.flatMap(({ family }) => (family.includes(this.own) ? family : []))
    const isShown = (code: string) => code !== this.own && (isStaff(code) || relatives.includes(code))
    return Object.fromEntries(Object.entries(readids).filter(([code]) => isShown(code)))
  }

  readers(readeres: Positions, item: ChatItem): ReaderRow[] {
    return this.readMem.map((row) => ({ ...row, read: hasReached(readeres[row.fromid], item) }))
  }

  getReadnums(readeres: Positions, item: ChatItem): number {
    const codes = this.readMem.length ? this.readMem.map(({ fromid }) => fromid) : Object.keys(readeres)
    const readers = codes.filter((code) => code !== this.own && hasReached(readeres[code], item))
    return Math.min(readers.length, this.getReadTotal)
  }

  /** The people who have signed, heads first. A guardian signs for the child. */
  signers(reader: string): ReaderRow[] {
    const codes = split(reader)
    return this.groupMem
      .filter(({ fromid }) => fromid !== this.own)
      .map((row) => ({ ...row, read: row.family.some((code) => codes.includes(code)) }))
      .sort((a, b) => b.header - a.header)
  }

  /** How many people have read a message. Only staff know all families, so for others, the service's number is used. */
  getReadernums({ reader, readernum, send }: ChatItem): number {
    if (!isStaff(this.own)) return Math.min(readernum, this.getNoticeTotal)
    const codes = split(reader)
    const signers = (this.isClass ? this.groupMem : this.groupMems).filter(
      ({ fromid, family }) => fromid !== send && family.some((code) => codes.includes(code)),
    )
    return Math.min(signers.length, this.getNoticeTotal)
  }
}

/** The newest message that needs neither confirming nor playing; '' if there is none. */
export function readPosition(items: ChatItem[]): string {
  const waits = (item: ChatItem) => !item.read && (isNotice(item) || isMail(item) || isVoice(item))
  return items.findLast((item) => item.cid && !waits(item))?.cid ?? ''
}
