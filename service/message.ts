/*
 * Lists, sends, marks and deletes members' messages, which are all kept in school.notices. Reading
 * and hiding are recorded by member code in a message's `reader` and `deleter` lists, so a message
 * to a group can be finished for one member and still new for another. New messages are filed by
 * notify, which also tells the receiver's live connection.
 */
import { inGroup, knows, memberOf } from './contacts.ts'
import { list, text, whole } from './fields.ts'
import type { Live } from './live.ts'
import { pageOf, refuse } from './operation.ts'
import type { Family } from './operation.ts'
import type { Member, School, SystemMessage } from './seed/index.ts'

const HANDLED = 1

export const message: Family = {
  'GET /Message/index': ({ params, member, school }) => {
    const handled = whole(params.msgstatus) === HANDLED
    // Any status but 1 asks for the messages that this member hasn't read yet.
    const received = receivedBy(school, member).filter(
      ({ reader }) => reader.includes(member.uniquecode) === handled,
    )
    const { rows, total } = pageOf(received, whole(params.page, 1), whole(params.limit))
    const sent = school.notices.filter(({ send }) => send === member.uniquecode)
    return { receive: rows.map(view), send: sent.map(view), total }
  },

  'POST /Message/add': ({ params, member, school, live }) => {
    const receivers = list(params.receive).map((code) => memberOf(school, code))
    const content = text(params.remark)
    if (!content || !receivers.length) refuse('消息内容或接收人为空')
    for (const receiver of receivers) {
      if (!receiver || !knows(member, receiver)) refuse('接收人不存在')
      notify(school, live, receiver, { send: member.uniquecode, title: text(params.title), content })
    }
  },

  'POST /Message/update': ({ params, member, school }) => {
    const ids = list(params.id)
    for (const letter of receivedBy(school, member).filter(({ id }) => ids.includes(String(id)))) {
      // With `deleter` set, the message is hidden from this member instead of marked as read.
      // Either way it stays in school.notices, and a repeated request doesn't add the code twice.
      const marks = text(params.deleter) ? letter.deleter : letter.reader
      if (!marks.includes(member.uniquecode)) marks.push(member.uniquecode)
    }
  },

  'POST /Message/delete': ({ params, member, school }) => {
    const ids = list(params.id)
    // This drops the rows themselves, and just those addressed to the member personally; a message
    // to a group stays. An unchanged length means that no id matched.
    const kept = school.notices.filter(
      ({ id, receive }) => receive !== member.uniquecode || !ids.includes(String(id)),
    )
    if (kept.length === school.notices.length) refuse('消息不存在')
    school.notices = kept
  },
}

/** What is addressed to a person or to a group of theirs. */
function receivedBy(school: School, member: Member): SystemMessage[] {
  const { uniquecode } = member
  const isFor = (code: string) => code === uniquecode || inGroup(school, member, code)
  // filter makes a new array, so sorting it leaves the order of school.notices alone.
  return school.notices
    .filter(({ receive, deleter }) => isFor(receive) && !deleter.includes(uniquecode))
    .sort((a, b) => b.timestamp - a.timestamp)
}

/**
 * The client gets both lists as text, with the codes joined by commas.
 */
function view({ reader, deleter, ...letter }: SystemMessage) {
  return {
    ...letter,
    reader: reader.join(','),
    deleter: deleter.join(','),
    msgstatus: reader.includes(letter.receive) ? HANDLED : 0,
  }
}

/** Tells somebody that something awaits them; `url` and `query` lead to the page where it is handled. */
export function notify(
  school: School,
  live: Live,
  receiver: Member,
  letter: Pick<SystemMessage, 'send' | 'title' | 'content'> & Partial<SystemMessage>,
) {
  // A caller can replace `url` and `query`, but not the fields after the spread. The id is one
  // above the highest: 8 after 3 and 7, and 1 when there are no messages. The timestamp is in
  // seconds.
  const filed: SystemMessage = {
    url: '',
    query: '',
    ...letter,
    id: Math.max(0, ...school.notices.map(({ id }) => id)) + 1,
    receive: receiver.uniquecode,
    reader: [],
    deleter: [],
    timestamp: Math.floor(Date.now() / 1000),
  }
  school.notices.push(filed)
  live.tell([receiver.uniquecode], 'notice', view(filed))
}
