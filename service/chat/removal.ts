import { DAY, list, MINUTE, refuse, removeRow, text, whole } from '../core/index.ts'
import type { Call } from '../core/index.ts'
import { messagesIn, sideOf } from './history.ts'
import { headsGroup, isPerson } from './rights.ts'

const REVOKE_TIME = { friend: 3 * MINUTE, group: DAY }

function revoke({ params, member, school, live }: Call, id: string) {
  const shown = messagesIn(school, member, id)
  const messages = list(params.cid).map(
    (cid) => shown.find((message) => message.cid === whole(cid)) ?? refuse('消息不存在'),
  )
  if (!messages.length) refuse('消息不存在')
  for (const { send, type, timestamp } of messages) {
    if (send !== member.uniquecode && !headsGroup(school, member, id)) refuse('只能撤回自己的消息')
    if (school.clock.now() - timestamp >= REVOKE_TIME[type]) refuse('已超过可撤回的时间')
  }
  for (const message of messages) removeRow(school.chat.messages, message)
  school.chat.revoked.push(...messages)
  // Makes both sides reload their conversations, including the sender's other devices.
  if (isPerson(id)) live.tell([id, member.uniquecode], 'cmdMessage', 'contact')
  else live.tellGroup(id, 'cmdMessage', 'contact')
}

/** Recalls messages for everybody, or clears or removes a conversation for the caller only. */
export function removeChat(call: Call, id: string) {
  const { params, member, school } = call
  const type = text(params.type)
  if (type === 'msg') return revoke(call, id)
  if (type !== 'msgclear' && type !== 'msglist') refuse('操作类型不正确')
  const last = messagesIn(school, member, id).findLast(({ cid }) => cid <= whole(params.cid))
  const marks = type === 'msgclear' ? school.chat.cleared : school.chat.unlisted
  if (last) marks.set(sideOf(member.uniquecode, id), last.cid)
}
