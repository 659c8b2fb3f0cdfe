/*
 * Feeds frames to the app as the socket would, and checks what it stores, which events it emits
 * and which methods it calls. `open` starts an app, catches the handler that `_onMessage`
 * registers, and keeps it as `brings`, so a test plays the service by calling `brings` with a
 * frame. The app under test and that handler are shared variables, which `beforeEach` renews with
 * the methods in `neighbours` replaced by mocks. Tests that need the real methods call `open`
 * again with fewer replacements.
 */
import { nextTick } from 'vue'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { check } from '@/lib/utils'
import { device } from '@/runtime/device'
import { events, untypedEvents } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import { net } from '@/runtime/net'
import { pages } from '@/runtime/pages'
import { $uStore, defaults, state } from '@/store'
import { openApp } from './testing'

let opened: ReturnType<typeof openApp>
let brings: (frame: unknown) => void
/**
 * Stand-alone mocks for the methods that frames lead to. The object is shared by all tests, so the
 * counts are only right because the mocks are cleared before each one.
 */
const neighbours = {
  loginSocket: vi.fn(),
  logoutSocket: vi.fn(),
  _initLogin: vi.fn(),
  resetUser: vi.fn(),
  signOut: vi.fn(),
  dealLoginInfo: vi.fn(),
  getMsgList: vi.fn(),
  getNoticeList: vi.fn(),
  _getChatMessage: vi.fn(),
  getMsgnum: vi.fn(),
  updateApp: vi.fn(),
  sendAudio: vi.fn(),
}
const toasts = () => vi.mocked(feedback.toast).mock.calls.map(([{ title }]) => title)

/**
 * Closes the former app first, so that two apps don't react to the same events. The member "usr1"
 * and the connection "me" are the identity that frames in the tests are compared with.
 */
function open(methods = {}) {
  opened?.close()
  opened = openApp(methods)
  // Has to be in place before `_onMessage` runs, since that call hands over the handler.
  vi.spyOn(opened.app.$socket, 'onmessage').mockImplementation((handler) => (brings = handler))
  opened.app._onMessage()
  $uStore('vuex_user.userInfo', { uniquecode: 'usr1' })
  $uStore('vuex_device.clientid', 'me')
}

/** Collects the events that are emitted during a call, with their arguments. */
function heard(happens: () => void): [string, unknown][] {
  // The spy has no implementation of its own, so listeners still get the events. Only what is
  // emitted before `happens` returns is collected.
  const emit = vi.spyOn(untypedEvents, 'emit')
  happens()
  const calls = emit.mock.calls.map(([name, payload]): [string, unknown] => [name, payload])
  emit.mockRestore()
  return calls
}

beforeEach(() => {
  vi.clearAllMocks()
  vi.spyOn(feedback, 'toast').mockReturnValue()
  vi.spyOn(device, 'exit').mockResolvedValue()
  open(neighbours)
})
afterEach(() => opened.close())

type Neighbour = keyof typeof neighbours

