import { contactBook, Done, isStaff, list, record, refuse, text, whole } from '../core/index.ts'
import type { Call, Family, Fields } from '../core/index.ts'
import { historyPage, messagesIn } from './history.ts'
import { conversationsOf, postChat } from './messages.ts'
import { markRead, signAllNotices } from './reads.ts'
import { removeChat } from './removal.ts'
import { checkCaller, isClass, NOTICE, ownConversation } from './rights.ts'

const LONGEST_SETTINGS = 64 * 1024

/** Wraps a request about the conversation `sid`, after checking that the caller `mid` takes part in it. */
function inConversation(answer: (call: Call, id: string) => unknown) {
  return (call: Call) => {
    checkCaller(call.member, call.params.mid)
    return answer(call, ownConversation(call.school, call.member, call.params.sid))
  }
}

const settingsOf = ({ school, member }: Call) => school.settings.get(member.uniquecode) ?? {}

/** Changes settings, and returns all of them, since the app replaces its own copy. */
function changeSettings(call: Call, changes: Fields): Fields {
  const settings = { ...settingsOf(call), ...changes }
  call.school.settings.set(call.member.uniquecode, settings)
  return settings
}

export const chatOperations: Family = {
  'GET /Chat/getMsgList': ({ member, school }) => ({
    chat: school.settings.get(member.uniquecode) ?? {},
    contact: contactBook(school, member),
    note: [],
    res: conversationsOf(school, member),
  }),

  // The complete settings: those of the chat, and those that other screens store.
  'POST /Chat/chatConfig': ({ params, member, school }) => {
    if (text(params.mid) !== member.uniquecode) refuse('只能修改自己的设置')
    const settings = record(params.data)
    const { length } = JSON.stringify(settings)
    if (!Object.keys(settings).length || length > LONGEST_SETTINGS) refuse('设置内容不正确')
    school.settings.set(member.uniquecode, settings)
  },

  'POST /Chat/chatMessage': ({ params, member, school, live }) => postChat(school, live, member, params).cid,

  'GET /Chat/getChatList': inConversation(({ params, member, school }, id) => {
    const { rows, ...beside } = historyPage(school, member, id, params)
    return new Done('', rows, beside)
  }),

  'POST /Chat/setChatRead': inConversation(markRead),

  'GET /Chat/getChatRead': inConversation(({ params, member, school }, id) => {
    const notice = messagesIn(school, member, id).find(
      ({ cid, msg }) => cid === whole(params.cid) && msg === NOTICE,
    )
    return notice ? notice.reader.join() : refuse('通知不存在')
  }),

  'POST /Chat/setNoticeAllRead': inConversation((call, id) => {
    signAllNotices(call, id)
    return true
  }),

  'POST /Chat/setChatTop': inConversation((call, id) => {
    const others = list(settingsOf(call).top).filter((pinned) => pinned !== id)
    return changeSettings(call, { top: (call.params.flag === 'top' ? [id, ...others] : others).join() })
  }),

  'POST /Chat/setChatPublic': inConversation((call, id) => {
    if (!isStaff(call.member) || !isClass(id)) refuse('只有老师可以公开班级聊天')
    const current = text(settingsOf(call).public)
    if (call.params.flag === 'public') return changeSettings(call, { public: id })
    return changeSettings(call, { public: current === id ? '' : current })
  }),

  'POST /Chat/setChatDel': inConversation(removeChat),
}
