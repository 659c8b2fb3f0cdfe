import { toRaw } from 'vue'
import { dueConfig, sendConfig, takeConfig } from '@/common/kept-config'
import { CONTACT_TAB } from '@/config/routes'
import { api } from '@/lib/api/start-up'
import { chatMsgType } from '@/lib/chat-content'
import { succeeded, type Reply } from '@/lib/http'
import { split } from '@/lib/text'
import { getSystem, toast } from '@/lib/uniapi'
import { empty, isRecord, parse, toText } from '@/lib/utils'
import { events } from '@/runtime/events'
import { $uStore, state, type ContactBook, type MsgListEntry, type Loose, type Open } from '@/store'
import { appService, type App } from './app'
import { describeMessage } from './chat-kinds'
import { rows } from './contact-book'
import {
  arrange,
  conversationId,
  exchange,
  newConversation,
  unread,
  whole,
  withMessage,
  type ChatMessage,
} from './conversations'
import { CHAT_PAGE, isChatOpen } from './mixin-apppush'
import { awaitRow, forgetUnlisted, takeAwaited } from './unlisted-chats'
import { listOf, settingsOf } from './user-record'

interface MessageList {
  /** Adds a message from the socket to the list of conversations, and notifies the member. */
  _getChatMessage(message: ChatMessage): void
  /** Loads the conversations, the contact book and the chat settings. */
  getMsgList(params?: Open, callback?: (reply: Reply<MsgListData>) => void): Promise<void>
  /** Whether these are being loaded. */
  _isListComing(): boolean
  /** Subscribes to the socket's channels of all groups that the member belongs to. */
  joinGroup(contact?: ContactBook): void
  /** Loads the unread system messages. With `silent`, there is no sound for new ones. */
  getNoticeList(params?: Open, silent?: boolean): Promise<void>
  /** Sorts the list, merges in one or several conversations, and stores or returns the result. */
  sortMsgList(list?: MsgListEntry[], replace?: boolean, returnOnly?: boolean): MsgListEntry[] | undefined
  /** The text shown for a message in lists and notifications, or with `kindOnly` the word for its kind. */
  getMsglistContent(content: unknown, msg?: Loose, kindOnly?: boolean | Open, item?: Open): string
  /** Counts the unread messages for the badge, and shows or hides the dot on the contacts tab. */
  getMsgnum(list?: MsgListEntry[]): number
}

declare module './app' {
  interface App extends MessageList {}
}

interface MsgListData extends Open {
  /** The member's chat settings. */
  chat?: Open
  contact?: ContactBook
  note?: Open[]
  res?: MsgListEntry[]
}

interface NoticeData extends Open {
  receive?: Open[]
  send?: Open[]
  total?: Loose
}

/** The raw state, as reading thousands of records through Vue's proxies is slow. */
const stored = toRaw(state)

/** Messages that arrive while a list is being loaded, which may not include them yet. */
const arrivals = new Set<ChatMessage[]>()

/** The signed-in member's code; '' for guests, who have no conversations. */
function memberCode(): string {
  const { uniquecode, guest } = stored.vuex_user.userInfo ?? {}
  return empty(guest) ? toText(uniquecode) : ''
}

/** The entry for a message's conversation, updated with the message. */
function entryWith(list: MsgListEntry[], message: ChatMessage): MsgListEntry | undefined {
  const id = conversationId(message)
  const known = list.find((entry) => toText(entry.id) === id)
  const entry = known ?? newConversation(message, stored.vuex_contact)
  return entry && withMessage(entry, message, isChatOpen(id))
}

/** Tells a member who has left the chat that a message was refused. In an open chat, a line says so. */
function reportRefusal(message: ChatMessage): void {
  if (message.content === 'offline' || isChatOpen(conversationId(message))) return
  const { username } = entryWith(stored.vuex_msglist, message) ?? {}
  toast([username, message.reason || '消息没有发出'].filter(Boolean).join('：'))
}

function withArrivals(list: MsgListEntry[], messages: ChatMessage[]): MsgListEntry[] {
  return messages.reduce((sofar, message) => {
    const entry = entryWith(sofar, message)
    return entry ? exchange(sofar, entry) : sofar
  }, list)
}

/** The stored conversations without those of classes and custom groups that the member has left. */
function withoutLostGroups({ groupes, classes }: ContactBook): MsgListEntry[] {
  const known = [...rows<Open>(groupes), ...rows<Open>(classes)].map(({ fromid }) => toText(fromid))
  const isGroup = classes ? /^(cls)?\d+$/ : /^\d+$/
  return stored.vuex_msglist.filter(({ id }) => !isGroup.test(toText(id)) || known.includes(toText(id)))
}

/** Moves a conversation with a new message up in the list, and notifies the member unless its chat is open. */
function announce(app: App, row: MsgListEntry): void {
  const isTold = !empty(stored.vuex_user.tabshow)
  const entry = isTold ? { ...row, page: CHAT_PAGE } : row
  app.sortMsgList([entry])
  const isSeen =
    app.globalData.appshow &&
    isChatOpen(toText(entry.id)) &&
    toText(stored.vuex_device.route).startsWith(CHAT_PAGE)
  if (isTold && !isSeen) app.createPushMessage({}, { ...entry, counted: undefined }).catch(() => undefined)
}

