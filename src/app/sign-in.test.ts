import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { deferred } from '@/common/page.fixture'
import { $base } from '@/config/base'
import { api } from '@/lib/api/start-up'
import { http } from '@/lib/http'
import { upload } from '@/lib/upload'
import { events } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import { board } from '@/runtime/feedback/board'
import { net } from '@/runtime/net'
import { pages } from '@/runtime/pages'
import { $uStore, state } from '@/store'
import { startService } from '../../service/index.ts'
import { PASSWORD } from '../../service/seed/index.ts'
import { bookState } from './list-fetches'
import { openApp } from './testing'

let running: Awaited<ReturnType<typeof startService>>
let opened: ReturnType<typeof openApp>
const getMsgList = vi.fn()
const getNoticeList = vi.fn()
let connections = 0

beforeEach(async () => {
  vi.clearAllMocks()
  running = await startService()
  http.setConfig({ baseUrl: `${running.url}/api` })
  // A launch would go on checking the network during the next tests, and sign in by itself.
  opened = openApp({ getMsgList, getNoticeList, appNetwork: () => {}, _appSocket: () => {} })
  $uStore('vuex_user.school', { id: 1 })
  $uStore('vuex_device.clientid', `connection ${++connections}`)
})
afterEach(async () => {
  opened.close()
  await running.close()
})

const user = () => state.vuex_user
const person = (nick: string) => running.service.school.members.find((member) => member.nick === nick)!

/** Starts with stored credentials, signs in, and returns the token. */
async function signedIn(nick = 'teacher') {
  $uStore('vuex_user', { ...user(), username: nick, pwd: PASSWORD })
  await opened.app.pwdLogin(nick, PASSWORD)
  expect(user().userInfo?.uniquecode).toBe(person(nick).uniquecode)
  return user().token
}

/** Waits for the sign-in to end, since another one started earlier would be ignored. */
const signInEnds = () => vi.waitFor(() => expect(opened.app.logining).toBe(false))

test('a start on any page fetches the dictionaries that are missing', async () => {
  await signedIn()
  await vi.waitFor(() => expect(user().grade).not.toEqual([]))
  $uStore('vuex_user', { ...user(), pwd: '', grade: [] })
  opened.app._initLogin()
  await vi.waitFor(() => expect(user().grade).not.toEqual([]))
})

test('the school’s lists are asked for again until they are there', async () => {
  const lists = { grade: [{ value: 7 }], leave: [{ value: 1, text: '病假' }] }
  const ask = vi.spyOn(api, 'getSchool').mockResolvedValue({ status: 500, msg: '' })
  vi.useFakeTimers()
  $uStore('vuex_device.netStatus', 2)
  void opened.app.getSchool()
  await vi.advanceTimersByTimeAsync(35_000)
  expect(ask).toHaveBeenCalledTimes(3)
  ask.mockResolvedValue({ status: 200, data: lists })
  await vi.advanceTimersByTimeAsync(600_000)
  expect([ask.mock.calls.length, user()]).toMatchObject([4, lists])
  ask.mockRestore()
  vi.useRealTimers()
})

test('a session that goes on over the summer finds the new school year', async () => {
  await signedIn()
  const { semesters } = running.service.school
  const { userInfo } = user()
  const lastYear = () => {
    $uStore('vuex_user', { ...user(), pwd: '', userInfo: { ...userInfo, year: '2020-2021', semester: 1 } })
    opened.app._initLogin()
  }
  const now = Date.now()
  semesters.push({ ...semesters[0], year: '2030-2031', semester: 1, starttime: now - 1, endtime: now - 1 })
  for (const one of semesters.slice(0, -1)) one.endtime = one.starttime
  lastYear()
  await vi.waitFor(() => expect(user().userInfo).toEqual({ ...userInfo, year: '2030-2031', semester: 1 }))
  semesters.length = 0
  lastYear()
  await vi.waitFor(() => expect(user().userInfo).toEqual(userInfo))
})

/** Delays the reply to the next sign-in until the returned function is called. */
function heldReply() {
  const request = net.request
  let letGo = () => {}
  const gate = new Promise<void>((resolve) => (letGo = resolve))
  vi.spyOn(net, 'request').mockImplementation(async (options) => {
    const reply = await request(options)
    if (options.url.includes('Login')) await gate
    return reply
  })
  return letGo
}