// Each row has a frame, the neighbours it must call, and the events it must emit. For example, a
// "chat-notice" emits its event in three rows, but fetches the lists only for the same member on
// another connection: not for "me", and not for "usr2". The type "constructor" must not be found
// as an inherited property of a handler table.
test.each<[object, Neighbour[], string[]]>([
  [{ type: 'hello', fromclient: 'new' }, ['loginSocket'], []],
  [{ type: 'hello' }, [], []],
  [{ type: 'server-restore' }, ['_initLogin'], []],
  [{ type: 'chat', data: '{"content":"好"}' }, ['_getChatMessage'], ['chat-message']],
  [{ type: 'chat-notice', data: { mid: 'usr1', clientid: 'other' } }, ['getMsgList'], ['chat-notice']],
  [{ type: 'chat-notice', data: { mid: 'usr1', clientid: 'me' } }, [], ['chat-notice']],
  [{ type: 'chat-notice', data: { mid: 'usr2', clientid: 'other' } }, [], ['chat-notice']],
  [{ type: 'cmdMessage', data: 'contact' }, ['getMsgList'], ['cmd-message']],
  [{ type: 'cmdMessage', data: 'upgrade' }, ['updateApp'], []],
  [{ type: 'cmdMessage', data: { cmd: 'classover' } }, ['logoutSocket', 'resetUser'], ['classover-logout']],
  [
    { type: 'server', data: { type: 'Mobile', total: 2 } },
    ['getNoticeList', 'updateApp'],
    ['Mobile', 'server-message'],
  ],
  [{ type: 'server', data: { type: 'socketClose' } }, [], ['server-message']],
  [{ type: 'server', data: { type: 'user-login' } }, [], ['server-message']],
  [{ type: 'server', data: { type: 'homework' } }, [], ['homework', 'server-message']],
  [{ type: 'group-exit', data: { id: 5 } }, ['getMsgList'], []],
  [{ type: 'group-exit' }, [], []],
  [{ type: 'exitapp' }, ['signOut'], []],
  [{ type: 'constructor' }, [], []],
])('%j', (frame, asked, told) => {
  // Events are compared in the order they were emitted, so "Mobile" has to come before
  // "server-message".
  const names = heard(() => brings(frame)).map(([name]) => name)
  expect(names).toEqual(told)
  const called = Object.entries(neighbours).filter(([, neighbour]) => neighbour.mock.calls.length)
  // Both sides are sorted, because only the set of called neighbours counts here, not their order
  // or number of calls.
  expect(called.map(([name]) => name).sort()).toEqual([...asked].sort())
})

test('signed out from another device, the app forgets the member, then quits or starts anew', async () => {
  const reLaunch = vi.spyOn(pages, 'reLaunch')
  const leaves = async () => {
    // Replaces only `logoutSocket`, so the real sign-out runs and its effect on the store can be
    // checked.
    open({ logoutSocket: async () => {} })
    $uStore('vuex_user', { ...state.vuex_user, username: 'teacher', pwd: 'secret', token: 'T' })
    brings({ type: 'exitapp' })
    await vi.waitFor(() => expect(device.exit).toHaveBeenCalledOnce())
    expect(state.vuex_user).toMatchObject({ username: 'teacher', token: '', userInfo: {} })
    expect(state.vuex_user).not.toHaveProperty('pwd')
  }
  await leaves()
  expect(reLaunch).not.toHaveBeenCalled()
  // The reset also clears the call count, without which `toHaveBeenCalledOnce` would fail in the
  // second round. Now quitting fails, and the app has to start anew with a toast instead.
  vi.mocked(device.exit).mockReset().mockRejectedValue({ errMsg: 'exit:fail' })
  await leaves()
  await vi.waitFor(() => expect(toasts()).toEqual(['已在其他设备上退出登录']))
  expect(reLaunch).toHaveBeenCalledOnce()
})

test('a greeting names the connection, and every ping is answered', () => {
  const pong = vi.spyOn(opened.app.$socket, 'pong')
  brings({ type: 'hello', fromclient: 'new' })
  expect([opened.app.$socket.clientid, state.vuex_device.clientid]).toEqual(['new', 'new'])
  brings({ type: 'ping' })
  expect(pong).toHaveBeenCalledOnce()
})

// `download` tells the cases apart: with 1 the command is ignored, while an address leads to one
// more call of `updateApp`.
test.each([
  ['under way isn’t started twice', 1, 0],
  ['that was put off is offered again', 'https://school.example.org/torvane.apk', 1],
])('an update %s', (_how, download, offers) => {
  $uStore('vuex_device.update', { download })
  brings({ type: 'cmdMessage', data: 'upgrade' })
  expect(neighbours.updateApp).toHaveBeenCalledTimes(offers)
})

test('a delivery counts once, as long as nothing came in between', () => {
  const chat = (unique?: string) => brings({ type: 'chat', data: { content: `第${unique}条` }, unique })
  // Of seven deliveries, six count. Only the second "a" is dropped, as it equals the one just
  // before; the later "a" follows "b" and counts again. Deliveries without an id are not taken for
  // repeats of each other.
  for (const unique of ['a', 'a', 'b', 'a', undefined, undefined, 'c']) chat(unique)
  const counted = neighbours._getChatMessage.mock.calls.map(([{ content }]) => content)
  expect(counted.join('')).toBe('第a条第b条第a条第undefined条第undefined条第c条')
  // This kind of server frame must leave the remembered id alone, so it is still "c" and not "d".
  brings({ type: 'server', data: { socketflag: 'datav' }, unique: 'd' })
  expect(opened.app.$socket.unique).toBe('c')
})

