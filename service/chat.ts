/*
 * Connects three chat requests to the functions that answer them, passing on the calling member
 * and the data; sending a message gives back just its cid, and missing settings become an empty
 * object.
 */
import { conversationsOf, postChat } from './chat-messages.ts'
import { markRead } from './chat-reads.ts'
import { contactBook } from './contacts.ts'
import type { Family } from './operation.ts'

export const chat: Family = {
  'GET /Chat/getMsgList': ({ member, school }) => ({
    chat: school.settings.get(member.uniquecode) ?? {},
    contact: contactBook(school, member),
    note: [],
    res: conversationsOf(school, member),
  }),

  'POST /Chat/chatMessage': ({ params, member, school, live }) => postChat(school, live, member, params).cid,

  'POST /Chat/setChatRead': ({ params, member, school, live }) => markRead(school, live, member, params),
}
