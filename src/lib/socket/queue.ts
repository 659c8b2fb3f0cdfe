import { storage } from '@/runtime/storage'
import { serviceClock } from '../service-clock'
import { attempt, empty, isRecord, toText, type Row } from '../utils'

/** A chat message that the service hasn't echoed yet. */
export interface WaitingChat {
  mine: Row
  to: Row
  /** When the member sent it, in ms. */
  sentAt: number
  /** Whether storing the message failed, so that it is lost if the app is closed before it was sent. */
  unsaved?: boolean
}

/** A queued message. */
interface Entry {
  message: Row
  /** The only fields to send; all of them if empty. */
  fields: string
  /** The message as text without its time stamp, to recognise equal ones. */
  text: string
  /** For a chat message: its record, and the storage key under which it is kept until it is echoed. */
  chat?: WaitingChat
  item?: string
  /** Whether it was sent over the current connection. */
  sent: boolean
}

const ITEM = 'unsent'
/** In ms. Refused messages are kept for a day after that, however long they had waited before. */
const REFUSED_LIFETIME = 86_400_000
/** The service's answers if it refuses a message. */
const REFUSALS = ['error', 'sensitive']
/** The service closes the connection if a message is too long. In the queue, it would block all others for ever. */
const LONGEST_TEXT = 300_000

/** The storage key of a chat message. Like the service, it identifies a message by sender, conversation and `uuid`. */
function itemOf(sender: unknown, conversation: unknown, uuid: unknown): string | undefined {
  if (empty(sender) || empty(conversation) || empty(uuid)) return undefined
  return [ITEM, sender, conversation, uuid].map(toText).join('/')
}

/** The storage keys of a member's waiting chat messages. */
export const unsentItems = (member: string): string[] =>
  storage.keys().filter((item) => member && item.startsWith(`${ITEM}/${member}/`))

function chatOf({ type, data, uniquetime }: Row): Pick<Entry, 'chat' | 'item'> {
  if (type !== 'chat' || !isRecord(data) || !isRecord(data.mine) || !isRecord(data.to)) return {}
  const { mine, to } = data
  const item = itemOf(mine.id, to.id, mine.uuid)
  return item ? { chat: { mine, to, sentAt: Number(uniquetime) }, item } : {}
}

const textOf = (message: Row) => JSON.stringify({ ...message, uniquetime: undefined })

/**
 * The messages to send, in order. Browsers don't report whether a message was lost with the connection. So chat
 * messages stay in this queue, and in storage, until the service echoes them, and are sent again over a new connection.
 * The service stores repeated ones only once.
 */
export class SendQueue {
  private entries: Entry[] = []
  private speaker = ''
  private lastStamp = 0

  /** Queues a copy, as pages reuse the record for their next message. Returns false if it isn't a valid message. */
  add(message: unknown, fields: string): boolean {
    const text = isRecord(message) && attempt(() => textOf(message), '')
    if (!text || text.length > LONGEST_TEXT) return false
    // Make every time stamp unique, since they determine the order after a restart.
    this.lastStamp = Math.max(serviceClock.now(), this.lastStamp + 1)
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

  /** The chat messages that haven't been echoed yet, oldest first. */
  get unechoed(): WaitingChat[] {
    return this.entries.flatMap(({ chat }) => chat ?? [])
  }

  get awaitsEcho(): boolean {
    return this.entries.some(({ sent }) => sent)
  }

  /** After reconnecting, marks all messages that weren't echoed to be sent again, in the same order. */
  startOver(): void {
    for (const entry of this.entries) entry.sent = false
  }

  /** The messages that the service has refused, oldest first, except those that were sent again. */
  get refused(): WaitingChat[] {
    const kept = this.kept(this.speaker).filter(({ message }) => message.isRefused)
    // Earlier versions didn't store when a message was refused.
    const isOld = ({ message: { refusedAt, uniquetime } }: Entry) =>
      serviceClock.now() - Number(refusedAt ?? uniquetime) > REFUSED_LIFETIME
    for (const { item = '' } of kept.filter(isOld)) storage.remove(item)
    return kept.flatMap((entry) => (isOld(entry) ? [] : (entry.chat ?? [])))
  }

  /** Removes a chat message that the service has echoed or refused. Returns false if it wasn't in the queue. */
  settle({ id, toId, uuid, system, content }: Row): boolean {
    const item = itemOf(id, toId, uuid)
    if (!item) return false
    const settled = this.entries.find((entry) => entry.item === item)
    const isRefused = !empty(system) && REFUSALS.includes(toText(content))
    if (!isRefused) storage.remove(item)
    else if (settled) storage.set(item, { ...settled.message, isRefused, refusedAt: serviceClock.now() })
    if (!settled) return false
    this.entries = this.entries.filter((entry) => entry !== settled)
    return true
  }

  /** Loads the member's own chat messages. Those of other members stay in storage until they sign in again. */
  speakFor(member: string): void {
    if (member === this.speaker) return
    this.speaker = member
    const kept = this.kept(member).filter(({ message }) => !message.isRefused)
    // The phone's clock may have been set back since these were stored.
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