test('the other devices of a member, by their kind', () => {
  // The data maps connections to kinds of device. The app's own "me" is left out, and of two pads
  // the later one, "q", is kept.
  brings({ type: 'login', data: { me: 'phone', p: 'pad', q: 'pad' }, fromclient: 'me' })
  expect(state.vuex_device.login).toEqual({ pad: 'q' })
  expect(state.vuex_user.clientid).toBe('me')
  // While "me" is still listed, another device has left, so there is no event. Once "me" is gone
  // from the list, this device itself is signed out.
  expect(heard(() => brings({ type: 'logout', data: { me: 'phone', p: 'pad' } }))).toEqual([])
  expect(state.vuex_device.login).toEqual({ pad: 'p' })
  expect(heard(() => brings({ type: 'logout', data: { p: 'pad' } }))[0][0]).toBe('logout-init')
  expect(state.vuex_device.login).toEqual({})
})

test('a device that the service has signed out asks whether its session has ended', () => {
  const asks = (data: object) => {
    neighbours.getNoticeList.mockClear()
    brings({ type: 'logout', data })
    return neighbours.getNoticeList.mock.calls.length
  }
  const others = { p: 'pad' }
  expect([asks({ me: 'phone' }), asks(others)]).toEqual([0, 1])
  // A token equal to `expired` is already known to have ended, so there is nothing to ask. Without
  // a member, as in the last case, there isn't either.
  $uStore('vuex_user', { ...state.vuex_user, token: 'T', expired: 'T' })
  expect(asks(others)).toBe(0)
  $uStore('vuex_user', { ...state.vuex_user, expired: '', userInfo: {} })
  expect(asks(others)).toBe(0)
})

test('a member on a new connection missed what came since the former one, but not whoever signs in next', async () => {
  const signIn = (clientid: string) => {
    $uStore('vuex_device.clientid', clientid)
    return heard(() => brings({ type: 'login', data: { [clientid]: 'phone' }, fromclient: clientid }))
  }
  const told = (...ids: string[]) => ids.map((id) => signIn(id).map(([name]) => name))
  // Only the change from "first" to "second" reports missed notices; a repeated login on the same
  // connection doesn't.
  expect(told('first', 'first', 'second', 'second')).toEqual([[], [], ['notices-missed'], []])
  $uStore('vuex_user.userInfo', {})
  // Lets Vue's watchers see the empty record. Without the pause, they could take both changes for
  // one.
  await nextTick()
  $uStore('vuex_user.userInfo', { uniquecode: 'usr2' })
  expect(told('third', 'fourth')).toEqual([[], ['notices-missed']])
})

