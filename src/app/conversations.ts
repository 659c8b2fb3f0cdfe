import { sort } from '@/lib/rows'
import { chatMsgType } from '@/lib/chat-content'
import { trim } from '@/lib/html'
import { split } from '@/lib/text'
import { empty, toText } from '@/lib/utils'
import type { ContactBook, MsgListEntry, Loose, Open } from '@/store'
import { describeMessage } from './chat-kinds'
import { rows } from './contact-book'
import { compareIds, isLater, latestId, messageId } from './message-id'

/** A chat message as the socket brings it. */
export interface ChatMessage extends Open {
  type?: string
  mine?: boolean | number
  /** Member code of the sender. */
  id?: string
  /** The group, or the member that it was written to. */
  toId?: Loose
  cid?: Loose
  uuid?: string
  content?: string
  msg?: Loose
  /** Seconds since the epoch. */
  timestamp?: Loose
  username?: string
  avatar?: string
  system?: boolean
  send?: string
}

/** Counters come as numbers, as texts, or not at all. */
export const whole = (value: unknown) => Math.trunc(Number(value)) || 0

/** A conversation is known by the group or by the other person. */
export function conversationId({ type, mine, id, toId }: ChatMessage): string {
  return toText(type === 'friend' && empty(mine) ? id : toId)
}

/** Where the address book has the partner of a conversation. Custom groups come with the next fetch. */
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

/** The entry of a conversation that isn't in the list yet; none when nobody knows whom it is with. */
export function newConversation(message: ChatMessage, book: ContactBook): MsgListEntry | undefined {
  const id = conversationId(message)
  const isFromFriend = message.type === 'friend' && empty(message.mine)
  const partner = isFromFriend ? message : findPartner(id, book)
  if (!id || !partner) return undefined
  return { id, type: partner.type, username: toText(partner.username), avatar: toText(partner.avatar) }
}

/** How many later messages may overtake one that still counts. */
const IDS_KEPT = 30

/** A fetched entry includes everything up to its last message. */
function countedOf({ counted, cid }: MsgListEntry): { upTo: string; since: string[] } {
  const { upTo, since } = counted ?? { upTo: cid, since: [] }
  return { upTo: messageId(upTo), since: since.map(messageId) }
}

/** Whether the entry has the message already: it is a repeat, or a fetch was faster. */
function isCounted(entry: MsgListEntry, id: string): boolean {
  const { upTo, since } = countedOf(entry)
  return id !== '' && (!isLater(id, upTo) || since.includes(id))
}

function countedWith(entry: MsgListEntry, id: string): MsgListEntry['counted'] {
  const { upTo, since } = countedOf(entry)
  const ids = [...since, id].sort(compareIds)
  return { upTo: latestId([upTo, ...ids.slice(0, -IDS_KEPT)]), since: ids.slice(-IDS_KEPT) }
}

/** The entry with one message more. One's own count as read, and so do those of the open chat. */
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
  // An overtaken message counts, but the preview stays with the newest.
  if (id && isLater(messageId(entry.cid), id)) return raised
  // `send` named the sender of the message before.
  return { ...raised, cid: id, content: label, msg: whole(msg), timestamp: whole(timestamp), send: undefined }
}

/** The list with one entry exchanged, or put in front when it is new. */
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
    // A conversation without a message yet has none, and stays.
    content: entry.content && describeMessage(trim(entry.content), msg, entry).label,
  }
}

/** The conversations as people see them: the school's own groups, those that the member pinned, then the newest. */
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

/** Unread messages of a conversation that the badge counts: all but parents' mails. */
export const unread = ({ num, email }: MsgListEntry) => Math.max(0, whole(num) - whole(email))
