import type { School } from '../school.ts'
import type { Member } from '../seed/index.ts'
import { inGroup, memberOf } from './contacts.ts'
import type { Fields } from './fields.ts'
import type { OpenCall } from './operation.ts'
import { nextId } from './rows.ts'

/** An entry of the message centre; `url` and `query` lead to the page where the matter is handled. */
export interface SystemMessage {
  id: number
  title: string
  content: string
  url: string
  query: string
  send: string
  /** a member's code, or a group's for all in it */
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
  /** What the receivers have to decide, such as "leave 12". Reading isn't deciding: it stays pending until `settleTask`. */
  task?: string
}

type Sender = Pick<OpenCall, 'school' | 'live' | 'member'>

/** Files a system message without telling any device: for seeds, which may also date it and mark it as read. */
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

/** Leaves each receiver a system message from the caller, and tells their devices. */
export function notify({ school, live, member }: Sender, receivers: Member[], letter: Letter) {
  for (const { uniquecode } of new Set(receivers)) {
    const message = fileLetter(school, uniquecode, { send: member?.uniquecode ?? '', ...letter })
    live.tell([uniquecode], 'notice', messageView(message))
  }
}

/**
 * Sends a `server` notice, on which open pages refresh: `{ type: 'Leave', action: 'approve' }`.
 * Its `total` counts each receiver's pending system messages, but is never 0: pages ignore an empty one.
 */
export function announce({ school, live }: Sender, receivers: Member[], notice: Fields) {
  for (const receiver of new Set(receivers)) {
    const pending = messagesFor(school, receiver).filter(
      ({ reader }) => !reader.includes(receiver.uniquecode),
    )
    live.tell([receiver.uniquecode], 'server', { total: Math.max(pending.length, 1), ...notice })
  }
}

/** Files the messages about a task as handled for all who have nothing left to decide, and corrects their count. */
export function settleTask(sender: Sender, task: string, isAwaited: (member: Member) => boolean) {
  settle(sender, (message) => message.task === task, isAwaited)
}

/** The same for messages without a task, once what they lead to is done with. A part of their query is enough. */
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

/** The system messages of a member and of the member's groups, the newest first. */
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
