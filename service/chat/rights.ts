import {
  calendar,
  childrenOf,
  hasPosition,
  inGroup,
  isStaff,
  list,
  refuse,
  text,
  WEEKDAYS,
} from '../core/index.ts'
import type { Member, School } from '../core/index.ts'
import type { ChatMessage } from './seed.ts'

export const VOICE = 5
export const NOTICE = 8
export const MAIL = 9

/** Positions that may post notices to the whole staff. */
const STAFF_SPEAKERS = [2, 3, 10, 12, 15]

export const isPerson = (id: string) => /^(usr|stu|par)/.test(id)
export const isClass = (id: string) => id.startsWith('cls')

/** Refuses a request in another member's name. */
export function checkCaller(member: Member, code: unknown) {
  if (text(code) !== member.uniquecode) refuse('不能以他人的名义操作')
}

/** The id of a conversation, if the member takes part in it; otherwise a refusal. */
export function ownConversation(school: School, member: Member, sid: unknown): string {
  const id = text(sid)
  return isPerson(id) || inGroup(school, member, id) ? id : refuse('不是该群成员')
}

export function groupOf(school: School, id: string) {
  return [...school.groups, ...school.classes, ...school.departments].find(({ fromid }) => fromid === id)
}

function headsDuty(school: School, member: Member): boolean {
  const roster = school.duty.find(({ unit_id }) => unit_id === member.school_id)
  return list(roster?.[WEEKDAYS[calendar(school.clock.now()).weekday]])[0] === member.uniquecode
}

export function headsGroup(school: School, member: Member, id: string): boolean {
  if (id.endsWith('-teach') && hasPosition(member, ...STAFF_SPEAKERS)) return true
  if (/-(teach|duty)$/.test(id) && headsDuty(school, member)) return true
  return groupOf(school, id)?.headercode === member.uniquecode
}

/** Checks the kind of a message. Apps recognise notices and mails by either the tag or the kind, so both are checked. */
export function checkKind(
  school: School,
  sender: Member,
  to: string,
  { msg, content }: Pick<ChatMessage, 'msg' | 'content'>,
) {
  const mayNotify = (isClass(to) && isStaff(sender)) || headsGroup(school, sender, to)
  const mayMail = isClass(to) && sender.uniquecode.startsWith('par')
  if ((msg === NOTICE || content.startsWith('notice[')) && !mayNotify) refuse('没有发送通知的权限')
  if ((msg === MAIL || content.startsWith('email[')) && !mayMail) refuse('只有家长可以在班级群留言')
}

export function isChildOf(school: School, member: Member, guardianCode: string): boolean {
  const guardian = school.members.find(({ uniquecode }) => uniquecode === guardianCode)
  return Boolean(guardian && childrenOf(school, guardian).includes(member))
}

/**
 * Whether a member can see a message. In a group, mails are only for the writer, their child and the class's teachers.
 */
export function maySee(school: School, member: Member, { msg, send, toId }: ChatMessage): boolean {
  if (msg !== MAIL || send === member.uniquecode) return true
  if (isStaff(member)) return text(school.settings.get(member.uniquecode)?.public) === toId
  return isChildOf(school, member, send)
}