describe('a refused login', () => {
  beforeEach(() => {
    vi.useFakeTimers()
    opened.app.$socket.login({ mid: 'usr1' })
    // Set by hand, as no connection is opened here. The login that follows starts each test from
    // an accepted one.
    opened.app.$socket.socketStart = true
    brings({ type: 'login', data: { me: 'phone' }, fromclient: 'me' })
    // Vitest calls the function that `beforeEach` returns once the test is over.
    return () => vi.useRealTimers()
  })

  // "has" is final and isn't repeated, the others are. "constructor" stands for an unknown reason,
  // which must get the general text and not an inherited property.
  test.each([
    ['has', '用户不存在', 0],
    ['unique', '关闭手机端才可登录', 1],
    ['constructor', '登录错误', 1],
  ])('says why: %s', (data, text, retries) => {
    $uStore('vuex_device.from', 'phone')
    brings({ type: 'loginerror', data })
    vi.runAllTimers()
    expect([toasts(), neighbours.loginSocket.mock.calls.length]).toEqual([[text], retries])
  })

  test('that comes once the sign-in page is open says nothing, and isn’t repeated', () => {
    opened.app.$socket.logout()
    brings({ type: 'loginerror', data: 'error' })
    vi.runAllTimers()
    $uStore('vuex_user', { ...state.vuex_user, token: 'T', expired: 'T' })
    // A greeting normally calls `loginSocket`, but not with a token that has expired.
    brings({ type: 'hello', fromclient: 'new' })
    expect([toasts(), neighbours.loginSocket.mock.calls]).toEqual([[], []])
  })

  test('is repeated after a growing wait, under a banner, until it goes through', () => {
    // The fake clock also drives `Date.now`, so each round measures the wait before the repeated
    // login. It doubles from 3 to 48 seconds, and the next step, 96, is cut to 60.
    const waits = Array.from({ length: 7 }, () => {
      const start = Date.now()
      brings({ type: 'loginerror', data: 'error' })
      vi.runAllTimers()
      return (Date.now() - start) / 1000
    })
    expect(waits).toEqual([3, 6, 12, 24, 48, 60, 60])
    expect([toasts(), opened.app.neterrMsg]).toEqual([['登录错误'], '通信服务器异常,重连中...'])
    // Here the login goes through while a repeat is pending. The count stays at 7, so the repeat
    // was cancelled, and the banner is cleared.
    brings({ type: 'loginerror', data: 'error' })
    brings({ type: 'login', data: { me: 'phone' }, fromclient: 'me' })
    vi.runAllTimers()
    expect([neighbours.loginSocket.mock.calls.length, opened.app.neterrMsg]).toEqual([7, ''])
  })
})

test('a burst of changes fetches the lists now and once after it, a single change once', () => {
  vi.useFakeTimers()
  const fetches = () => neighbours.getMsgList.mock.calls.length
  for (let pupil = 0; pupil < 48; pupil += 1) {
    // Each frame has its own id, or it would be dropped as a repeated delivery. The 48 frames span
    // 14.4 seconds.
    brings({ type: 'cmdMessage', data: 'contact', unique: `import-${pupil}` })
    vi.advanceTimersByTime(300)
  }
  expect(fetches()).toBe(1)
  vi.advanceTimersByTime(5000)
  expect(fetches()).toBe(2)
  brings({ type: 'group-add', data: { id: 5 } })
  vi.advanceTimersByTime(5000)
  expect(fetches()).toBe(3)
  vi.useRealTimers()
})

test('back from the background, the app looks whether the socket fell silent', () => {
  const checkSilence = vi.spyOn(opened.app.$socket, 'checkSilence')
  opened.hook('onShow')
  expect(checkSilence).toHaveBeenCalledOnce()
})

test('a notice is shown, counted and put first, before the first fetch too', () => {
  brings({ type: 'notice', data: { content: '放假' }, unique: '1' })
  expect(state.vuex_noticelist).toEqual({ no: [{ content: '放假' }], nototal: 1 })
  // The count may be stored as text: "4" has to become 5, not "41".
  $uStore('vuex_noticelist', { ...state.vuex_noticelist, send: [], nototal: '4' })
  brings({ type: 'notice', data: { content: '开学' }, unique: '2' })
  expect(state.vuex_noticelist).toMatchObject({
    no: [{ content: '开学' }, { content: '放假' }],
    send: [],
    nototal: 5,
  })
  expect(toasts()).toEqual(['放假', '开学'])
  expect(neighbours.sendAudio).toHaveBeenCalledTimes(2)
  expect(neighbours.getMsgnum).toHaveBeenCalledTimes(2)
})