describe('a silent sign-in', () => {
  test('keeps token, chat and lists until the reply, and afterwards the chat goes on', async () => {
    const token = await signedIn()
    const to = { id: 'usr1', username: '王', type: 'friend' }
    $uStore('vuex_chat', { ...state.vuex_chat, to, local: { pwd: '1', tixing: 'usr1|0' } })
    $uStore('vuex_msglist', [{ id: 'usr1', content: 'hi' }])
    const letGo = heldReply()
    opened.app._initLogin()
    expect([user().token, opened.app.isLogin, opened.app.logining]).toEqual([token, true, true])
    // A new connection must not log in with the old token, or it could end at the sign-in page.
    $uStore('vuex_device.clientid', 'the next connection')
    opened.app.loginSocket()
    expect(getNoticeList).toHaveBeenCalledTimes(1)
    letGo()
    await vi.waitFor(() => expect(getNoticeList).toHaveBeenCalledTimes(2))
    expect(user().token).not.toBe(token)
    expect(state.vuex_chat).toMatchObject({ to, local: { tixing: 'usr1|0' }, mine: { mine: true } })
    expect(state.vuex_msglist).toHaveLength(1)
  })

  test.each([
    [
      'a sign-out',
      () => opened.app.resetUser('username'),
      { token: '', username: 'teacher', download: '_downloads/download' },
    ],
    [
      'another sign-in',
      () => opened.app.dealLoginInfo({ status: 200, token: 'B', data: { uniquecode: 'stu7' } }),
      { token: 'B', userInfo: { uniquecode: 'stu7' }, download: '_downloads/download/stu7' },
    ],
  ])('counts for nothing after %s', async (_what, happens, remains) => {
    await signedIn()
    const letGo = heldReply()
    opened.app._initLogin()
    happens()
    letGo()
    await signInEnds()
    expect(user()).toMatchObject(remains)
  })

  test('refused, it forgets the wrong password and asks for it; until then the member keeps what they write', async () => {
    await signedIn()
    const moved = vi.spyOn(pages, 'navigateTo').mockRejectedValue({ errMsg: '' })
    const { mine } = state.vuex_chat
    $uStore('vuex_draft', { title: '家长会' })
    $uStore('vuex_user.pwd', 'changed since')
    opened.app._initLogin()
    await vi.waitFor(() => expect(moved).toHaveBeenCalledWith({ url: $base.login }))
    expect(user()).toMatchObject({ username: 'teacher', pwd: '' })
    expect([state.vuex_chat.mine, state.vuex_draft]).toEqual([mine, { title: '家长会' }])
  })

  test('after the registration of a child keeps silent when its guardian has another password', async () => {
    vi.stubEnv('VITE_PARENT_PASSWORD', '246813')
    const toast = vi.spyOn(feedback, 'toast')
    for (const pwd of ['246813', 'typed']) {
      $uStore('vuex_user', { ...user(), username: 'parent', pwd })
      opened.app._initLogin()
      await vi.waitFor(() => expect(opened.app.logining).toBe(false))
      expect(user()).toMatchObject({ username: 'parent', pwd: '' })
    }
    expect(toast.mock.calls).toEqual([[expect.objectContaining({ title: '密码不正确' })]])
    vi.unstubAllEnvs()
  })

  test.each([
    ['without an answer', { httpStatus: 502, body: 'Bad Gateway' }],
    ['that the service fails at', { httpStatus: 500, body: { status: 500, msg: '服务异常' } }],
  ])('%s changes nothing', async (_how, reply) => {
    const token = await signedIn()
    running.service.answer('GET /Unit.Member/pwdLogin', reply)
    opened.app._initLogin()
    await signInEnds()
    expect([user().token, opened.app.isLogin, user().pwd]).toEqual([token, true, PASSWORD])
    expect(board.toast?.title).not.toBe('登录已失效，请重新登录')
  })

  test('takes the place of a session that the service forgot: what one was about to send goes through', async () => {
    const token = await signedIn()
    opened.hook('onLaunch')
    // Prevent the page from changing, as the other tests need it.
    const go = vi.spyOn(pages, 'reLaunch').mockRejectedValue({ errMsg: '' })
    const { sessions, settings } = running.service.school
    const { uniquecode: mid } = person('teacher')
    const save = (top: string) => api.chatConfig({ mid, data: JSON.stringify({ top }) })
    sessions.clear()
    running.service.delay = 20
    // The settings of a page that was opened before the token was renewed.
    const uploadConfig = { url: `${running.url}/api/Base/upload`, header: { Authorization: token! } }
    const file = new File(['voice'], 'a.mp3')
    const replies = await Promise.all([
      save('usr1'),
      api.getMessage({ mid }),
      upload('', { ...uploadConfig, file }).then(({ data }) => data),
    ])
    expect(replies.map(({ status }) => status)).toEqual([200, 200, 200])
    expect([settings.get(mid), user().token === token, sessions.size]).toEqual([{ top: 'usr1' }, false, 1])

    // If the service forgets the new session, too, the user has to sign in: retrying would never end.
    sessions.clear()
    expect([await save('usr2'), sessions.size]).toEqual([{}, 0])
    await vi.waitFor(() => expect(go).toHaveBeenCalledOnce())
  })

  test('that breaks off leaves room for the next', async () => {
    vi.spyOn(net, 'request').mockRejectedValueOnce(new Error('gone'))
    await expect(opened.app.pwdLogin('teacher', PASSWORD)).rejects.toThrow('gone')
    await signedIn()
  })

  test('prefers the messenger; an unbound account loses its key', async () => {
    $uStore('vuex_user', { ...user(), username: 'office', pwd: PASSWORD, openid: 'test-weixin' })
    opened.app._initLogin()
    await signInEnds()
    expect(user().userInfo?.uniquecode).toBe(person('teacher').uniquecode)
    $uStore('vuex_user.openid', 'unknown')
    opened.app._initLogin()
    await signInEnds()
    expect(user()).toMatchObject({ openid: '', username: 'office', pwd: PASSWORD })
  })

  test('after a reload in a browser the token speaks for the member, though not for a guest', async () => {
    const token = await signedIn()
    const told = vi.fn()
    const stop = events.on('user-login', told)
    $uStore('vuex_user', { ...user(), pwd: '' })
    opened.app._initLogin()
    stop()
    expect([user().token, told.mock.calls.length]).toEqual([token, 1])
    $uStore('vuex_user.userInfo.guest', 1)
    opened.app._initLogin()
    expect([user().token, opened.app.isLogin]).toEqual(['', false])
  })

  test('is left alone while the service is out of reach', () => {
    $uStore('vuex_user', { ...user(), token: 'T', userInfo: { uniquecode: 'usr1', guest: 1 } })
    $uStore('vuex_device.netStatus', 1)
    opened.app._initLogin()
    expect(user().token).toBe('T')
  })
})

