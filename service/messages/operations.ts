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
import type { Call, Family, SystemMessage } from '../core/index.ts'
import { PAY_HOME } from '../pay/tables.ts'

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
    const { params, member } = call
    const letters = chosen(call)
    if (text(params.deleter)) return remove(call, letters)
    for (const { task, reader } of letters)
      if (!task && !reader.includes(member.uniquecode)) reader.push(member.uniquecode)
    // The app removes the messages when it gets the reply. This notice makes it reload those that still need a
    // decision.
    if (letters.some(({ task }) => task))
      setTimeout(() => announce(call, [member], { type: 'Message' }), AFTER_REPLY)
  },

  'POST /Message/delete': (call) => {
    const own = chosen(call).filter(({ receive }) => receive === call.member.uniquecode)
    if (!own.length) refuse('消息不存在')
    remove(call, own)
  },
}

function chosen({ params, member, school }: Call): SystemMessage[] {
  const ids = list(params.id)
  return messagesFor(school, member).filter(({ id }) => ids.includes(String(id)))
}

/** Only messages open the payments, so one about an open fee stays, as a handled one. */
const isOpenFee = ({ task, url }: SystemMessage) => Boolean(task) && url === PAY_HOME

/** Removes messages from a member's lists. */
function remove({ member: { uniquecode } }: Call, letters: SystemMessage[]) {
  const fees = letters.filter(isOpenFee)
  if (fees.some(({ reader }) => reader.includes(uniquecode))) refuse('校园支付要从这里打开，请保留')
  for (const letter of letters) (fees.includes(letter) ? letter.reader : letter.deleter).push(uniquecode)
}