export default appService<MessageList>({
  watch: {
    'vuex_user.userInfo.uniquecode': forgetUnlisted,
  },

  methods: {
    _getChatMessage(message) {
      if (empty(stored.vuex_chat.mine)) return
      if (!empty(message.system)) return reportRefusal(message)
      for (const missed of arrivals) missed.push(message)
      const { label } = describeMessage(message.content, message.msg, message)
      if (label === chatMsgType.mail.label) this._getNoteMessage(message, conversationId(message))

      const entry = entryWith(stored.vuex_msglist, message)
      const isNews = empty(message.mine)
      if (isNews && this.getLocalFlag('tixing')) this.sendAudio()
      if (!entry) awaitRow(this, message)
      else if (isNews) announce(this, entry)
      else this.sortMsgList([entry])
    },

    async getMsgList(params = {}, callback) {
      const mid = memberCode()
      if (!mid) return
      const missed: ChatMessage[] = []
      arrivals.add(missed)
      const due = dueConfig()
      const reply = await api.getMsgList<MsgListData>({ ...params, mid })
      arrivals.delete(missed)
      callback?.(reply)
      // Another member may have signed in meanwhile.
      if (mid !== memberCode()) return
      if (!succeeded(reply) || !isRecord(reply.data)) return void takeAwaited(this, false)
      const { chat, contact, note, res } = reply.data
      const settings = settingsOf(chat)
      if (!empty(settings)) takeConfig(settings, due)
      void sendConfig()
      // Accept a book of empty lists, too: new members have one, and the home page waits for it.
      const groups = contact && Object.keys(contact).length > 0 && this.preContact(contact)
      if (groups) this.joinGroup(contact)
      if (!empty(note)) $uStore('vuex_notelist', listOf(note))
      if (!empty(res)) this.sortMsgList(withArrivals(rows(res), missed), true)
      else if (groups) this.sortMsgList(withoutLostGroups(contact), true)
      for (const row of takeAwaited(this, true)) announce(this, row)
      await groups
    },

    _isListComing: () => arrivals.size > 0,

    joinGroup(contact = {}) {
      const { uniquecode: mid, school_id, grade_ids } = stored.vuex_user.userInfo ?? {}
      if (!mid) return
      const book = empty(contact) ? stored.vuex_contact : contact
      // At launch, the contact book isn't loaded yet, so use the groups in the stored conversations.
      const talks = empty(book) ? stored.vuex_msglist.filter(({ type }) => type === 'group') : []
      const channels = [
        ...(school_id ? split(grade_ids).map((grade) => `${school_id}#${grade}`) : []),
        ...talks.map(({ id }) => id),
        ...rows(book.schooles).map(({ uniquecode }) => uniquecode),
        ...[book.departes, book.classes, book.groupes].flatMap((groups) =>
          rows<Open>(groups).map(({ fromid }) => fromid),
        ),
      ]
      const groupes = channels.filter((channel) => !empty(channel)).join()
      if (groupes) void this.$socket.groupin({ mid, clientid: stored.vuex_device.clientid, groupes })
    },

    async getNoticeList(params = {}, silent = false) {
      const mid = memberCode()
      if (!mid) return
      const reply = await api.getMessage<NoticeData>({ ...params, mid, flag: 'receive', msgstatus: 0 })
      if (mid !== memberCode()) return
      // The user may not have requested the list, so only show messages from the service, not network errors.
      if (!succeeded(reply) && reply.status !== undefined) toast(reply.msg)
      if (!succeeded(reply) || !isRecord(reply.data)) return
      const { receive, send, total } = reply.data
      const known = stored.vuex_noticelist
      const isNews = whole(total) > 0 && (empty(known) || whole(total) > whole(known.nototal))
      if (isNews && !silent) this.sendAudio()
      $uStore('vuex_noticelist', { no: rows(receive), deal: [], send: rows(send), nototal: whole(total) })
      this.getMsgnum()
    },

    sortMsgList(list = [], replace = false, returnOnly = false) {
      const { userInfo, config } = stored.vuex_user
      const known = stored.vuex_msglist
      const merged = list.length === 1 ? exchange(known, list[0]) : list.length ? list : known
      const sorted = arrange(replace ? list : merged, userInfo?.schoolcode, parse<Open>(config, {}).top)
      if (!returnOnly) $uStore('vuex_msglist', sorted)
      this.getMsgnum(sorted)
      return returnOnly ? sorted : undefined
    },

    getMsglistContent(content, msg = 1, kindOnly = false, item = {}) {
      const isItem = isRecord(kindOnly)
      const { label, word } = describeMessage(content, msg, isItem ? kindOnly : item)
      return kindOnly && !isItem ? word : label
    },

    getMsgnum(list = []) {
      if (getSystem('android') && empty(stored.vuex_user.tabshow)) {
        events.emit('hidden-tabbar-dot', CONTACT_TAB)
        return 0
      }
      const conversations = list.length ? list : stored.vuex_msglist
      const messages = conversations.reduce((sum, entry) => sum + unread(entry), 0)
      const badge = messages + whole(stored.vuex_noticelist.nototal)
      const isWaiting = messages > 0 || conversations.some(({ notice }) => whole(notice) > 0)
      if (!isWaiting) events.emit('hidden-tabbar-dot', CONTACT_TAB)
      else if (this.getTabshow()) events.emit('show-tabbar-dot', CONTACT_TAB, badge)
      return badge
    },
  },
})
