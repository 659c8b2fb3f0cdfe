import { api } from '@/lib/api/start-up'
import { isMissing, succeeded } from '@/lib/http'
import type { SocketClient, WaitingChat } from '@/lib/socket'
import { getServerUnixTime } from '@/lib/time'
import { stringify, toText } from '@/lib/utils'
import { events } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import type { Open } from '@/store'
import type { App } from './app'

declare module '@/runtime/events' {
  interface GlobalEvents {
    /** Messages with these `uuid`s were stored while the socket is disconnected, so that no echo tells their ids. */
    'chat-posted': [uuids: string[]]
  }
}

const warned = new WeakSet<WaitingChat>()
let posting = false

/** Warns that unsent messages would be lost on a restart, once rather than for each message. */
function warnOfUnsaved(socket: SocketClient): void {
  const unsaved = socket.unechoed.filter(({ unsaved }) => unsaved)
  if (!unsaved.length || unsaved.some((chat) => warned.has(chat))) return
  warned.add(unsaved[0])
  const content = '存储空间不足，消息发出前请不要关闭或刷新应用'
  void feedback.modal({ content, showCancel: false, ofApp: true })
}

/** Handles an answer as the socket would, since some networks never let it connect. */
function take(app: App, { mine, to }: WaitingChat, answer: Open): Open {
  const [id, toId, uuid] = [mine.id, to.id, mine.uuid].map(toText)
  const line = { ...mine, id, toId, uuid, mine: true, ...answer }
  app.$socket.settle(line)
  app._getChatMessage(line)
  return line
}

/**
 * Sends the waiting messages as ordinary requests while the socket is disconnected, one at a time to keep their order.
 * The service stores a message only once, even if it also arrives over the socket.
 */
export async function postWaiting(app: App, isReachable = true): Promise<void> {
  const { $socket: socket } = app
  warnOfUnsaved(socket)
  if (posting || !isReachable) return
  posting = true
  const stored: string[] = []
  const next = () => (socket.socketStart ? undefined : socket.unechoed[0])
  for (let chat = next(); chat; chat = next()) {
    const reply = await api.chatMessage({ mine: stringify(chat.mine), to: stringify(chat.to) })
    // An open socket sends what is waiting, and hears the answers.
    if (socket.socketStart) break
    if (succeeded(reply)) {
      take(app, chat, { timestamp: getServerUnixTime() })
      stored.push(toText(chat.mine.uuid))
      // A service that doesn't know this request hasn't refused the message.
    } else if (isMissing(reply) && !reply.isAbsent)
      events.emit('chat-message', take(app, chat, { system: true, content: 'error', reason: reply.msg }))
    // Without an answer, or with a renewed session, stop: later messages must not arrive first.
    else break
  }
  posting = false
  if (stored.length) events.emit('chat-posted', stored)
}