test('a sign-in fills the record, tells everybody, shows the tabs and asks for the lists', async () => {
  const told = vi.fn()
  const stop = events.on('user-login', told)
  $uStore('vuex_user.school', {})
  await signedIn()
  stop()
  expect(user()).toMatchObject({ role: 'teach', port: 'school', tabshow: 1, totalconfig: { img_size: 50 } })
  expect(user().nodes).toEqual(person('teacher').nodes)
  expect(user().userInfo).not.toHaveProperty('nodes')
  expect(told).toHaveBeenCalledWith(expect.objectContaining({ nodes: expect.anything() }))
  await vi.waitFor(() => expect(getNoticeList).toHaveBeenCalled())
  expect([getMsgList.mock.calls.length, getNoticeList.mock.calls]).toEqual([1, [[{}, true]]])
  await vi.waitFor(() => expect(user().school?.background?.[0]).toMatch(/^\/uploads/))
  expect(opened.app.globalData.unit.id).toBe(user().school?.id)
})

test('the next page knows the member’s school at once, not the one that a guest has seen', async () => {
  await opened.app.getSchool()
  expect(user()).toMatchObject({ school: { id: 101 }, grade: expect.arrayContaining([expect.anything()]) })
  const { uniquecode, school_id } = person('bureau')
  opened.app.dealLoginInfo({ status: 200, token: 'T', data: { uniquecode, school_id } })
  expect(user().school).toEqual({ id: school_id })
  await vi.waitFor(() => expect(user().school).toMatchObject({ id: school_id, name: expect.anything() }))
})

test('a school that comes after its member has gone is nobody else’s', async () => {
  await signedIn()
  const school = opened.app.getSchool()
  opened.app.dealLoginInfo({ status: 200, token: 'B', data: { uniquecode: 'stu7' } })
  $uStore('vuex_user.school', { id: 99 })
  await school
  expect(user().school).toEqual({ id: 99 })
})

