import {
  announce,
  knows,
  list,
  memberOf,
  messagesFor,
  messageView,
  notify,
  pageOf,
  refuse,
  text,
  whole,
} from '../core/index.ts'
import type { Family } from '../core/index.ts'

const HANDLED = 1
/** In ms. How long after the reply the notice is sent. */
const AFTER_REPLY = 300

export const message: Family = {
  'GET /Message/index': ({ params, member, school }) => {
    const handled = whole(params.msgstatus) === HANDLED
    const received = messagesFor(school, member).filter(
      ({ reader }) => reader.includes(member.uniquecode) === handled,
    )
    const { rows, total } = pageOf(received, params)
    const sent = school.notices.filter(({ send }) => send === member.uniquecode)
    return { receive: rows.map(messageView), send: sent.map(messageView), total }
  },

  'POST /Message/add': (call) => {
    const { params, member, school } = call
    const receivers = list(params.receive).map((code) => {
      const receiver = memberOf(school, code)
      return receiver && knows(school, member, receiver) ? receiver : refuse('接收人不存在')
    })
    const content = text(params.remark)
    if (!content || !receivers.length) refuse('消息内容或接收人为空')
    // Use a fixed title, since one chosen by the sender could look like the school's.
    notify(call, receivers, { title: `${member.name}的消息`, content })
  },

  'POST /Message/update': (call) => {
    const { params, member, school } = call
    const ids = list(params.id)
    const letters = messagesFor(school, member).filter(({ id }) => ids.includes(String(id)))
    const isDeleted = Boolean(text(params.deleter))
    const undecided = isDeleted ? [] : letters.filter(({ task }) => task)
    for (const letter of letters.filter((one) => !undecided.includes(one))) {
      const marks = isDeleted ? letter.deleter : letter.reader
      if (!marks.includes(member.uniquecode)) marks.push(member.uniquecode)
    }
    // The app removes the messages when it gets the reply. This notice makes it reload those that still need a
    // decision.
    if (undecided.length) setTimeout(() => announce(call, [member], { type: 'Message' }), AFTER_REPLY)
  },

  'POST /Message/delete': ({ params, member, school }) => {
    const ids = list(params.id)
    const kept = school.notices.filter(
      ({ id, receive }) => receive !== member.uniquecode || !ids.includes(String(id)),
    )
    if (kept.length === school.notices.length) refuse('消息不存在')
    school.notices = kept
  },
}
