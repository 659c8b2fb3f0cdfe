import type { School } from '../school.ts'
import type { Member } from '../seed/index.ts'
import { inGroup, memberOf } from './contacts.ts'
import type { Fields } from './fields.ts'
import type { OpenCall } from './operation.ts'
import { nextId } from './rows.ts'

/** A system message. `url` and `query` are those of the page that it opens. */
export interface SystemMessage {
  id: number
  title: string
  content: string
  url: string
  query: string
  send: string
  /** the code of a member, or of a group for all its members */
  receive: string
  reader: string[]
  deleter: string[]
  timestamp: number
  /** see `Letter` */
  task: string
}

export interface Letter {
  title: string
  content: string
  url?: string
  /** such as `{ msgid: leave.id }` */
  query?: Record<string, string | number>
  send?: string
  /**
   * What the receivers have to decide, such as "leave 12". The message stays pending until `settleTask`, even if read.
   */
  task?: string
}

type Sender = Pick<OpenCall, 'school' | 'live' | 'member'>

/** Stores a system message without notifying anybody. For seeds, which can also set its time and whether it was read. */
export function fileLetter(
  school: School,
  receive: string,
  { query = {}, ...letter }: Letter & Partial<Pick<SystemMessage, 'timestamp' | 'reader'>>,
): SystemMessage {
  const pairs = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
  const message = {
    id: nextId(school),
    url: '',
    send: '',
    reader: [],
    deleter: [],
    timestamp: school.clock.now(),
    task: '',
    ...letter,
    query: pairs.join('&'),
    receive,
  }
  school.notices.push(message)
  return message
}

/** Sends a system message from the caller to each receiver, and notifies their devices. */
export function notify({ school, live, member }: Sender, receivers: Member[], letter: Letter) {
  for (const { uniquecode } of new Set(receivers)) {
    const message = fileLetter(school, uniquecode, { send: member?.uniquecode ?? '', ...letter })
    live.tell([uniquecode], 'notice', messageView(message))
  }
}

/**
 * Sends a `server` notice, which makes open pages refresh: `{ type: 'Leave', action: 'approve' }`. `total` is the
 * number of the receiver's pending system messages, but at least 1, since pages ignore 0.
 */
export function announce({ school, live }: Sender, receivers: Member[], notice: Fields) {
  for (const receiver of new Set(receivers)) {
    const pending = messagesFor(school, receiver).filter(
      ({ reader }) => !reader.includes(receiver.uniquecode),
    )
    live.tell([receiver.uniquecode], 'server', { total: Math.max(pending.length, 1), ...notice })
  }
}

/** Marks the messages about a task as done for everybody who has nothing left to decide, and updates their count. */
export function settleTask(sender: Sender, task: string, isAwaited: (member: Member) => boolean) {
  settle(sender, (message) => message.task === task, isAwaited)
}

/**
 * The same for messages without a task, when the matter that they link to is finished. A part of the query is enough.
 */
export function settleLinks(sender: Sender, { url, query = {} }: Pick<Letter, 'url' | 'query'>) {
  settle(sender, (message) => {
    if (message.url !== url || message.reader.includes(message.receive)) return false
    const sent = new URLSearchParams(message.query)
    return Object.entries(query).every(([name, value]) => sent.get(name) === String(value))
  })
}

function settle(
  sender: Sender,
  isSettled: (message: SystemMessage) => boolean,
  isAwaited = (_member: Member) => false,
) {
  const { school } = sender
  const receivers = school.notices.filter(isSettled).flatMap((message) => {
    const receiver = memberOf(school, message.receive)
    if (!receiver || isAwaited(receiver)) return []
    message.task = ''
    if (!message.reader.includes(receiver.uniquecode)) message.reader.push(receiver.uniquecode)
    return receiver
  })
  announce(sender, receivers, { type: 'Message' })
}

/** The system messages to a member and to the member's groups, newest first. */
export function messagesFor(school: School, member: Member): SystemMessage[] {
  const { uniquecode } = member
  const isFor = (code: string) => code === uniquecode || inGroup(school, member, code)
  return school.notices
    .filter(({ receive, deleter }) => isFor(receive) && !deleter.includes(uniquecode))
    .sort((a, b) => b.timestamp - a.timestamp || b.id - a.id)
}

export function messageView({ reader, deleter, ...message }: SystemMessage) {
  return {
    ...message,
    task: undefined,
    reader: reader.join(','),
    deleter: deleter.join(','),
    msgstatus: reader.includes(message.receive) ? 1 : 0,
  }
}
