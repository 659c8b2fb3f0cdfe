import { toRaw } from 'vue'
import { $base } from '@/config/base'
import { chatMsgType, FIELD_MARK, getContent, parseContent } from '@/lib/chat-content'
import { trim, uuid } from '@/lib/text'
import { attempt, empty, toText } from '@/lib/utils'
import { late } from '@/runtime/late'
import { state, type ChatIdentity, type Loose, type Open } from '@/store'
import { appService } from './app'
import { isOfKind } from './chat-kinds'
import { chatTarget, type ChatTarget } from './chat-target'
import messageList from './message-list'

/** A message to send: the sender's identity and the message's own fields. */
interface OutgoingMessage extends ChatIdentity {
  uuid?: string
  content?: string
  msg?: Loose
}

interface ChatServices {
  /** Returns whom to chat with, for a record of a person, group or conversation. */
  getChatTo(record?: Open): ChatTarget | false
  /**
   * Sends a message. If it rejects with "sendSocketMessage:fail", the message is queued until there is a connection,
   * and must not be sent again.
   */
  chatSend(mine?: OutgoingMessage, to?: ChatIdentity): Promise<unknown>
  /** The address of a message's media, or the fields of a voice message, file or link. */
  getMedia(item: Open, domain?: string, cdn?: string): string | string[]
  /** Whether a message is of these kinds: any of a list, or all of a comma text. With `positive` false, the opposite. */
  getContenttype(content: unknown, kinds: unknown, msg?: Loose, positive?: boolean): boolean
  /** Creates a message's content for a type of the codec. Notices and mails are identified by `msg`. */
  getChatContent(text: string, type?: number, msg?: Loose): string
  /** Whether the lessons and contacts tabs can show badges. */
  getTabshow(): boolean
}

declare module './app' {
  interface App extends ChatServices {}
}

const { notice, mail } = chatMsgType
const { postWaiting } = late(() => import('./chat-post'))

export default appService<ChatServices>({
  mixins: [messageList],

  events: {
    // Called after each failed reconnect, which is a good moment to retry the failed requests, too.
    socketClose() {
      if (this.isLogin) postWaiting(this, state.vuex_device.netStatus === 2).catch(() => undefined)
    },
  },

  methods: {
    getChatTo: (record = {}) => chatTarget(record, toRaw(state).vuex_group),

    async chatSend(mine = {}, to = {}) {
      if (empty(mine) || empty(to)) throw 'mine or to is empty'
      if (toText(mine.id) === toText(to.id)) throw 'chat is self'
      if (!mine.content) throw 'content is empty'
      // By its uuid, the service recognises a message that it receives twice.
      const sent = this.$socket.chat({ mine: { ...mine, uuid: mine.uuid || uuid() }, to })
      if (!this.$socket.socketStart) postWaiting(this).catch(() => undefined)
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