describe('the service changes the store', () => {
  const update = (key: unknown, value: unknown) => brings({ type: 'update-vuex', data: { key, value } })

  test('only in records that are there, field by field', () => {
    $uStore('vuex_user.config', { top: 'a', flag: 1 })
    update('vuex_user.config', { top: 'b' })
    expect(state.vuex_user.config).toEqual({ top: 'b', flag: 1 })
    const before = JSON.stringify(state)
    // None of these four may change anything: a record that isn't there, a path that ends at a
    // text, an unknown name, and a key that isn't text.
    update('vuex_user.unitconfig', { top: 'b' })
    update('vuex_user.config.top', { x: 1 })
    update('vuex_nothing', { x: 1 })
    update(['vuex_user'], { token: 'x' })
    expect(JSON.stringify(state)).toBe(before)
  })

  test('never who the member is, and never a text into something else', () => {
    const userInfo = { uniquecode: 'usr1', name: '林', mobile: '1', level: 2 }
    $uStore('vuex_user.userInfo', { ...userInfo })
    // Each value has the wrong kind or would change the member's id, so the old fields must
    // remain.
    for (const bad of [{ uniquecode: 1001 }, { uniquecode: '' }, { name: null }, { name: [] }, { level: {} }])
      update('vuex_user.userInfo', bad)
    update('vuex_user', { userInfo: { name: '王' } })
    update('vuex_user', { token: null, nodes: [null] })
    expect(state.vuex_user).toMatchObject({ userInfo, token: '', nodes: [] })
    // A number is accepted for a text field and stored as text, so 138 becomes "138". An absent
    // field that arrives as null becomes ''.
    update('vuex_user.userInfo', { name: '王', mobile: 138, avatar: null })
    expect(state.vuex_user.userInfo).toEqual({ ...userInfo, name: '王', mobile: '138', avatar: '' })
  })

  test('never the kind of what screens take apart, and never a prototype', () => {
    // Fields are judged one by one: the bad `nodes` is ignored, `duty` is parsed from its text,
    // and `token` still gets through.
    update('vuex_user', { nodes: 'x', duty: '[{"id":1}]', school: null, token: 'new' })
    expect(state.vuex_user).toMatchObject({ nodes: [], duty: [{ id: 1 }], school: {}, token: 'new' })
    for (const key of [
      'vuex_user.__proto__',
      'vuex_user.constructor.prototype',
      '__proto__',
      'constructor',
    ]) {
      update(key, { polluted: 1 })
    }
    // The data is text because `JSON.parse` creates "__proto__" as an ordinary field, whereas an
    // object literal would set the prototype.
    brings({
      type: 'update-vuex',
      data: '{"key":"vuex_user","value":{"school":{"__proto__":{"polluted":1}}}}',
    })
    // `Reflect.get` also looks along the prototype chain, so a field added to `Object.prototype`
    // would show up in this empty object.
    expect(Reflect.get({}, 'polluted')).toBeUndefined()
    expect(Reflect.get(state.vuex_user.school ?? {}, 'polluted')).toBeUndefined()
    // Copying such a record would create the field.
    update('vuex_user', { school: '{"name":"青禾","__proto__":{"polluted":1}}' })
    expect(state.vuex_user.school).toMatchObject({ name: '青禾' })
    expect(Reflect.get(Object.assign({}, state.vuex_user.school), 'polluted')).toBeUndefined()
  })
})

describe('whether a device is there', () => {
  const asks = (id?: string) => opened.app.checkOnline(id)
  const answers = (data: unknown) => brings({ type: 'online', data })
  beforeEach(() => {
    vi.useFakeTimers()
    vi.spyOn(opened.app.$socket, 'online').mockResolvedValue({ errMsg: 'ok' })
    return () => vi.useRealTimers()
  })

  test('each question takes its own answer', async () => {
    const [screen, member, gone] = [asks('c1'), asks('usr2'), asks('c3')]
    // Lets the pending promises run, so that the questions are waiting before the answers arrive.
    await vi.advanceTimersByTimeAsync(0)
    answers({ c3: '' })
    answers({ usr2: ['x', 'y'] })
    answers({ c1: 'pad' })
    // The answers came in another order than the questions. A kind of device yields the id that
    // was asked for, a list is returned as it is, and '' means false.
    await expect(Promise.all([screen, member, gone])).resolves.toEqual(['c1', ['x', 'y'], false])
    expect(opened.app.$socket.online).toHaveBeenCalledWith('c1', 0)
    // An answered question must also clear its timeout.
    expect(vi.getTimerCount()).toBe(0)
  })

  test('without an answer, a connection or an id it says so', async () => {
    // The expectation is attached before the clock moves, or the rejection would have no handler
    // when it happens.
    const unanswered = expect(asks('c1')).rejects.toBe('检测异常')
    await vi.advanceTimersByTimeAsync(0)
    answers({ other: 'pad' })
    await vi.advanceTimersByTimeAsync(8000)
    await unanswered
    // A question that timed out must remove its listener, too.
    expect(events.has('online-message')).toBe(false)

    vi.mocked(opened.app.$socket.online).mockRejectedValue('sendSocketMessage:fail')
    await expect(asks('c1')).rejects.toBe('检测异常')
    await expect(asks()).rejects.toBe('clientid is empty')
  })
})

