import { storage } from '@/runtime/storage'
import { attempt, empty, isRecord, toText, type Row } from '../utils'

/** A chat message that the service hasn't echoed yet. */
export interface WaitingChat {
  mine: Row
  to: Row
  /** The storage refused it, so it is lost if the app ends before it is sent. */
  unsaved?: boolean
}

/** A message that waits. */
interface Entry {
  message: Row
  /** The only fields that go out; all when empty. */
  fields: string
  /** The message without its stamp: equal texts are equal messages. */
  text: string
  /** A chat message, and where it is kept until its echo comes. */
  chat?: WaitingChat
  item?: string
  /** On its way over the connection that is open now. */
  sent: boolean
}

const ITEM = 'unsent'
/** In ms. After a day nobody looks for a refused message any more. */
const REFUSED_LIFETIME = 86_400_000
/** What the service answers when it doesn't file a message. */
const REFUSALS = ['error', 'sensitive']
/** A service hangs up on a frame beyond its limit: waiting here, such a message would hold up all others for ever. */
const LONGEST_TEXT = 300_000

/** A message is known by its sender, its conversation and its `uuid`, as the service knows it. */
function itemOf(sender: unknown, conversation: unknown, uuid: unknown): string | undefined {
  if (empty(sender) || empty(conversation) || empty(uuid)) return undefined
  return [ITEM, sender, conversation, uuid].map(toText).join('/')
}

/** The storage keys of a member's waiting chat messages. */
export const unsentItems = (member: string): string[] =>
  storage.keys().filter((item) => member && item.startsWith(`${ITEM}/${member}/`))

function chatOf({ type, data }: Row): Pick<Entry, 'chat' | 'item'> {
  if (type !== 'chat' || !isRecord(data) || !isRecord(data.mine) || !isRecord(data.to)) return {}
  const { mine, to } = data
  const item = itemOf(mine.id, to.id, mine.uuid)
  return item ? { chat: { mine, to }, item } : {}
}

const textOf = (message: Row) => JSON.stringify({ ...message, uniquetime: undefined })

/**
 * What goes out, in order. A browser takes a frame and says nothing when it is lost with the connection, so a chat
 * message stays here, and in the storage, until the service echoes it. After a new connection it goes out again;
 * the service files a repeat only once.
 */
export class SendQueue {
  private entries: Entry[] = []
  private speaker = ''
  private lastStamp = 0

  /** Takes a copy, since pages write their next message into the same record. False for what isn't a message. */
  add(message: unknown, fields: string, now: number): boolean {
    const text = isRecord(message) && attempt(() => textOf(message), '')
    if (!text || text.length > LONGEST_TEXT) return false
    // No two messages have the same stamp: after a restart it tells their order.
    this.lastStamp = Math.max(now, this.lastStamp + 1)
    const known = this.entries.find((entry) => entry.text === text)
    if (known) known.message.uniquetime = this.lastStamp
    else this.append({ ...JSON.parse(text), uniquetime: this.lastStamp }, fields, text)
    return true
  }

  next(): Entry | undefined {
    return this.entries.find(({ sent }) => !sent)
  }

  handedOver(entry: Entry): void {
    if (entry.item) entry.sent = true
    else this.entries = this.entries.filter((other) => other !== entry)
  }

  /** Oldest first. */
  get unechoed(): WaitingChat[] {
    return this.entries.flatMap(({ chat }) => chat ?? [])
  }

  get awaitsEcho(): boolean {
    return this.entries.some(({ sent }) => sent)
  }

  /** The connection is a new one: what had no echo goes out again, in its old place. */
  startOver(): void {
    for (const entry of this.entries) entry.sent = false
  }

  /** What the service refused to this member, oldest first. Sent again, a message is no longer among them. */
  refused(now: number): WaitingChat[] {
    const kept = this.kept(this.speaker).filter(({ message }) => message.isRefused)
    const isOld = ({ message }: Entry) => now - Number(message.uniquetime) > REFUSED_LIFETIME
    for (const { item = '' } of kept.filter(isOld)) storage.remove(item)
    return kept.flatMap((entry) => (isOld(entry) ? [] : (entry.chat ?? [])))
  }

  /** The service has this chat message, or refused it. False when nobody waited for that. */
  settle({ id, toId, uuid, system, content }: Row): boolean {
    const item = itemOf(id, toId, uuid)
    if (!item) return false
    const settled = this.entries.find((entry) => entry.item === item)
    const isRefused = !empty(system) && REFUSALS.includes(toText(content))
    if (!isRefused) storage.remove(item)
    else if (settled) storage.set(item, { ...settled.message, isRefused })
    if (!settled) return false
    this.entries = this.entries.filter((entry) => entry !== settled)
    return true
  }

  /** Only the signed-in member's chat messages go out; anybody else's wait in the storage until they are back. */
  speakFor(member: string): void {
    if (member === this.speaker) return
    this.speaker = member
    const kept = this.kept(member).filter(({ message }) => !message.isRefused)
    // The phone's clock may have been set back since.
    this.lastStamp = Math.max(this.lastStamp, Number(kept.at(-1)?.message.uniquetime ?? 0))
    this.entries = [...kept, ...this.entries.filter(({ item }) => !item)]
  }

  private append(message: Row, fields: string, text: string): void {
    const { chat, item } = chatOf(message)
    if (chat && item && !storage.set(item, message)) chat.unsaved = true
    this.entries.push({ message, fields, text, chat, item, sent: false })
  }

  private kept(member: string): Entry[] {
    const entries: Entry[] = []
    for (const item of unsentItems(member)) {
      const message = storage.get(item)
      if (!isRecord(message)) continue
      const chat = chatOf(message)
      if (chat.item === item)
        entries.push({ message, fields: '', text: textOf(message), ...chat, sent: false })
    }
    return entries.sort((a, b) => Number(a.message.uniquetime) - Number(b.message.uniquetime))
  }
}
