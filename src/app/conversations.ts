import { sort } from '@/lib/rows'
import { chatMsgType } from '@/lib/chat-content'
import { trim } from '@/lib/html'
import { split } from '@/lib/text'
import { empty, toText } from '@/lib/utils'
import type { ContactBook, MsgListEntry, Loose, Open } from '@/store'
import { describeMessage } from './chat-kinds'
import { rows } from './contact-book'
import { compareIds, isLater, latestId, messageId } from './message-id'

/** A chat message as received from the socket. */
export interface ChatMessage extends Open {
  type?: string
  mine?: boolean | number
  /** The sender's member code. */
  id?: string
  /** The group, or the member that the message was sent to. */
  toId?: Loose
  cid?: Loose
  uuid?: string
  content?: string
  msg?: Loose
  /** In seconds since 1970. */
  timestamp?: Loose
  username?: string
  avatar?: string
  system?: boolean
  send?: string
}

/** Converts a counter, which may be a number, a string or missing, to a whole number. */
export const whole = (value: unknown) => Math.trunc(Number(value)) || 0

/** The id of the conversation that a message belongs to: the group's or the other person's. */
export function conversationId({ type, mine, id, toId }: ChatMessage): string {
  return toText(type === 'friend' && empty(mine) ? id : toId)
}

/** Finds a conversation's partner in the contact book. Custom groups aren't in it until it is next loaded. */
function findPartner(id: string, book: ContactBook) {
  const places = [
    { fits: /^cls/, type: 'group', list: book.classes },
    { fits: /^dep/, type: 'group', list: book.departes },
    { fits: /-(teach|duty|bureau)$/, type: 'group', list: book.groupes },
    { fits: /^usr/, type: 'friend', list: book.mems },
    { fits: /^stu/, type: 'friend', list: book.stumem },
    { fits: /^par/, type: 'friend', list: book.parmem },
  ]
  const place = places.find(({ fits }) => fits.test(id))
  const partner = rows<Open>(place?.list).find(({ fromid }) => toText(fromid) === id)
  return partner && { type: place?.type, username: partner.username, avatar: partner.avatar }
}

/** Creates the list entry for a new conversation; undefined if its partner isn't known. */
export function newConversation(message: ChatMessage, book: ContactBook): MsgListEntry | undefined {
  const id = conversationId(message)
  const isFromFriend = message.type === 'friend' && empty(message.mine)
  const partner = isFromFriend ? message : findPartner(id, book)
  if (!id || !partner) return undefined
  return { id, type: partner.type, username: toText(partner.username), avatar: toText(partner.avatar) }
}

/** How many ids of counted messages are kept, to recognise repeats if messages arrive out of order. */
const IDS_KEPT = 30

/** The messages already counted. A loaded entry includes all messages up to its last one. */
function countedOf({ counted, cid }: MsgListEntry): { upTo: string; since: string[] } {
  const { upTo, since } = counted ?? { upTo: cid, since: [] }
  return { upTo: messageId(upTo), since: since.map(messageId) }
}

/** Whether a message is already counted, as it was repeated, or was included in the loaded list. */
function isCounted(entry: MsgListEntry, id: string): boolean {
  const { upTo, since } = countedOf(entry)
  return id !== '' && (!isLater(id, upTo) || since.includes(id))
}

function countedWith(entry: MsgListEntry, id: string): MsgListEntry['counted'] {
  const { upTo, since } = countedOf(entry)
  const ids = [...since, id].sort(compareIds)
  return { upTo: latestId([upTo, ...ids.slice(0, -IDS_KEPT)]), since: ids.slice(-IDS_KEPT) }
}

/** Adds a message to an entry. It doesn't count as unread if it is the member's own, or if the chat is open. */
export function withMessage(entry: MsgListEntry, message: ChatMessage, isOpen: boolean): MsgListEntry {
  const { content, msg = 1, timestamp, mine } = message
  const id = messageId(message.cid)
  if (isCounted(entry, id)) return entry
  const { label } = describeMessage(content, msg, message)
  const isNews = empty(mine)
  const raised = {
    ...entry,
    email: whole(entry.email) + Number(isNews && label === chatMsgType.mail.label),
    notice: whole(entry.notice) + Number(isNews && label === chatMsgType.notice.label),
    num: whole(entry.num) + Number(isNews && !isOpen),
    counted: countedWith(entry, id),
  }
  // If a newer message arrived first, count this one, but keep the newer one's text.
  if (id && isLater(messageId(entry.cid), id)) return raised
  // `send` described the sender of the previous message.
  return {
    ...raised,
    cid: id || entry.cid,
    content: label,
    msg: whole(msg),
    timestamp: whole(timestamp),
    send: undefined,
  }
}

/** Replaces an entry in the list, or puts a new one at the top. */
export function exchange(list: MsgListEntry[], entry: MsgListEntry): MsgListEntry[] {
  const place = list.findIndex(({ id }) => toText(id) === toText(entry.id))
  return place < 0 ? [entry, ...list] : list.map((other, at) => (at === place ? entry : other))
}

function tidy(entry: MsgListEntry): MsgListEntry {
  const msg = whole(entry.msg) || 1
  return {
    ...entry,
    id: toText(entry.id),
    cid: messageId(entry.cid),
    email: whole(entry.email),
    notice: whole(entry.notice),
    num: whole(entry.num),
    msg,
    // A new conversation may not have any message yet.
    content: entry.content && describeMessage(trim(entry.content), msg, entry).label,
  }
}

/** Sorts the conversations: first the school's own groups, then pinned ones, then the most recent. */
export function arrange(list: MsgListEntry[], schoolcode: unknown, pins: unknown): MsgListEntry[] {
  const others = sort(
    rows(list)
      .filter(({ content }) => content !== '')
      .map(tidy),
    'timestamp',
    'desc',
  )
  const endsWith = (end: string) => (id: string) => id.endsWith(end)
  const first = [
    endsWith(`${toText(schoolcode)}-teach`),
    endsWith(`${toText(schoolcode)}-duty`),
    endsWith('-bureau'),
    ...split(pins).map((pin) => (id: string) => id === pin),
  ].flatMap((fits) => {
    const place = others.findIndex(({ id }) => fits(toText(id)))
    return place < 0 ? [] : others.splice(place, 1)
  })
  return [...first, ...others]
}

/** The number of unread messages for the badge, without mails from parents. */
export const unread = ({ num, email }: MsgListEntry) => Math.max(0, whole(num) - whole(email))