test('1,000 malformed and hostile frames leave the app running and its store sound', async () => {
  vi.spyOn(net, 'request').mockResolvedValue({ statusCode: 200, data: '<html>', errMsg: 'request:ok' })
  vi.spyOn(console, 'log').mockReturnValue()
  // Without replacements, so that the frames reach the real methods. Requests get a web page
  // instead of a record.
  open()
  const types =
    'hello,ping,loginerror,login,grouplogin,logout,grouplogout,update-vuex,server-restore,chat,chat-notice,' +
    'notice,cmdMessage,webrtc,online,server,group-add,nothing,__proto__,constructor'
  const texts = ['', 'has', '{', '[]', 'null', '{"__proto__":{"polluted":1}}', 'x'.repeat(9999)]
  // Records with familiar field names but values of the wrong kind, which get further into the
  // handlers than plain junk.
  const records = [
    { id: {}, toId: {}, content: [] },
    { id: null, type: 'friend', mine: 'x', content: 5 },
    { id: 'usr9', type: 'friend', content: { a: 1 }, username: [], timestamp: 'x', msg: {} },
    { key: 'vuex_msglist', value: 5 },
    { key: 'vuex_chat', value: { mine: null, to: 7, local: 'x' } },
    { key: 'vuex_device', value: { devInfo: 'x', login: [], update: null } },
    { type: 'user-login', toast: { a: 1 }, total: [1] },
    { type: {}, cmd: ['classover'], mid: 'usr1', clientid: {} },
  ]
  const junk = [undefined, null, 0, -1.5, true, [], [[null]], ...texts, ...records]
  // 20 types with 22 values each make 440 frames. The index serves as `unique`, so neighbouring
  // frames aren't dropped as repeats.
  const frames = types
    .split(',')
    .flatMap((type) => junk.map((data, unique) => ({ type, data, fromclient: data, unique })))
  const malformed = [null, undefined, 5, 'text', [], [{}], {}, { type: {} }, { data: {} }]
  // The reversed pass lets handlers meet a state that other frames left behind. `reverse` works in
  // place, but the earlier copies have been spread by then. In all, there are 1338 frames.
  const all = [...malformed, ...frames, ...malformed, ...frames, ...frames.reverse()]
  expect(all.length).toBeGreaterThan(1000)

  // Without a token, the service's return would sign the member out.
  $uStore('vuex_user.token', 'valid')
  // `_getChatMessage` returns at once while this is empty, so chat frames would test nothing.
  $uStore('vuex_chat.mine', { id: 'usr1' })
  $uStore('vuex_msglist', [{ id: 'usr2', username: '王', content: '好', num: 1, timestamp: 5 }])
  for (const frame of all) brings(frame)
  // Real time, so that replies and short timers still finish within the test.
  await new Promise((resolve) => setTimeout(resolve, 50))

  const fresh = defaults()
  // Compares the names and kinds of fields, not their values, which the frames may have changed
  // legitimately.
  const kinds = (record: object) => Object.entries(record).map(([name, value]) => `${name} ${check(value)}`)
  // These two become objects when they are emptied.
  expect(kinds({ ...state, vuex_noticelist: [], vuex_notelist: [] })).toEqual(kinds(fresh))
  expect(kinds(state.vuex_chat)).toEqual(kinds(fresh.vuex_chat))
  expect(kinds(state.vuex_device)).toEqual(expect.arrayContaining(kinds(fresh.vuex_device)))
  expect(state.vuex_user.userInfo).toEqual({ uniquecode: 'usr1' })
  expect(state.vuex_msglist).toContainEqual(expect.objectContaining({ id: 'usr2', username: '王', num: 1 }))
  expect(Reflect.get({}, 'polluted')).toBeUndefined()
  // A valid frame at the end shows that the handler still works.
  brings({ type: 'hello', fromclient: 'still here' })
  expect(state.vuex_device.clientid).toBe('still here')
})