test('a late school doesn’t replace the one that was requested after it', async () => {
  await signedIn()
  const ask = vi.spyOn(api, 'getSchool')
  const late = deferred<object>()
  const schoolReply = (id: number) => ({ status: 200, data: { school: 1, unit: { id } } })
  ask.mockReturnValueOnce(late.promise).mockResolvedValueOnce(schoolReply(102))
  const first = opened.app.getSchool()
  await opened.app.getSchool({ unit_id: 102 })
  late.resolve(schoolReply(101))
  await first
  expect(user().school?.id).toBe(102)
  ask.mockRestore()
})

test('settings outlast a sign-out, for their member alone', async () => {
  await signedIn()
  const sign = (nick: string) => {
    const { uniquecode, school_id } = person(nick)
    opened.app.dealLoginInfo({ status: 200, token: 'T', data: { uniquecode, school_id } })
  }
  $uStore('vuex_user.config', { top: 'usr9' })
  opened.app.resetUser('username')
  sign('teacher')
  expect(user().config).toEqual({ top: 'usr9' })
  opened.app.resetUser('username')
  sign('office')
  expect(user().config).toEqual({})
})

test.each([
  ['a parent', { uniquecode: 'par1', school_id: 1 }],
  ['staff without a school', { uniquecode: 'usr1', school_id: 0 }],
])('%s belongs to another edition', async (_who, data) => {
  await signedIn()
  expect(opened.app.dealLoginInfo({ status: 200, token: 'P', data })).toBe(false)
  expect(user()).toMatchObject({ token: '', userInfo: {} })
  expect(user()).not.toHaveProperty('pwd')
})

test.each([[null], ['text'], [[]], [{ uniquecode: '' }], [{ uniquecode: { a: 1 }, config: '{' }]])(
  'a reply with %j as its member changes nothing',
  async (data) => {
    const token = await signedIn()
    // @ts-expect-error -- what a service must not send
    opened.app.dealLoginInfo({ status: 200, data })
    expect([user().token, opened.app.isLogin]).toEqual([token, true])
  },
)

test('lists stay lists, whatever the service makes of them', async () => {
  const row = { id: 7, name: '审批' }
  const lists = { nodes: { 3: row, 5: row }, dutyes: JSON.stringify([row]), reg: 'x', sender: [null, row] }
  const account = { ...lists, uniquecode: 'usr1', school_id: 1, unitconfig: 'x', config: '5' }
  // @ts-expect-error -- what a service must not send
  opened.app.dealLoginInfo({ status: 200, token: 'T', data: account })
  const { nodes, duty, regs, sender, unitconfig, config } = user()
  expect({ nodes, duty, regs, sender }).toEqual({ nodes: [row, row], duty: [row], regs: [], sender: [row] })
  expect([unitconfig, config]).toEqual([{}, {}])
  const school = { grade: { 1: row }, subject: 'x', version: 5, appinfo: '更新' }
  running.service.answer('GET /Unit.Member/getSchool', { body: { status: 200, data: school } })
  await opened.app.getSchool()
  expect(user()).toMatchObject({ grade: [row], subject: [], version: [], appinfo: '更新' })
})

test('another member finds nothing of the one before', async () => {
  await signedIn()
  $uStore('vuex_msglist', [{ id: 'usr9', content: 'private' }])
  $uStore('vuex_chat.to', { id: 'usr9' })
  opened.app.dealLoginInfo({ status: 200, token: 'S', data: { uniquecode: 'stu7' } })
  expect([state.vuex_msglist, state.vuex_chat.to, user().role]).toEqual([[], undefined, 'stu'])
})

test('the socket login needs a member and an open connection', async () => {
  const login = vi.spyOn(opened.app.$socket, 'login').mockReturnValue(undefined)
  $uStore('vuex_user.userInfo', {})
  $uStore('vuex_device.clientid', 'C1')
  opened.app.$socket.socketStart = true
  opened.app.loginSocket()
  expect([login.mock.calls, getMsgList.mock.calls]).toEqual([[], []])
  $uStore('vuex_user', { uniqueid: 'U', userInfo: { uniquecode: 'usr1', guest: 1 } })
  opened.app.loginSocket()
  expect([login.mock.calls, getMsgList.mock.calls]).toEqual([
    [[{ mid: 'usr1', clientid: 'C1', uniqueid: 'U' }]],
    [],
  ])
  opened.app.$socket.socketStart = false
  opened.app.loginSocket()
  expect(login).toHaveBeenCalledTimes(1)
})

