/*
 * Checks how messages are sent as ordinary requests while the socket is disconnected: in order,
 * without loss, and with refusals told to their writer. Each test decides how `net.request`
 * answers, lets `writeThree` write three messages, and looks at what was filed, what still waits
 * in `unechoed` and which events were heard. The answers must be set before writing, as the first
 * request leaves during `writeThree`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getServerUnixTime } from '@/lib/time'
import { events } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import { net } from '@/runtime/net'
import { withoutRoom } from '@/runtime/storage.fixture'
import { $uStore, state } from '@/store'
import { openApp } from './testing'

let opened: ReturnType<typeof openApp>
let filed: string[]

beforeEach(() => {
  vi.restoreAllMocks()
  localStorage.clear()
  filed = []
  opened = openApp({ appNetwork() {} })
  opened.app.$socket.logout().catch(() => undefined)
  $uStore('vuex_user.userInfo', { uniquecode: 'usr1' })
})
afterEach(() => opened.close())

/** A service that answers the first request like this, and accepts all later messages. */
function firstReply(statusCode: number, data: unknown) {
  vi.spyOn(net, 'request')
    .mockImplementation(async (request) => {
      // The message is JSON inside JSON, so its word is searched for after 'content' rather than
      // parsed. The request that gets the first reply never comes here, so `filed` lacks it. A
      // request without one of the words adds ''.
      filed.push(/one|two|three/.exec(JSON.stringify(request.data).split('content')[1])?.[0] ?? '')
      return { statusCode: 200, data: { status: 200 }, errMsg: 'request:ok' }
    })
    .mockResolvedValueOnce({ statusCode, data, errMsg: 'request:ok' })
}

async function writeThree() {
  for (const content of ['one', 'two', 'three'])
    opened.app.chatSend({ id: 'usr1', content }, { id: 'usr2' }).catch(() => undefined)
  await vi.waitFor(() => expect(net.request).toHaveBeenCalled())
  // One more turn of the timers lets the first answer take effect before a test looks at the
  // result.
  await new Promise((resolve) => setTimeout(resolve))
}

test.each([
  [502, '<html>Bad Gateway</html>'],
  [502, { message: 'Bad Gateway' }],
  [503, { status: 503 }],
  [429, { status: 429 }],
  [200, '<html>Hotel network</html>'],
  [200, { status: 101, msg: '登录已更新，请重试', token: 'b' }],
  [200, { status: 404 }],
])('with the socket down, no message overtakes one that met %i %j', async (statusCode, page) => {
  firstReply(statusCode, page)
  await writeThree()
  // Empty means that neither 'two' nor 'three' was sent after the first request failed.
  expect(filed).toEqual([])
  // This event starts another round, in which 'one' is sent again, still ahead of the others.
  events.emit('socketClose')
  await vi.waitFor(() => expect(filed).toEqual(['one', 'two', 'three']))
})

test('a message that the service refuses holds up no other, and its writer is told why', async () => {
  const heard = vi.fn()
  const stopListening = events.on('chat-message', heard)
  firstReply(200, { status: 400, msg: '不能发送' })
  await writeThree()
  await vi.waitFor(() => expect(filed).toEqual(['two', 'three']))
  stopListening()
  const [{ mine }] = opened.app.$socket.refused
  expect(mine.content).toBe('one')
  const line = { system: true, toId: 'usr2', uuid: mine.uuid, reason: '不能发送' }
  // The whole list of calls is compared, so the two accepted messages must not raise this event.
  expect(heard.mock.calls).toEqual([[expect.objectContaining(line)]])
  expect(opened.app.$socket.unechoed).toEqual([])
})

test('where no socket connects, the list of conversations shows what was stored, and not what was refused', async () => {
  $uStore('vuex_chat.mine', { id: 'usr1' })
  $uStore('vuex_msglist', [{ id: 'usr2', type: 'friend', cid: '7', content: '早', timestamp: 1 }])
  firstReply(200, { status: 200 })
  // This replaces only the lasting answer; the single reply set above is still used first. So
  // 'one' is stored, while 'two' and 'three' are refused.
  vi.mocked(net.request).mockResolvedValue({ statusCode: 200, data: { status: 400 }, errMsg: 'request:ok' })
  await writeThree()
  // A precision of -1 allows a difference below 10 / 2 = 5, for the time that passes during the
  // test.
  const now = expect.closeTo(getServerUnixTime(), -1)
  expect(state.vuex_msglist).toMatchObject([{ cid: '7', content: 'one', timestamp: now }])
})

test('a refusal that comes after the socket has opened is left to the socket, which repeats the message', async () => {
  const heard = vi.fn()
  const stopListening = events.on('chat-message', heard)
  const { $socket } = opened.app
  vi.spyOn(net, 'request').mockImplementation(async () => {
    // The socket opens while the request is under way, so `postWaiting` stops before it reads the
    // refusal, and all three messages stay in the list.
    $socket.socketStart = true
    return { statusCode: 200, data: { status: 400, msg: '不能发送' }, errMsg: 'request:ok' }
  })
  await writeThree()
  stopListening()
  expect([heard.mock.calls, $socket.unechoed.length, $socket.refused]).toEqual([[], 3, []])
})

test('a message waits for its writer to sign in again, also where no socket connects', async () => {
  const { app } = opened
  vi.spyOn(net, 'request').mockResolvedValue({ errMsg: 'request:fail' })
  await writeThree()
  app.$socket.logout().catch(() => undefined)
  expect(app.$socket.unechoed).toEqual([])
  void app.loginSocket()
  // Logging out took the messages from the list, and the login of the same person brings them
  // back.
  expect(app.$socket.unechoed).toHaveLength(3)
})

test('the writer is warned, once, when waiting messages find no room in the storage', async () => {
  const modal = vi.spyOn(feedback, 'modal')
  vi.spyOn(net, 'request').mockResolvedValue({ errMsg: 'request:fail' })
  await writeThree()
  expect(modal).not.toHaveBeenCalled()
  vi.spyOn(globalThis, 'localStorage', 'get').mockReturnValue(withoutRoom(localStorage))
  await writeThree()
  // All three new messages are unsaved, but the first one warned about is remembered and still
  // waiting, which keeps later rounds silent.
  expect(modal).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ content: expect.stringContaining('存储空间不足') }),
  )
})
