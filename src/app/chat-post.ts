import { api } from '@/lib/api/start-up'
import type { Reply } from '@/lib/http'
import type { SocketClient, WaitingChat } from '@/lib/socket'
import { stringify } from '@/lib/utils'
import { feedback } from '@/runtime/feedback'

/** Answered for already. The socket brings these again all the same, for their echo. */
const posted = new WeakSet<WaitingChat>()
const warned = new WeakSet<WaitingChat>()
let posting = false

const TOO_MANY_REQUESTS = 429
const FIRST_SERVER_ERROR = 500

/** Whether the service filed or refused the message. A gateway's error page, as text or as JSON, is neither. */
function isAnswer(reply: Reply<unknown>): boolean {
  const status = Number(reply.status)
  return status < FIRST_SERVER_ERROR && status !== TOO_MANY_REQUESTS
}

/** Says once, not for every further message, that what waits would not survive a restart. */
function warnOfUnsaved(socket: SocketClient): void {
  const unsaved = socket.unechoed.filter((chat) => chat.unsaved && !posted.has(chat))
  if (!unsaved.length || unsaved.some((chat) => warned.has(chat))) return
  warned.add(unsaved[0])
  const content = '存储空间不足，消息发出前请不要关闭或刷新应用'
  void feedback.modal({ content, showCancel: false, ofApp: true })
}

/**
 * While the socket is down, the messages that wait for it go out as ordinary requests, too: one after the other, so
 * that none overtakes another. The service files a message once, whichever way it takes.
 */
export async function postWaiting(socket: SocketClient, isReachable = true): Promise<void> {
  warnOfUnsaved(socket)
  if (posting || !isReachable) return
  posting = true
  const next = () => (socket.socketStart ? undefined : socket.unechoed.find((chat) => !posted.has(chat)))
  for (let chat = next(); chat; chat = next()) {
    const reply = await api.chatMessage({ mine: stringify(chat.mine), to: stringify(chat.to) })
    // Without an answer this way is blocked as well, and the others must not go first.
    if (!isAnswer(reply)) break
    posted.add(chat)
  }
  posting = false
}
