import { text, whole } from '../core/index.ts'
import type { Call } from '../core/index.ts'
import { isUnread, messagesIn, sideOf, signerCount } from './history.ts'
import { isChildOf, isPerson, MAIL, NOTICE, VOICE } from './rights.ts'
import type { ChatMessage } from './seed.ts'

/** Kinds of messages that only count as read when they are confirmed one by one. */
const CONFIRMED = new Map([
  ['notice', NOTICE],
  ['email', MAIL],
])

/** Moves the position up to which a member has read a conversation, but never back. Returns whether it moved. */
function advance({ school, member }: Call, id: string, cid: number): boolean {
  const side = sideOf(member.uniquecode, id)
  if (cid <= (school.chat.positions.get(side) ?? 0)) return false
  school.chat.positions.set(side, cid)
  return true
}

function tellRead({ live, member, params }: Call, id: string, cid: number, readernum?: number) {
  const told = { id, mid: member.uniquecode, cid, readernum, clientid: text(params.clientid) }
  if (isPerson(id)) live.tell([member.uniquecode, id], 'chat-notice', told)
  else live.tellGroup(id, 'chat-notice', told)
}

function confirm(call: Call, id: string, message: ChatMessage) {
  message.reader.push(call.member.uniquecode)
  advance(call, id, message.cid)
  tellRead(call, id, message.cid, message.msg === NOTICE ? signerCount(call.school, message) : undefined)
}

function confirmOne(call: Call, id: string, cid: number, key: string): number {
  const { school, member } = call
  const message = messagesIn(school, member, id).find(
    (row) => row.cid === cid && row.msg === CONFIRMED.get(key),
  )
  if (!message || message.send === member.uniquecode) return 0
  if (message.msg === MAIL && !isChildOf(school, member, message.send)) return 0
  // Succeed again if the app repeats the request after a lost reply.
  if (!message.reader.includes(member.uniquecode)) confirm(call, id, message)
  return 1
}

function readUpTo(call: Call, id: string, cid: number): number {
  const { school, member } = call
  const passed = messagesIn(school, member, id).filter((message) => message.cid <= cid)
  const isDone = (message: ChatMessage) =>
    message.msg === VOICE ? message.cid === cid : message.msg !== NOTICE && message.msg !== MAIL
  const read = passed.filter((message) => isUnread(message, member.uniquecode) && isDone(message))
  for (const message of read) message.reader.push(member.uniquecode)
  const last = passed.at(-1)?.cid ?? 0
  if (advance(call, id, last) || read.length) tellRead(call, id, last)
  return read.length
}

/**
 * Marks messages as read and notifies the conversation: all up to a message or, with a `key`, the one notice or mail
 * that was confirmed. Voice messages are only marked by their own `cid`. Returns the number of messages marked.
 */
export function markRead(call: Call, id: string): number {
  const [cid, key] = [whole(call.params.cid), text(call.params.key)]
  return key ? confirmOne(call, id, cid, key) : readUpTo(call, id, cid)
}

export function signAllNotices(call: Call, id: string) {
  for (const message of messagesIn(call.school, call.member, id)) {
    if (message.msg === NOTICE && isUnread(message, call.member.uniquecode)) confirm(call, id, message)
  }
}
