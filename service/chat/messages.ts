/*
 * Stores chat messages, passes them on live and builds the list of conversations. A post is read
 * and checked, compared by uuid with what the sender has already sent, and only then filed; the
 * result goes to the sender's devices and the receivers. The list is computed at each request from
 * the stored messages and from the member's own marks for read, cleared and unlisted, so storing a
 * message is enough to update it.
 */
import {
  childrenOf,
  contactCard,
  inGroup,
  knows,
  memberOf,
  nextId,
  record,
  refuse,
  relationOf,
  text,
  whole,
} from '../core/index.ts'
import type { Fields, Live, Member, School } from '../core/index.ts'
import type { Connection } from '../core/live.ts'
import type { ChatMessage } from './seed.ts'
import { conversationOf, isUnread, messagesIn, sideOf } from './history.ts'
import { checkKind, groupOf, isPerson, MAIL, maySee, NOTICE, VOICE } from './rights.ts'

const MAX_CONTENT = 20000
const MAX_UUID = 64

/**
 * Stores a message and sends it to everybody concerned, including the sender's other devices. If the app isn't sure
 * whether a message has arrived, it sends it again; the repetition is only echoed.
 */
export function postChat(school: School, live: Live, sender: Member, data: Fields, from?: Connection) {
  const { mine, to } = readMessage(sender, data)
  // Without a uuid, nothing counts as a repetition, and the same text is filed each time.
  const isSame = ({ uuid, send, toId }: ChatMessage) =>
    uuid !== '' && uuid === mine.uuid && send === sender.uniquecode && toId === to
  // Recalled messages are searched too; otherwise, sending one again would file it anew.
  const revoked = school.chat.revoked.find(isSame)
  const known = revoked ?? school.chat.messages.findLast(isSame)
  // A known message skips fileMessage and its checks, so it is echoed even if the sender has since
  // left the group.
  const message = known ?? fileMessage(school, sender, to, mine)
  const view = {
    ...message,
    id: sender.uniquecode,
    fromid: sender.uniquecode,
    avatar: sender.avatar,
    system: false,
  }
  const echo = { ...view, mine: true }
  if (known) {
    if (from) live.reply(from, 'chat', echo)
    // Makes the device reload the conversation, as it doesn't know yet that the message was recalled.
    if (from && revoked) live.reply(from, 'cmdMessage', 'contact')
    return message
  }
  live.tell([sender.uniquecode], 'chat', echo, from)
  const received = { ...view, mine: false }
  // A mail goes just to those in the group who may see it; tellGroup isn't used for it, as it
  // isn't given that restriction.
  if (message.type === 'friend') live.tell([to], 'chat', received, from)
  else if (message.msg === MAIL) live.tell(mailReceivers(school, message), 'chat', received, from)
  else live.tellGroup(to, 'chat', received, sender, from)
  return message
}

/**
 * Leaves out the sender, who has been told already, with mine set to true.
 */
function mailReceivers(school: School, mail: ChatMessage): string[] {
  return school.members
    .filter((member) => maySee(school, member, mail) && inGroup(school, member, mail.toId))
    .map(({ uniquecode }) => uniquecode)
    .filter((code) => code !== mail.send)
}

type Draft = Pick<ChatMessage, 'uuid' | 'content' | 'msg'>

function readMessage(sender: Member, data: Fields): { mine: Draft; to: string } {
  const mine = record(data.mine)
  const to = text(record(data.to).id)
  const content = text(mine.content)
  if (text(mine.id) !== sender.uniquecode) refuse('发送人不是当前登录用户')
  if (!content || content.length > MAX_CONTENT) refuse('消息为空或过长')
  // The uuid is cut before it is compared and stored, so a longer one still matches itself when it
  // is repeated.
  return { mine: { uuid: text(mine.uuid).slice(0, MAX_UUID), content, msg: whole(mine.msg, 1) }, to }
}

function mayWriteTo(school: School, sender: Member, id: string): boolean {
  if (!isPerson(id)) return inGroup(school, sender, id)
  const receiver = memberOf(school, id)
  return Boolean(receiver && knows(school, sender, receiver))
}

function fileMessage(school: School, sender: Member, toId: string, draft: Draft): ChatMessage {
  // The checks come before the message gets a cid, so a refused one leaves nothing in the tables.
  if (toId === sender.uniquecode || !mayWriteTo(school, sender, toId))
    refuse(isPerson(toId) ? '不能给对方发送消息' : '您已不在该群，不能发送消息')
  checkKind(school, sender, toId, draft)
  const message: ChatMessage = {
    ...draft,
    cid: nextId(school),
    type: isPerson(toId) ? 'friend' : 'group',
    send: sender.uniquecode,
    toId,
    username: nameInGroup(school, sender, toId),
    timestamp: school.clock.now(),
    reader: [],
  }
  school.chat.messages.push(message)
  return message
}

/** The sender's name in a group. In a class, parents are shown as somebody's father or mother. */
export function nameInGroup(school: School, sender: Member, group: string): string {
  // With several children in the class, the first one found gives the name.
  const child = childrenOf(school, sender).find(({ classes }) =>
    classes.some(({ fromid }) => fromid === group),
  )
  if (!child) return sender.name
  return `${sender.name}(${child.name}${relationOf(child, sender)})`
}

/** A person's conversations, each with its last message and the number of unread ones. */
export function conversationsOf(school: School, member: Member) {
  const own = member.uniquecode
  const groupIds = new Set(
    school.chat.messages.filter(({ type }) => type === 'group').map(({ toId }) => toId),
  )
  // Checks each group once instead of once per message.
  const ownGroups = new Set([...groupIds].filter((id) => inGroup(school, member, id)))
  const ids = school.chat.messages
    .filter(({ type, send, toId }) => (type === 'group' ? ownGroups.has(toId) : own === send || own === toId))
    .map((message) => conversationOf(message, own))
  return [...new Set(ids)].flatMap((id) => {
    const messages = messagesIn(school, member, id)
    const last = messages.at(-1)
    const partner = partnerOf(school, id)
    // An unlisted conversation stays away while its last message isn't newer than the mark: with a
    // mark of 40, cid 40 hides it and 41 brings it back. It also drops out if the member sees no
    // messages in it or the partner isn't found.
    if (!last || !partner || last.cid <= (school.chat.unlisted.get(sideOf(own, id)) ?? 0)) return []
    const position = school.chat.positions.get(sideOf(own, id)) ?? 0
    // Playing a voice message isn't needed: it has been seen once the member has read beyond it.
    const isSeen = ({ msg, cid }: ChatMessage) => msg === VOICE && cid <= position
    const unread = messages.filter((message) => isUnread(message, own) && !isSeen(message))
    const { cid, content, msg, timestamp, type } = last
    return {
      ...partner,
      id,
      fromid: id,
      type,
      cid,
      content,
      msg,
      timestamp,
      num: unread.length,
      notice: unread.filter((message) => message.msg === NOTICE).length,
      email: unread.filter((message) => message.msg === MAIL).length,
    }
  })
}

function partnerOf(school: School, id: string) {
  if (!isPerson(id)) return groupOf(school, id)
  const member = memberOf(school, id)
  if (!member) return undefined
  // Passes on just these fields, as the caller spreads the result into a row of the list.
  const { username, avatar, depart_id, school_id, gender, role_id, role_name } = contactCard(school, member)
  return { username, avatar, depart_id, school_id, gender, role_id, role_name }
}
