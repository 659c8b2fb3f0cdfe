/** Who is in a conversation, and whose reading and signing counts for the viewer. */
import { idOf, isStaff, isStudent } from '@/app/contact-book'
import { whole } from '@/app/conversations'
import { isLater, latestId } from '@/app/message-id'
import { sameId } from '@/common/list'
import { split } from '@/lib/str'
import type { ContactGroup, ContactMember } from '@/store'
import { isClassChat } from '../conversation'
import { isMail, isNotice, isVoice, type ChatItem } from './item'

/** The `cid` that each member has read up to, by member code. */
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
  // Only staff get the guardians' records with the class; a family finds its own in the address book.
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
  /** Those who are to sign a notice. */
  readonly groupMem: MemberRow[]
  /** Those whose reading the viewer is shown. */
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
    // Those on the list, or an own message would never count as read by all.
    this.getReadTotal = to.type === 'group' ? this.readMem.length : 1
    this.getNoticeTotal = isFamilyView ? whole(group.stunum) : this.groupMem.length
  }

  /** Whose read positions the history is asked for. */
  get groupCodes(): string[] {
    if (this.to.type !== 'group') return [this.own, this.to.id]
    const isAsked = ({ fromid, family }: MemberRow) =>
      isStaff(this.own) ? isStudent(fromid) : isStaff(fromid) || family.includes(this.own)
    return this.groupMems.filter((row) => !this.isClass || isAsked(row)).flatMap(({ family }) => family)
  }

  /** For staff a student has read as far as the furthest of the family; a family sees staff and itself. */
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

  /** Heads first. A guardian signs for the child. */
  signers(reader: string): ReaderRow[] {
    const codes = split(reader)
    return this.groupMem
      .filter(({ fromid }) => fromid !== this.own)
      .map((row) => ({ ...row, read: row.family.some((code) => codes.includes(code)) }))
      .sort((a, b) => b.header - a.header)
  }

  /** Only staff know all families of a class, so everybody else goes by the service's count. */
  getReadernums({ reader, readernum, send }: ChatItem): number {
    if (!isStaff(this.own)) return Math.min(readernum, this.getNoticeTotal)
    const codes = split(reader)
    const signers = (this.isClass ? this.groupMem : this.groupMems).filter(
      ({ fromid, family }) => fromid !== send && family.some((code) => codes.includes(code)),
    )
    return Math.min(signers.length, this.getNoticeTotal)
  }
}

/** The newest stored message that needs no confirming or playing; '' without one. */
export function readPosition(items: ChatItem[]): string {
  const waits = (item: ChatItem) => !item.read && (isNotice(item) || isMail(item) || isVoice(item))
  return items.findLast((item) => item.cid && !waits(item))?.cid ?? ''
}
