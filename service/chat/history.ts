import { guardiansOf, memberOf, passes, studentsOf, text, whole } from '../core/index.ts'
import type { Fields, Member, School } from '../core/index.ts'
import { isClass, isPerson, MAIL, maySee, NOTICE, VOICE } from './rights.ts'
import type { ChatMessage } from './seed.ts'

const PAGE_SIZE = 15

const KINDS = new Map([
  ['image', { msg: 2, tag: 'img[' }],
  ['audio', { msg: 3, tag: 'audio[' }],
  ['video', { msg: 4, tag: 'video[' }],
  ['voice', { msg: VOICE, tag: 'voice(' }],
  ['file', { msg: 6, tag: 'file(' }],
  ['notice', { msg: NOTICE, tag: 'notice[' }],
  ['email', { msg: MAIL, tag: 'email[' }],
])

/** Identifies a conversation as one member sees it. */
export const sideOf = (code: string, id: string) => `${code}/${id}`

/** The id of a conversation: the group's, or the other person's. */
export const conversationOf = ({ type, send, toId }: ChatMessage, own: string) =>
  type === 'friend' && toId === own ? send : toId

/** The messages that a member sees in a conversation, oldest first. */
export function messagesIn(school: School, member: Member, id: string): ChatMessage[] {
  const own = member.uniquecode
  const cleared = school.chat.cleared.get(sideOf(own, id)) ?? 0
  return school.chat.messages.filter((message) => {
    const isParty = !isPerson(id) || message.send === own || message.toId === own
    return (
      isParty &&
      conversationOf(message, own) === id &&
      message.cid > cleared &&
      maySee(school, member, message)
    )
  })
}

/** Whether a message is unread. A mail only has to be confirmed by the child, which counts for everybody. */
export function isUnread({ send, msg, reader }: ChatMessage, own: string): boolean {
  return send !== own && (msg === MAIL ? !reader.length : !reader.includes(own))
}

/** How many people have signed a notice. In a class, each student counts once, whether they or a guardian signed. */
export function signerCount(school: School, { toId, reader }: ChatMessage): number {
  const schoolClass = isClass(toId) && school.classes.find(({ fromid }) => fromid === toId)
  if (!schoolClass) return reader.length
  const hasSigned = (student: Member) =>
    [student, ...guardiansOf(school, [student])].some(({ uniquecode }) => reader.includes(uniquecode))
  return studentsOf(school, schoolClass.id).filter(hasSigned).length
}

function passesFlag(message: ChatMessage, flag: string, own: string): boolean {
  if (flag === 'noread') return isUnread(message, own)
  const kind = KINDS.get(flag)
  return !kind || message.msg === kind.msg || message.content.startsWith(kind.tag)
}

function rowOf(school: School, message: ChatMessage, id: string, own: string) {
  const { send, msg, reader } = message
  return {
    ...message,
    id,
    fromid: send,
    avatar: memberOf(school, send)?.avatar ?? '',
    mine: send === own,
    read: !isUnread(message, own),
    reader: msg === NOTICE || msg === MAIL ? reader.join() : '',
    readernum: msg === NOTICE ? signerCount(school, message) : 0,
  }
}

function positionsIn(school: School, own: string, id: string, mems: unknown): Record<string, number> {
  const sides = isPerson(id)
    ? [
        [own, id],
        [id, own],
      ]
    : school.members.map(({ uniquecode }) => [uniquecode, id])
  return Object.fromEntries(
    sides.flatMap(([code, other]) => {
      const position = school.chat.positions.get(sideOf(code, other))
      return position && passes(mems, code) ? [[code, position]] : []
    }),
  )
}

/** The newest messages before `startid`. `page` is ignored, since the app may have increased it too far. */
export function historyPage(school: School, member: Member, id: string, params: Fields) {
  const own = member.uniquecode
  const all = messagesIn(school, member, id)
  const before = whole(params.startid) || Infinity
  const found = all.filter((message) => message.cid < before && passesFlag(message, text(params.flag), own))
  const page = found.slice(-Math.max(whole(params.limit, PAGE_SIZE), 1))
  const position = school.chat.positions.get(sideOf(own, id)) ?? 0
  return {
    rows: page.map((message) => rowOf(school, message, id, own)),
    readids: positionsIn(school, own, id, params.mems),
    chatmore: found.length > page.length,
    newnum: all.filter((message) => message.cid > position && isUnread(message, own)).length,
  }
}
