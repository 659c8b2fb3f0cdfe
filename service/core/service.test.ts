/*
 * Checks the service from outside, with real HTTP requests and WebSocket frames, from sign-in and
 * chat to uploads and malformed input. Each test gets a fresh service in `running`, which the
 * helpers read when they are called, so a test may put a restarted one in its place. `connect`
 * joins both channels: it takes the connection's id from the `hello` frame, names it in the HTTP
 * sign-in and then sends `login`, in this order because a login needs a signed-in request that
 * named the connection. State that replies don't show is read from `running.service`.
 */
import { readdirSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { startService } from '../index.ts'
import { ACCOUNTS, PASSWORD } from '../seed/index.ts'

type Running = Awaited<ReturnType<typeof startService>>
// eslint-disable-next-line @typescript-eslint/no-explicit-any -- replies are read as a peer reads them
type Json = any
/**
 * `status` mixes types: success is the number 200, while answers about the token are the strings
 * '101' and '102'. `toBe` tells them apart, so expectations must use the right type.
 */
type Reply = { status: number | string; msg: string; data: Json; token?: string }

let running: Running

beforeEach(async () => {
  running = await startService()
})
// Returns the promise of `close`, so the next test starts after the service is down. It reads
// `running` late and therefore also closes a restarted service.
afterEach(() => running.close())

/**
 * Parses the body whatever the HTTP status is, since refusals are JSON too. Their `status` is the
 * field in the body, not the one of the response.
 */
async function get(path: string, params: Record<string, string | number> = {}, token = ''): Promise<Reply> {
  const query = new URLSearchParams(Object.entries(params).map(([name, value]) => [name, String(value)]))
  const response = await fetch(`${running.url}/api${path}?${query}`, { headers: { authorization: token } })
  return response.json() as Promise<Reply>
}

async function post(path: string, body: unknown, token = ''): Promise<Reply> {
  const headers = { authorization: token, 'content-type': 'application/json' }
  const response = await fetch(`${running.url}/api${path}`, {
    method: 'POST',
    headers,
    body: JSON.stringify(body),
  })
  return response.json() as Promise<Reply>
}

/**
 * `more` is spread last, so it can add `port` or `clientid` and could also replace the name or the
 * password.
 */
const signIn = (nick: string, more = {}) => get('/Unit.Member/pwdLogin', { nick, pwd: PASSWORD, ...more })

interface Device {
  id: string
  code: string
  token: string
  /**
   * Grows with each frame and is never emptied, so counts run from the start of the connection.
   */
  heard: { type: string; data: Json; fromclient: string; unique: string }[]
  send: (type: string, data?: unknown) => void
  /**
   * Resolves to the data of the frame with this number among those of its type, counted from 1,
   * and at once if it is already there.
   */
  hears: (type: string, count?: number) => Promise<Json>
  socket: WebSocket
}

/** Connects a device, and signs in if an account is given. */
async function connect(nick?: string): Promise<Device> {
  const socket = new WebSocket(running.socketUrl)
  const heard: Device['heard'] = []
  // Attached before the first `await`, so the `hello` frame can't slip by.
  socket.on('message', (raw) => heard.push(JSON.parse(String(raw))))
  // `waitFor` repeats the callback until it stops throwing. With two `login` frames in the record,
  // `hears('login', 2)` returns the second; with one it keeps waiting, and a timeout reports
  // "heard 1 of 2 login".
  const hears = (type: string, count = 1) =>
    vi.waitFor(() => {
      const frames = heard.filter((frame) => frame.type === type)
      if (frames.length < count) throw new Error(`heard ${frames.length} of ${count} ${type}`)
      return frames[count - 1]!.data
    })
  // After this the socket is open for sending, and `heard[0]` exists for the id below.
  await hears('hello')
  const send = (type: string, data: unknown = {}) =>
    socket.send(JSON.stringify({ type, data, from: 'phone' }))
  const device = { id: heard[0]!.fromclient, code: '', token: '', heard, send, hears, socket }
  if (!nick) return device
  // The sign-in has to name the connection before the `login` frame goes out, or that frame would
  // wait for a confirmation.
  const { data, token = '' } = await signIn(nick, { clientid: device.id })
  send('login', { mid: data.uniquecode, clientid: device.id })
  await hears('login')
  // The copy shares the `heard` array with the listener, so frames that arrive later show up in it
  // too.
  return { ...device, code: data.uniquecode, token }
}

test('every demo account signs in at its portal, and refusals say why', async () => {
  for (const { account } of ACCOUNTS) {
    const port = account.startsWith('bureau') ? 'bureau' : 'school'
    const reply = await signIn(account, { port })
    // The account is part of the compared list so that a failure in the loop says which one it
    // was.
    expect([account, reply.status, reply.data.port]).toEqual([account, 200, port])
    expect(reply.token).toMatch(/^\w{40,}$/)
    expect(JSON.stringify(reply)).not.toContain(PASSWORD)
  }
  // Without a `port` the bureau's account isn't found, though the loop above has just signed it in
  // at its own portal.
  expect((await signIn('bureau')).msg).toMatch(/账号不存在$/)
  expect((await get('/Unit.Member/pwdLogin', { nick: 'teacher', pwd: 'wrong' })).msg).toMatch(/密码不正确$/)
  // Several accounts share this mobile number, so it doesn't identify anybody. With the owner's
  // initials in front of it, the same number leads to one member.
  expect((await signIn('13800009999')).msg).toMatch(/^多个账号/)
  const owner = running.service.school.members.find(({ mobile }) => mobile === '13800009999')!
  expect((await signIn(`${owner.initials}13800009999`)).data.uniquecode).toBe(owner.uniquecode)
  expect((await get('/Unit.Member/wxLogin', { code: 'unknown' })).msg).toContain('未绑定')
  // The first login by code yields a key, and the second signs in with that key as `openid`,
  // without the code.
  const { wxkey } = (await get('/Unit.Member/wxLogin', { code: 'test-weixin' })).data
  expect((await get('/Unit.Member/wxLogin', { openid: wxkey })).data.nick).toBe('teacher')
})

test('the token is checked, renewed when old, and a guest stays a guest', async () => {
  expect((await get('/Chat/getMsgList', {}, 'made up')).status).toBe('102')
  const { token = '' } = await signIn('teacher')
  expect((await get('/Chat/getMsgList', {}, token)).status).toBe(200)

  // Ages the session by a day instead of waiting. The next request is then answered with '101' and
  // a new token in place of the data.
  running.service.school.sessions.get(token)!.since -= 24 * 3600 * 1000
  const renewed = await get('/Chat/getMsgList', {}, token)
  expect(renewed.status).toBe('101')
  expect((await get('/Chat/getMsgList', {}, renewed.token)).status).toBe(200)
  // Another tab still uses the old token, and receives the new one.
  expect(await get('/Chat/getMsgList', {}, token)).toMatchObject({ status: 200, token: renewed.token })
  // A renewed token still works for a while, so that other tabs can change over. Another 11
  // minutes take the old one past that time, and the new one isn't affected.
  running.service.school.sessions.get(token)!.since -= 11 * 60 * 1000
  expect((await get('/Chat/getMsgList', {}, token)).status).toBe('102')
  expect((await get('/Chat/getMsgList', {}, renewed.token)).status).toBe(200)

  const guest = await get('/Unit.Member/pwdLogin', { guest: 1 })
  expect(guest.data.guest).toBe(1)
  expect((await get('/Chat/getMsgList', {}, guest.token)).msg).toBe('游客无此功能')
  const device = await connect()
  device.send('login', { mid: guest.data.uniquecode, clientid: device.id })
  // Sent after the login on the same socket, so its answer shows that the login has been handled.
  // Only then does the absence of `loginerror` prove something.
  device.send('online', device.id)
  await device.hears('online')
  expect(device.heard.map(({ type }) => type)).not.toContain('loginerror')
})

test('an operation that is not there yet says so, and the console names it once', async () => {
  // Replaces the console's output and counts it: two requests for the same unknown operation must
  // lead to one warning.
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  expect((await get('/Course.Unknown/index')).status).toBe(404)
  expect((await get('/Course.Unknown/index')).msg).not.toBe('')
  expect(warn).toHaveBeenCalledTimes(1)
})

test('the address book holds one own people: a parent sees no other family, a stranger nobody', async () => {
  const book = async (nick: string) => {
    const { token } = await signIn(nick)
    return (await get('/Chat/getMsgList', {}, token)).data.contact
  }
  const teacher = await book('teacher')
  expect(teacher.classes.map((c: { username: string }) => c.username)).toEqual(['七年级1班', '七年级2班'])
  expect(teacher.mems.length).toBeGreaterThan(20)
  expect(teacher.parmem.length).toBeGreaterThan(20)

  const parent = await book('parent')
  expect(parent.classes).toHaveLength(2)
  expect(parent.parmem.map((p: { username: string }) => p.username)).toEqual(['陆嘉树', '夏婉清'])
  expect(parent.stumem.every((student: { mobile: string }) => student.mobile === '')).toBe(true)
  // `toMatchObject` also compares the length of an array, so this expects exactly one entry, which
  // has no school.
  expect((await book('newcomer')).mems).toMatchObject([{ school_id: 0 }])
})

test('a message reaches the other person and the own devices once, however often it is sent', async () => {
  const [teacher, parent] = await Promise.all([connect('teacher'), connect('parent')])
  // The three sends below share this `uuid`, by which they count as one message, over the socket
  // as well as over HTTP.
  const mine = { id: parent.code, uuid: 'u1', content: '老师好', msg: 1 }
  const to = { id: teacher.code, type: 'friend' }
  parent.send('chat', { mine, to })
  parent.send('chat', { mine, to })
  await post('/Chat/chatMessage', { mine: JSON.stringify(mine), to: JSON.stringify(to) }, parent.token)
  // A repeated send is answered to its sender again, hence the second frame. It is marked as
  // `mine`, unlike the one the teacher gets.
  expect(await parent.hears('chat', 2)).toMatchObject({ uuid: 'u1', mine: true, toId: teacher.code })
  const received = await teacher.hears('chat')
  expect(received).toMatchObject({ id: parent.code, username: '陆嘉树', content: '老师好', mine: false })
  // By now the sender has two answers and the HTTP request has returned, so a count of one isn't
  // merely early.
  expect(teacher.heard.filter(({ type }) => type === 'chat')).toHaveLength(1)

  // The list of conversations has the message under its sender's code, with the same `cid` as the
  // live frame. A device that was offline thus finds the same message.
  const { res } = (await get('/Chat/getMsgList', {}, teacher.token)).data
  expect(res.find((entry: { id: string }) => entry.id === parent.code).cid).toBe(received.cid)
})

test('reading marks what was written to the reader, while notices wait to be confirmed', async () => {
  const [teacher, parent] = await Promise.all([connect('teacher'), connect('parent')])
  const { school } = running.service
  const group = school.classes[3]!.fromid
  // `cid` is an upper bound when a conversation is read: 9999 lies above the messages here and so
  // covers the whole conversation.
  const read = (sid: string, cid: number, more = {}) =>
    post('/Chat/setChatRead', { mid: parent.code, sid, cid, ...more }, parent.token)
  // Goes by the stored messages, in their order, and not by what the reply claims to have marked.
  const readBy = () =>
    school.chat.messages.filter(({ reader }) => reader.includes(parent.code)).map(({ cid }) => cid)
  const before = readBy()

  const notice = school.chat.messages.findLast(({ toId, msg }) => toId === group && msg === 8)!
  // A plain message after the notice. Reading up to it passes the notice, which must stay unread
  // all the same.
  const talk = school.chat.messages.find(
    ({ toId, msg, cid }) => toId === group && msg === 1 && cid > notice.cid,
  )!
  expect((await read(group, 9999)).data).toBe(1)
  expect(readBy()).toEqual([...before, talk.cid])
  // With this key the notice itself is confirmed. The answer is again 1, for the one message that
  // changed.
  expect((await read(group, notice.cid, { key: 'notice' })).data).toBe(1)
  // The parent must not get messages meant for the teacher.
  expect((await read(teacher.code, 9999)).data).toBe(0)
  expect((await read('sch101-teach', 9999)).status).toBe(400)
  // The talk and the notice make two; the refused calls have added nothing.
  expect(readBy().length).toBe(before.length + 2)
})

test('nobody speaks in another name, into a foreign group, or steers a foreign device', async () => {
  const [teacher, parent, other] = await Promise.all([connect('teacher'), connect('parent'), connect()])
  const content = '……'
  parent.send('chat', { mine: { id: teacher.code, content }, to: { id: teacher.code } })
  parent.send('chat', { mine: { id: parent.code, content }, to: { id: 'sch101-teach', type: 'group' } })
  // The first chat, sent under the teacher's code, gets an answer as well, so the refusal for the
  // group is the second frame.
  expect(await parent.hears('chat', 2)).toMatchObject({
    system: true,
    content: 'error',
    reason: '您已不在该群，不能发送消息',
    toId: 'sch101-teach',
  })

  // Four commands from a parent: two for the teacher's signed-in device, then two for a connection
  // without a login. Just the last, which sends a file, may arrive.
  parent.send('cmd', { mid: teacher.id, type: 'exitapp' })
  parent.send('cmd', { mid: teacher.id, type: 'cmdMessage', data: { cmd: 'classover' } })
  parent.send('cmd', { mid: other.id, type: 'server-restore' })
  parent.send('cmd', { mid: other.id, type: 'cmdMessage', data: { action: 'sendfile' } })
  expect(await other.hears('cmdMessage')).toEqual({ action: 'sendfile' })
  // Exact lists of types, so a command that slipped through would show. They are read after the
  // last of the four has arrived.
  expect(other.heard.map(({ type }) => type)).toEqual(['hello', 'cmdMessage'])
  expect(teacher.heard.map(({ type }) => type)).toEqual(['hello', 'login'])

  // A login is only accepted if a signed-in request has named this connection.
  running.service.live.loginPatience = 100
  other.send('login', { mid: teacher.code, clientid: other.id })
  other.send('login', { mid: 'usr0' })
  // A known member's login fails with 'error' once the patience has run out, an unknown code with
  // 'has'. The second login stays behind the first, so the answers keep this order.
  expect(await other.hears('loginerror')).toBe('error')
  expect(await other.hears('loginerror', 2)).toBe('has')
})

test('a group hears its members, once they joined and as long as they belong to it', async () => {
  const [teacher, student, office] = await Promise.all([
    connect('teacher'),
    connect('student'),
    connect('office'),
  ])
  const group = running.service.school.classes[3]!.fromid
  // `groupes` is a comma list. The office asks for the class's group as well, but doesn't belong
  // to it.
  for (const device of [teacher, student, office]) device.send('groupin', { groupes: `101#8,${group}` })
  // Joining has no answer that could be awaited. `online` follows it on the same socket, so its
  // answer shows that the join is done. Without this the chat could be sent before the teacher is
  // in the group.
  await Promise.all(
    [teacher, student, office].map((device) => (device.send('online', device.code), device.hears('online'))),
  )

  student.send('chat', {
    mine: { id: student.code, uuid: 'g', content: '到' },
    to: { id: group, type: 'group' },
  })
  expect(await teacher.hears('chat')).toMatchObject({ toId: group, type: 'group', id: student.code })
  // Looked at after the teacher has received the message, so the office would have been served in
  // the same round.
  expect(office.heard.some(({ type }) => type === 'chat')).toBe(false)
})

test('messages that wait for the login go out in order, after a restart too', async () => {
  const parent = await connect('parent')
  await running.close()
  // The same `school` keeps members and sessions, so the parent's old token stays valid. The new
  // service goes into `running`, where the helpers and `afterEach` look for it.
  running = await startService({ port: running.port, school: running.service.school })

  const teacher = await connect('teacher')
  const phone = await connect()
  for (const uuid of ['a', 'b', 'c']) {
    // Sent before the connection has a login, and even before its `login` frame, so the three
    // messages have to be kept.
    phone.send('chat', { mine: { id: parent.code, uuid, content: uuid }, to: { id: teacher.code } })
  }
  phone.send('login', { mid: parent.code })
  // Names the connection with the parent's token from before the restart. This confirms the login,
  // and the waiting messages go out.
  await get('/Base/index', { clientid: phone.id }, parent.token)
  await teacher.hears('chat', 3)
  expect(teacher.heard.filter(({ type }) => type === 'chat').map(({ data }) => data.uuid)).toEqual([
    'a',
    'b',
    'c',
  ])
})

test('a member’s devices know of each other and can sign one another out', async () => {
  const [first, second] = [await connect('teacher'), await connect('teacher')]
  // The first `login` frame answers the device's own login. The second comes when the other device
  // signs in, and lists both.
  expect(await first.hears('login', 2)).toEqual({ [first.id]: 'phone', [second.id]: 'phone' })
  first.send('online', `${second.id},gone`)
  expect(await first.hears('online')).toEqual({ [second.id]: 'phone', gone: '' })
  first.send('cmd', { mid: second.id, type: 'exitapp' })
  await second.hears('exitapp')
  // Passing on `exitapp` isn't reported as a success yet; the report comes when the other device
  // has in fact logged out.
  expect(first.heard.some(({ type }) => type === 'cmdMessage')).toBe(false)
  second.send('logout', {})
  expect(await first.hears('cmdMessage')).toEqual({ type: 'exitapp', data: 'success' })
  // The list sent after the logout has just the device that remains.
  expect(await first.hears('logout')).toEqual({ [first.id]: 'phone' })
})

test('a system message is announced, listed as pending, and handled by its reader alone', async () => {
  const [teacher, office] = await Promise.all([connect('teacher'), connect('office')])
  const pending = async () => (await get('/Message/index', { msgstatus: 0 }, teacher.token)).data.total
  const before = await pending()
  await post('/Message/add', { receive: teacher.code, remark: '请到教务处', msg_type: 8 }, office.token)
  const { id, content } = await teacher.hears('notice')
  expect(content).toBe('请到教务处')

  // The office names the teacher as reader, but the request runs under its own token, so the
  // message stays pending. The same body with the teacher's token settles it.
  await post('/Message/update', { id, reader: teacher.code }, office.token)
  expect(await pending()).toBe(before + 1)
  await post('/Message/update', { id, reader: teacher.code }, teacher.token)
  expect(await pending()).toBe(before)
  // The handled message is the first entry of its list.
  expect((await get('/Message/index', { msgstatus: 1 }, teacher.token)).data.receive[0].id).toBe(id)
})

async function upload(name: string, content: BlobPart, fields: Record<string, string> = {}, token = '') {
  const form = new FormData()
  form.append('file', new Blob([content]), name)
  // The fields follow the file in the form, so the service meets a key such as `noexpire` after
  // the file's content.
  for (const [field, value] of Object.entries(fields)) form.append(field, value)
  // No content type is set: `fetch` derives it from the form, with the boundary that separates the
  // parts.
  const headers = { authorization: token }
  const response = await fetch(`${running.url}/api/Base/upload`, { method: 'POST', headers, body: form })
  // The body stays text, since refusals of a type or size are plain words and not JSON.
  return { http: response.status, body: await response.text() }
}

test('an upload comes back whole, in parts, and never as a page that runs scripts', async () => {
  const { token = '' } = await signIn('teacher')
  const { url } = JSON.parse((await upload('../../成绩.MP4', '0123456789', {}, token)).body)
  // Of the sent name just the ending survives, in lower case. Path and title are dropped for a
  // folder of eight digits and a name of word characters.
  expect(url).toMatch(/^\/uploads\/\d{8}\/\w+\.mp4$/)
  const part = (range: string) => fetch(running.url + url, { headers: { range } })
  expect(await (await fetch(running.url + url)).text()).toBe('0123456789')
  // The file has ten bytes, at positions 0 to 9. `5-99` is cut at 9 and `-2` means the last two,
  // while `10-` starts behind the end and gets 416. Several ranges at once are answered with the
  // whole file and 200.
  const cases: [string, number, string][] = [
    ['bytes=2-4', 206, '234'],
    ['bytes=7-', 206, '789'],
    ['bytes=-2', 206, '89'],
    ['bytes=5-99', 206, '56789'],
    ['bytes=10-', 416, ''],
    ['bytes=1-2,4-5', 200, '0123456789'],
  ]
  for (const [range, status, text] of cases) {
    const response = await part(range)
    expect([range, response.status, await response.text()]).toEqual([range, status, text])
  }
  const name = url.split('/').at(-1)
  expect((await fetch(`${running.url}/uploads/screenshot/${name}-1.jpg`)).headers.get('content-type')).toBe(
    'image/svg+xml',
  )

  const drawing = JSON.parse((await upload('a.svg', '<svg onload="alert(1)"/>', {}, token)).body)
  // A drawing is accepted although it may hold scripts, and the `sandbox` policy keeps a browser
  // from running them. The HTML page below is refused outright.
  expect((await fetch(running.url + drawing.url)).headers.get('content-security-policy')).toContain('sandbox')
  expect(await upload('page.html', '<script>', {}, token)).toEqual({
    http: 415,
    body: 'File type not supported',
  })
  for (const path of [
    '/uploads/../package.json',
    '/uploads/%2e%2e/%2e%2e/etc/passwd',
    '/uploads/20200101/none.jpg',
  ]) {
    expect((await fetch(running.url + path)).status).toBe(404)
  }
})

/** Sending 51 MB takes many seconds on a busy machine. */
const PATIENCE = { timeout: 60_000 }

test('an upload that breaks off, or is too large, leaves nothing behind', PATIENCE, async () => {
  const { token = '' } = await signIn('teacher')
  const abort = new AbortController()
  const headers = { authorization: token, 'content-type': 'multipart/form-data; boundary=x' }
  const body = new ReadableStream({
    // The stream is never closed, so the request stays open after `half` and the file remains
    // incomplete until the abort.
    start(stream) {
      const part = '--x\r\ncontent-disposition: form-data; name="file"; filename="a.jpg"\r\n\r\nhalf'
      stream.enqueue(new TextEncoder().encode(part))
    },
  })
  // `fetch` takes a stream as body only with `duplex: 'half'`.
  const half: RequestInit & { duplex: 'half' } = {
    method: 'POST',
    headers,
    body,
    signal: abort.signal,
    duplex: 'half',
  }
  const sent = fetch(`${running.url}/api/Base/upload`, half)
  const { uploads } = running.service
  // Before the first upload there may be no folder yet, which counts as no files.
  const stored = () => (uploads.folder ? readdirSync(uploads.folder) : [])
  // The abort has to wait until the file exists; otherwise there would be nothing to clean up, and
  // the test would pass for the wrong reason.
  await vi.waitFor(() => expect(stored().length).toBe(1), PATIENCE)
  abort.abort()
  await expect(sent).rejects.toThrow()
  // The client learns of its abort at once, while the service removes the file a little later, so
  // this has to be polled.
  await vi.waitFor(() => expect(stored().length).toBe(0), PATIENCE)

  const large = await upload('large.png', new Uint8Array(51 * 1024 * 1024), {}, token)
  expect(large).toEqual({ http: 413, body: 'Too Large' })
  expect(stored().length).toBe(0)
})

test('without a sign-in only a picture with the form’s key is taken', async () => {
  expect(JSON.parse((await upload('me.jpg', 'x')).body).status).toBe('102')
  expect(JSON.parse((await upload('me.jpg', 'x', { noexpire: 'marker' })).body).status).toBe(200)
  // The same key doesn't help a spreadsheet. The refusal is '102', as for a caller without a
  // token.
  expect(JSON.parse((await upload('list.xlsx', 'x', { noexpire: 'marker' })).body).status).toBe('102')
})

test('tests can plan answers, cut connections and start afresh; a web page can not', async () => {
  const control = (action: string, body: unknown = {}, headers = {}) =>
    fetch(`${running.url}/control/${action}`, { method: 'POST', headers, body: JSON.stringify(body) })
  // `times: 1` limits the planned answer to one request, so the second request below gets the
  // regular one.
  await control('answer', { operation: 'GET /Base/index', httpStatus: 502, body: 'gone', times: 1 })
  expect((await fetch(`${running.url}/api/Base/index`)).status).toBe(502)
  expect((await fetch(`${running.url}/api/Base/index`)).status).toBe(200)

  const teacher = await connect('teacher')
  // The `origin` header gives a web page away, as browsers add it to such requests. The tests' own
  // calls have none.
  expect((await control('reset', {}, { origin: 'https://example.com' })).status).toBe(403)
  await control('tell', { members: teacher.code, type: 'server', data: { type: 'Leave' } })
  expect(await teacher.hears('server')).toEqual({ type: 'Leave' })
  await control('reset')
  // A reset leaves sockets open, so the device can be told about it. Its session is gone, hence
  // '102' for the old token; closing the connection takes `drop`.
  await teacher.hears('server-restore')
  expect((await get('/Chat/getMsgList', {}, teacher.token)).status).toBe('102')
  await control('drop')
  await vi.waitFor(() => expect(teacher.socket.readyState).toBe(WebSocket.CLOSED))
})

test('malformed and hostile frames leave the service standing', async () => {
  const hostile = await connect('teacher')
  // Eight frames that are broken as a whole, then eight kinds of unsuitable data for each of six
  // message types: 56 frames, sent twenty times over.
  const frames = [
    ...['', 'null', '[]', '{', '"chat"', '{"type":5}', '{"type":"__proto__","data":{}}', '{"type":"chat"}'],
    ...['login', 'groupin', 'chat', 'cmd', 'online', 'logout'].flatMap((type) =>
      [
        null,
        5,
        [],
        ['x'],
        { mid: {} },
        { mine: [], to: 'x' },
        { __proto__: { admin: 1 } },
        'x'.repeat(5000),
      ].map((data) => JSON.stringify({ type, data })),
    ),
  ]
  for (let round = 0; round < 20; round += 1) for (const frame of frames) hostile.socket.send(frame)
  const teacher = await connect('teacher')
  teacher.send('online', teacher.code)
  // The hostile device uses the same account and may still be connected, so the list must contain
  // the new connection but may have others.
  expect(await teacher.hears('online')).toEqual({ [teacher.code]: expect.arrayContaining([teacher.id]) })
})
