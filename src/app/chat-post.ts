import { api } from '@/lib/api/start-up'
import type { SocketClient, WaitingChat } from '@/lib/socket'
import { empty, stringify } from '@/lib/utils'

/** Answered for already. The socket brings these again all the same, for their echo. */
const posted = new WeakSet<WaitingChat>()
let posting = false

/**
 * While the socket is down, the messages that wait for it go out as ordinary requests, too: one after the other, so
 * that none overtakes another. The service files a message once, whichever way it takes.
 */
export async function postWaiting(socket: SocketClient): Promise<void> {
  if (posting) return
  posting = true
  const next = () => (socket.socketStart ? undefined : socket.unechoed.find((chat) => !posted.has(chat)))
  for (let chat = next(); chat; chat = next()) {
    const reply = await api.chatMessage({ mine: stringify(chat.mine), to: stringify(chat.to) })
    // Without an answer this way is blocked as well, and the others must not go first.
    if (empty(reply)) break
    posted.add(chat)
  }
  posting = false
}
