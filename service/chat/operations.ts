import { contactBook, record, refuse, text } from '../core/index.ts'
import type { Family } from '../core/index.ts'
import { conversationsOf, postChat } from './messages.ts'
import { markRead } from './reads.ts'

const LONGEST_SETTINGS = 64 * 1024

export const chatOperations: Family = {
  'GET /Chat/getMsgList': ({ member, school }) => ({
    chat: school.settings.get(member.uniquecode) ?? {},
    contact: contactBook(school, member),
    note: [],
    res: conversationsOf(school, member),
  }),

  // The whole record: chat settings, and what screens keep beside them.
  'POST /Chat/chatConfig': ({ params, member, school }) => {
    if (text(params.mid) !== member.uniquecode) refuse('只能修改自己的设置')
    const settings = record(params.data)
    const { length } = JSON.stringify(settings)
    if (!Object.keys(settings).length || length > LONGEST_SETTINGS) refuse('设置内容不正确')
    school.settings.set(member.uniquecode, settings)
  },

  'POST /Chat/chatMessage': ({ params, member, school, live }) => postChat(school, live, member, params).cid,

  'POST /Chat/setChatRead': ({ params, member, school, live }) => markRead(school, live, member, params),
}