test('greeting and probe share one fetch of the lists, which a failure or a new connection repeats', () => {
  const opening = (...clientids: string[]) => {
    for (const clientid of clientids) {
      $uStore('vuex_device.clientid', clientid)
      opened.app.loginSocket()
    }
    return getMsgList.mock.calls.length
  }
  vi.useFakeTimers()
  $uStore('vuex_user.userInfo', { uniquecode: 'usr1' })
  expect(opening('', '', 'C1', 'C1')).toBe(1)
  getMsgList.mock.calls[0][1]({ status: 500 })
  expect(opening('C1', 'C1', 'C2', 'C2')).toBe(3)
  getMsgList.mock.calls[2][1]({ status: 500 })
  vi.advanceTimersByTime(70_000)
  expect(getMsgList).toHaveBeenCalledTimes(4)
  // A request by the user, such as pulling the list down.
  expect(opening('C2')).toBe(5)
  // A member who has to sign in again shouldn't be reminded every few seconds.
  $uStore('vuex_user', { ...user(), token: 'T', expired: 'T' })
  getMsgList.mock.calls[4][1]({})
  vi.advanceTimersByTime(70_000)
  expect(getMsgList).toHaveBeenCalledTimes(5)
  vi.useRealTimers()
})

test('a contact book that is missing counts as failed until it is requested again', () => {
  $uStore('vuex_user.userInfo', { uniquecode: 'usr1' })
  opened.app.loginSocket()
  const states = [bookState()]
  getMsgList.mock.lastCall?.[1]({})
  states.push(bookState())
  opened.app.loginSocket()
  states.push(bookState())
  $uStore('vuex_contact', { timestamp: 1 })
  expect([...states, bookState()]).toEqual(['loading', 'failed', 'loading', ''])
})

test('a launch and each break fetch the lists once, however often the app signs in again', () => {
  vi.useFakeTimers()
  $uStore('vuex_user', { token: 'T', userInfo: { uniquecode: 'usr1' } })
  const fetches = (...steps: (() => void)[]) => {
    for (const step of steps) {
      step()
      vi.advanceTimersByTime(10_000)
    }
    return getMsgList.mock.calls.length
  }
  const probe = () => opened.app._initLogin()
  const greeting = () => {
    events.emit('socketOpen')
    $uStore('vuex_device.clientid', `connection ${++connections}`)
    void opened.app.loginSocket()
  }
  const failure = () => events.emit('socketError')
  expect(fetches(greeting, probe, probe)).toBe(1)
  vi.advanceTimersByTime(600_000)
  expect(fetches(failure, probe, failure, probe, greeting, probe)).toBe(2)
  // If the network blocks sockets, changes aren't reported.
  expect(fetches(failure, ...Array(13).fill(probe))).toBe(3)
  opened.app.resetUser()
  $uStore('vuex_user', { token: 'T', userInfo: { uniquecode: 'usr2' } })
  expect(fetches(failure, probe)).toBe(4)
  vi.useRealTimers()
})

test('no secret is anywhere in plain storage, whichever way one signed in', async () => {
  const secrets = { pwd: PASSWORD, openid: 'secret-of-weixin', appleid: 'secret-of-apple' }
  const { weixin, apple } = running.service.school
  weixin.set(secrets.openid, person('teacher').uniquecode)
  apple.set(secrets.appleid, person('teacher').uniquecode)
  $uStore('vuex_user', { ...user(), ...secrets })
  const { app } = opened
  const ways = [
    () => app.pwdLogin('teacher', secrets.pwd),
    () => app.wxLogin(secrets.openid),
    () => app.appleLogin(secrets.appleid),
  ]
  for (const signIn of ways) {
    const { token } = user()
    await signIn()
    const stored = Object.entries({ ...localStorage, ...sessionStorage }).join()
    expect(user().token).not.toBe(token)
    expect(stored).toContain(user().token)
    expect(Object.values(secrets).filter((secret) => stored.includes(secret))).toEqual([])
  }
})

test('a draft, messages to forward and files to send leave with their member; a visitor keeps typing', async () => {
  $uStore('vuex_draft', { title: '来访' })
  opened.app._initLogin()
  expect(state.vuex_draft).toEqual({ title: '来访' })
  await signedIn()
  $uStore('vuex_copy', [{ content: '私事' }])
  $uStore('vuex_device.sendList', { link: [{ name: '相册', url: 'https://example.com' }] })
  opened.app.resetUser('username')
  expect([state.vuex_draft, state.vuex_copy, state.vuex_device.sendList]).toEqual([{}, [], {}])
})
