import type { Reply } from '@/lib/http'
import type { ChatIdentity, ContactBook, Conversation, Loose, Open } from '@/store'

/** Whom the open chat is with. */
export interface ChatTarget extends ChatIdentity {
  id: string
  type: 'friend' | 'group'
  username: string
}

/** A message as it goes out: the sender's identity with the message's own fields. */
export interface OutgoingMessage extends ChatIdentity {
  uuid?: string
  content?: string
  msg?: number
}

/** A chat message as the socket brings it. */
export interface ChatMessage extends Open {
  type?: string
  mine?: boolean | number
  /** Member code of the sender. */
  id?: string
  /** The group, or the member that it was written to. */
  toId?: Loose
  cid?: Loose
  uuid?: string
  content?: string
  msg?: Loose
  /** Seconds since the epoch. */
  timestamp?: Loose
  username?: string
  avatar?: string
  system?: boolean
  send?: string
}

export interface ChatServices {
  /** Files a message from the socket in the list of conversations, and tells the member of it. */
  _getChatMessage(message: ChatMessage): void
  /** Fetches the conversations, the address book and the chat settings. */
  getMsgList(params?: Open, callback?: (reply: Reply) => void): Promise<void>
  /** Joins the socket's channels of everything that the member belongs to. */
  joinGroup(contact?: ContactBook): void
  /** Fetches the unread system messages; `silent` plays no sound for new ones. */
  getNoticeList(params?: Open, silent?: boolean): Promise<void>
  /** Takes in a whole list, or one conversation, and stores or returns all in their order. */
  sortMsgList(list?: Conversation[], replace?: boolean, returnOnly?: boolean): Conversation[] | undefined
  /** What stands for a message in lists and notifications, or with `kindOnly` the word for its kind. */
  getMsglistContent(content: unknown, msg?: Loose, kindOnly?: boolean | Open, item?: Open): string
  /** The number on the badge; shows or hides the dot of the contact tab. */
  getMsgnum(list?: Conversation[]): number
  /** The chat target for whatever was tapped: a person, a group or a conversation. */
  getChatTo(record?: Open): ChatTarget | false
  /** Sends a message; what can't go out at once waits for the connection. */
  chatSend(mine?: OutgoingMessage, to?: ChatIdentity): Promise<unknown>
  /** The address of a message's media, or the fields of a voice, a file or a link. */
  getMedia(item: Open, domain?: string, cdn?: string): string | string[]
  /** Whether a content is of the kinds named: one of a list, all of a comma text. */
  getContenttype(content: unknown, kinds: string | string[], msg?: Loose, positive?: boolean): boolean
  getChatContent(text: string, type?: number, msg?: Loose): string
  /** Whether the tabs of the lessons and the contacts take badges. */
  getTabshow(): boolean
}

declare module './app' {
  interface App extends ChatServices {}
}
