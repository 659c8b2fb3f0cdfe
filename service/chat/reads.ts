import { inGroup, text, whole } from '../core/index.ts'
import type { Fields, Live, Member, School } from '../core/index.ts'
import type { ChatMessage } from './seed.ts'

export const NOTICE = 8
export const MAIL = 9

/** These count as read only when somebody confirms them one by one. */
const CONFIRMED = new Map([
  ['notice', NOTICE],
  ['email', MAIL],
])

/** What others wrote in a conversation that the reader hasn't read. */
function unreadIn(school: School, member: Member, conversation: string): ChatMessage[] {
  const own = member.uniquecode
  const isGroup = inGroup(school, member, conversation)
  return school.chat.messages.filter(({ send, toId, reader }) => {
    const belongs = isGroup ? toId === conversation && send !== own : toId === own && send === conversation
    return belongs && !reader.includes(own)
  })
}

/**
 * Marks what a member read up to a message, or with a `key` the one notice or mail that they confirm, and tells
 * everybody in the conversation. Gives the number of messages marked.
 */
export function markRead(school: School, live: Live, member: Member, params: Fields): number {
  const [id, cid, key] = [text(params.sid), whole(params.cid), text(params.key)]
  const isDone = (message: ChatMessage) =>
    key
      ? message.cid === cid && message.msg === CONFIRMED.get(key)
      : message.cid <= cid && ![...CONFIRMED.values()].includes(message.msg)
  const read = unreadIn(school, member, id).filter(isDone)
  for (const message of read) message.reader.push(member.uniquecode)
  if (!read.length) return 0

  const readernum = key === 'notice' ? read[0]?.reader.length : undefined
  const told = { id, mid: member.uniquecode, cid, readernum, clientid: text(params.clientid) }
  if (inGroup(school, member, id)) live.tellGroup(id, 'chat-notice', told)
  else live.tell([member.uniquecode, id], 'chat-notice', told)
  return read.length
}
