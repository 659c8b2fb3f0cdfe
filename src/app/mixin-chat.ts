import { toRaw } from 'vue'
import { $base } from '@/config/base'
import { chatMsgType, FIELD_MARK, getContent, parseContent } from '@/lib/chat-content'
import { trim, uuid } from '@/lib/text'
import { attempt, empty, toText } from '@/lib/utils'
import { state, type ChatIdentity, type Loose, type Open } from '@/store'
import { appService } from './app'
import { isOfKind } from './chat-kinds'
import { postWaiting } from './chat-post'
import { chatTarget, type ChatTarget } from './chat-target'
import messageList from './message-list'

/** A message as it goes out: the sender's identity with the message's own fields. */
interface OutgoingMessage extends ChatIdentity {
  uuid?: string
  content?: string
  msg?: Loose
}

interface ChatServices {
  /** The chat target for whatever was tapped: a person, a group or a conversation. */
  getChatTo(record?: Open): ChatTarget | false
  /**
   * Sends a message. Once it has passed the checks it is safe: "sendSocketMessage:fail" only says that it waits for
   * the connection, so nobody needs to send it again.
   */
  chatSend(mine?: OutgoingMessage, to?: ChatIdentity): Promise<unknown>
  /** The address of a message's media, or the fields of a voice, a file or a link. */
  getMedia(item: Open, domain?: string, cdn?: string): string | string[]
  /** Whether a content is, or with `positive` false isn't, of the kinds named: one of a list, all of a comma text. */
  getContenttype(content: unknown, kinds: unknown, msg?: Loose, positive?: boolean): boolean
  /** The content of a message of that codec type; notices and mails go by their `msg`. */
  getChatContent(text: string, type?: number, msg?: Loose): string
  /** Whether the tabs of the lessons and the contacts take badges. */
  getTabshow(): boolean
}

declare module './app' {
  interface App extends ChatServices {}
}

const { notice, mail } = chatMsgType

export default appService<ChatServices>({
  mixins: [messageList],

  events: {
    // Each failed reconnect is also the moment to retry a request that failed.
    socketClose() {
      if (this.isLogin) void postWaiting(this.$socket, state.vuex_device.netStatus === 2)
    },
  },

  methods: {
    getChatTo: (record = {}) => chatTarget(record, toRaw(state).vuex_group),

    async chatSend(mine = {}, to = {}) {
      if (empty(mine) || empty(to)) throw 'mine or to is empty'
      if (toText(mine.id) === toText(to.id)) throw 'chat is self'
      if (!mine.content) throw 'content is empty'
      // By its uuid the service knows a message that reaches it twice.
      const sent = this.$socket.chat({ mine: { ...mine, uuid: mine.uuid || uuid() }, to })
      if (!this.$socket.socketStart) void postWaiting(this.$socket)
      return sent
    },

    getMedia(item, domain = '', cdn = '') {
      return attempt<string | string[]>(() => {
        const content = toText(parseContent(item.content))
        if (content.includes(FIELD_MARK)) return content.split(FIELD_MARK)
        const address = content || toText(item.path || item.url)
        return address && this.getLinkSrc(address, domain, cdn)
      }, '')
    },

    getContenttype: isOfKind,

    getChatContent(text, type = chatMsgType.text.type, msg = 1) {
      const own = [notice, mail].find((kind) => kind.msg === Number(msg))
      return getContent({ type: own?.type ?? type, content: trim(text) })
    },

    getTabshow() {
      const { tabshow, userInfo } = state.vuex_user
      return !empty(tabshow) && !empty(userInfo) && userInfo?.uniquecode !== $base.testnick
    },
  },
})
