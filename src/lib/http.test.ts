import { afterEach, beforeEach, describe, expect, test, vi, type MockInstance } from 'vitest'
import { $base } from '@/config/base'
import { board } from '@/runtime/feedback/board'
import { net, type NetReply } from '@/runtime/net'
import { pages, type PageRecord } from '@/runtime/pages'
import { $uStore, state } from '@/store'
import { api } from './api'
import { http, quietly, succeeded } from './http'
import { requestKey } from './request-key'
import { serviceClock } from './service-clock'
import { getServerUnixTime } from './time'
import * as dialogs from './uniapi/dialogs'
import * as navigation from './uniapi/navigation'

vi.mock('./uniapi/dialogs', () => ({ toast: vi.fn() }))
vi.mock('./uniapi/navigation', () => ({ go: vi.fn() }))
const toast = vi.mocked(dialogs.toast)

let request: MockInstance<typeof net.request>
const answer = (data: unknown, statusCode = 200): NetReply => ({ statusCode, data, errMsg: 'request:ok' })
const sent = () => request.mock.lastCall![0]

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  request = vi.spyOn(net, 'request').mockResolvedValue(answer({ status: 200 }))
  $uStore('vuex_user', { role: 'teach', port: 'school', token: 'T1', userInfo: { uniquecode: 'usr1' } })
  $uStore('vuex_device', { ...state.vuex_device, netStatus: 2, socket: 1, errMsg: '', devInfo: {}, from: '' })
})
afterEach(() => {
  vi.runAllTimers()
  vi.useRealTimers()
})

test('the indicator covers a write that takes over 15 s, but no background request', async () => {
  const ends: (() => void)[] = []
  request.mockImplementation(() => new Promise((resolve) => ends.push(() => resolve(answer({})))))
  void http.get('/Message/index')
  void http.post('/Chat/chatMessage')
  await vi.advanceTimersByTimeAsync(1000)
  const write = http.post('/Electronic.Leave/add')
  await vi.advanceTimersByTimeAsync(14999)
  expect(board.loading).toBeUndefined()
  await vi.advanceTimersByTimeAsync(1)
  expect(board.loading).toEqual({ title: '努力加载中~', mask: true })
  ends[2]()
  await write
  expect(board.loading).toBeUndefined()
})

test('whoever has gone on to another page isn’t kept waiting for a slow write', async () => {
  request.mockImplementation(() => new Promise(() => {}))
  const current = vi.spyOn(pages, 'current')
  void http.post('/Electronic.Leave/add')
  current.mockReturnValue({ id: 2 } as PageRecord)
  await vi.advanceTimersByTimeAsync(15000)
  expect(board.loading).toBeUndefined()
  current.mockRestore()
})

test.each([
  ['right, on a line that takes two minutes', 60, 120, 0],
  ['unknown, since the header is out of reach', NaN, 0, 0],
  ['half a minute fast', -30, 0, -30],
  ['half a minute fast, on a line that takes 20 seconds', -10, 20, -30],
  ['an hour fast', -3600, 0, -3600],
  ['an hour slow', 3600, 0, 3600],
  ['right again', 0, 0, 0],
])('on a phone whose clock is %s', async (_, seconds, duration, difference) => {
  const date = Number.isNaN(seconds) ? '' : new Date(Date.now() + seconds * 1000).toUTCString()
  request.mockImplementation(async () => {
    vi.setSystemTime(Date.now() + duration * 1000)
    return { ...answer({ status: 200 }), header: { date } }
  })
  await http.get('/Message/index')
  expect(Math.round((serviceClock.now() - Date.now()) / 1000)).toBeCloseTo(difference, -1)
  expect(getServerUnixTime() - Math.round(Date.now() / 1000)).toBeCloseTo(difference, -1)
  vi.resetModules()
  const { serviceClock: afterRestart } = await import('./service-clock')
  expect(afterRestart.now()).toBe(serviceClock.now())
})

describe('what goes out', () => {
  test('the path joins the service address, the token goes as it is, the envelope joins the parameters', async () => {
    $uStore('vuex_device.clientid', 'c1')
    $uStore('vuex_device.devInfo', {
      osName: 'android',
      deviceModel: 'M1',
      appWgtVersion: '',
      appVersion: '2.3',
    })
    const params = { page: 1, role: 'stu', port: 'bureau', os: 'ios', softname: 'Pellaby' }
    await api.leaveIndex(params)
    expect(sent()).toMatchObject({ url: `${$base.apiUrl}/Electronic.Leave/index`, method: 'GET' })
    expect(sent().header).toMatchObject({ Authorization: 'T1' })
    expect(sent().data).toMatchObject({
      page: 1,
      unit: 'school',
      mainid: 0,
      clientid: 'c1',
      model: 'M1',
      version: '2.3',
      softtype: $base.softtype,
      // The values that the caller has set are kept, except `port`.
      role: 'stu',
      os: 'ios',
      softname: 'Pellaby',
      port: 'school',
    })
    expect(params).toEqual({ page: 1, role: 'stu', port: 'bureau', os: 'ios', softname: 'Pellaby' })
  })

  test('without a unit its fields stay away, the others go', async () => {
    vi.spyOn($base, 'appunit', 'get').mockReturnValue('')
    await api.addBug({ title: 't' })
    expect(sent().data).not.toHaveProperty('unit')
    expect(sent().data).not.toHaveProperty('role')
    expect(sent()).toMatchObject({ method: 'POST', data: { title: 't', port: 'school' } })
  })

  test('offline only the probe goes out, and its answer ends the state', async () => {
    $uStore('vuex_device.netStatus', 0)
    expect(await api.leaveIndex()).toEqual({})
    expect(request).not.toHaveBeenCalled()
    expect(toast).toHaveBeenCalledWith('网络连接不可用')
    await http.get($base.apiservice, { apitest: 1 })
    expect(sent().url).toBe($base.apiservice)
    expect(state.vuex_device.netStatus).toBe(2)
  })

  test('a guest reads but writes nothing', async () => {
    $uStore('vuex_user.userInfo', { guest: '1' })
    expect(succeeded(await api.leaveIndex())).toBe(true)
    expect(await api.stuLeave({})).toEqual({})
    expect(request).toHaveBeenCalledOnce()
    expect(toast).not.toHaveBeenCalled()
  })
})

describe('what comes back', () => {
  test.each([
    [answer({ status: '200', data: [1] }), { status: '200', data: [1] }, ''],
    [answer({ status: 404 }), { isAbsent: true }, '访问资源不存在'],
    [answer({ status: '404', msg: '没有了' }), { isAbsent: true }, '没有了'],
    [answer({ status: 500, msg: '请重试' }), { status: 500, msg: '请重试' }, ''],
    [answer({ status: 1, msg: '太大' }, 413), { status: 1, msg: '太大' }, ''],
    [answer({ status: 1 }, 500), { status: 1, isLost: true }, '请求服务失败'],
    [answer(undefined, 429), { statusCode: 429 }, '操作太频繁'],
    [answer('<p>防火墙</p>', 403), '<p>防火墙</p>', '防火墙安全拦截'],
    [answer(undefined, 413), { msg: '内容过大,请减少后再提交' }, ''],
    [answer(undefined, 418), { msg: '请求服务失败' }, ''],
    [{ errMsg: 'request:fail timeout' }, { isLost: true }, '请检查网络是否正常'],
  ])('%j gives %j and says "%s"', async (result, expected, message) => {
    request.mockResolvedValue(result)
    expect(await api.getTask()).toEqual(expected)
    expect(toast.mock.calls.flat().join('')).toBe(message)
  })

  const page = '<!doctype html><title>WLAN</title>'
  test.each<[string, NetReply, boolean]>([
    ['a broken line', { errMsg: 'request:fail connection lost' }, true],
    ['a time-out', { errMsg: 'request:fail timeout' }, true],
    ['an abort', { errMsg: 'request:fail abort' }, true],
    ['a failed service', answer({ status: 500, msg: '出错了' }, 500), true],
    ['a gateway without a service', answer(page, 502), true],
    ['a closed service', answer(page, 503), true],
    ['a gateway that waited in vain', answer(page, 504), true],
    ['a hotel’s sign-in page', answer(page), true],
    ['an empty answer', answer(''), true],
    ['a success', answer({ status: 200 }), false],
    ['a refusal', answer({ status: 1, msg: '已提交过' }), false],
    ['a missing operation', answer({ status: 404 }), false],
    ['an expired sign-in', answer({ status: '102' }), false],
    ['a wrong token', answer(undefined, 401), false],
    ['a firewall', answer('<p>防火墙</p>', 403), false],
    ['a missing address', answer(page, 404), false],
    ['too large a request', answer(page, 413), false],
    ['too many requests', answer(undefined, 429), false],
  ])('after %s a write is known to be lost or not', async (_case, result, isLost) => {
    request.mockResolvedValue(result)
    expect((await api.addBug({ title: 't' })).isLost).toBe(isLost || undefined)
  })

  test('what is sent or looked up in the background fails quietly', async () => {
    request.mockResolvedValue({ ...answer(undefined, 0), errMsg: 'request:fail' })
    await api.chatMessage()
    await quietly(() => api.leaveIndex())
    $uStore('vuex_device.netStatus', 0)
    await api.chatMessage()
    await quietly(() => api.leaveIndex())
    $uStore('vuex_device.netStatus', 2)
    request.mockResolvedValue(answer({ status: 404 }))
    await quietly(() => api.leaveIndex())
    expect(toast).not.toHaveBeenCalled()
  })

  test('what was never sent isn’t lost', async () => {
    $uStore('vuex_user.userInfo', { guest: 1 })
    expect((await api.addBug()).isLost).toBeUndefined()
    $uStore('vuex_device.netStatus', 0)
    expect((await api.addBug()).isLost).toBeUndefined()
    expect(request).not.toHaveBeenCalled()
  })

  test('a new token is stored, and a renewal without one leaves none', async () => {
    request.mockResolvedValue(answer({ status: 200, token: 'T2' }))
    await api.getTask()
    expect(state.vuex_user.token).toBe('T2')
    request.mockResolvedValue(answer({ status: '101' }))
    expect(await api.getTask()).toEqual({ status: '101' })
    expect(state.vuex_user.token).toBeNull()
  })

  test('a token that comes after its member has signed out, or another in, is nobody else’s', async () => {
    request.mockResolvedValue(answer({ status: '101', token: 'T2' }))
    const late = api.getTask()
    $uStore('vuex_user', { token: 'T9', userInfo: { uniquecode: 'usr9' } })
    await late
    expect(state.vuex_user.token).toBe('T9')
  })

  test('an answer clears the banner, except that of a lost socket', async () => {
    $uStore('vuex_device.errMsg', '无法访问互联网')
    await api.getTask()
    expect(state.vuex_device.errMsg).toBe('')
    $uStore('vuex_device.socket', -1)
    $uStore('vuex_device.errMsg', '通信服务器异常,重连中...')
    await api.getTask()
    expect(state.vuex_device.errMsg).toBe('通信服务器异常,重连中...')
    $uStore('vuex_device.socket', 1)
    await api.getTask()
    expect(state.vuex_device.errMsg).toBe('')
  })
})

describe('an expired sign-in', () => {
  const expired = answer({ status: '102', msg: '登录已过期' })
  const go = vi.mocked(navigation.go)

  test('several replies lead to one move to the sign-in page', async () => {
    request.mockResolvedValue(expired)
    expect(await Promise.all([api.getTask(), api.getPlan(), api.getBug()])).toEqual([{}, {}, {}])
    expect(toast).toHaveBeenCalledWith('登录已过期')
    vi.advanceTimersByTime(1499)
    expect(go).not.toHaveBeenCalled()
    vi.advanceTimersByTime(1)
    expect(go).toHaveBeenCalledExactlyOnceWith($base.login, 'reLaunch')
    expect(state.vuex_user.token).toBe('T1')
  })

  test('nobody is moved who has signed in again, or who is signing in', async () => {
    request.mockResolvedValue(expired)
    await api.getTask()
    $uStore('vuex_user.token', 'T2')
    vi.runAllTimers()

    const late = api.getTask()
    $uStore('vuex_user.token', 'T3')
    request.mockResolvedValue(answer({ status: 200, data: 'under T3' }))
    expect(await late).toMatchObject({ data: 'under T3' })
    vi.runAllTimers()
    request.mockResolvedValue(expired)

    await api.getTask()
    vi.spyOn(pages, 'current').mockReturnValue({
      id: 1,
      route: $base.login.slice(1),
      fullPath: $base.login,
      options: {},
      title: '',
    })
    vi.runAllTimers()
    expect(go).not.toHaveBeenCalled()
  })
})

test('no kept copy of a request holds an ID number, or what could sign somebody in', async () => {
  request.mockResolvedValue({
    ...answer({ status: 1, token: 'secret-reply' }, 500),
    errMsg: 'request:fail no answer from "http://s/Unit.Member/pwdLogin?pwd=secret-query"',
  })
  await http.get('/Unit.Member/pwdLogin?nick=two words&pwd=secret-query', {
    nick: 'usr7',
    pwd: 'secret-pwd',
    more: { openid: 'secret-openid', verify: 'secret-code', idcard: 'secret-number' },
  })
  const copies = [state.vuex_user.errMsg, JSON.stringify(state.vuex_device.httpconfig)]
  expect(sent().data).toMatchObject({ pwd: 'secret-pwd' })
  request.mockResolvedValue(answer('防火墙: /api/Unit.Member/pwdLogin?nick=usr7&pwd=secret-page', 403))
  await http.get('/Unit.Member/pwdLogin', { nick: 'usr7' })
  for (const copy of [...copies, state.vuex_user.errMsg]) {
    expect(copy).toContain('usr7')
    expect(copy).toContain('/Unit.Member/pwdLogin')
    expect(copy).not.toMatch(/secret|T1/)
  }
})

test('each operation has a request of its own, but for two that have two names', async () => {
  for (const operation of Object.values(api)) await operation()
  const routes = request.mock.calls.map(([{ method, url }]) => `${method} ${url.slice($base.apiUrl.length)}`)
  expect(routes.filter((route, index) => routes.indexOf(route) < index)).toEqual([
    'GET /Electronic.Circle/index',
    'GET /Electronic.Circle/view',
  ])
  expect(routes).toContain('GET /base/getMarketing')
  expect(routes).toContain('POST /Unit.Member/delete')
})

test('equal requests have equal keys', () => {
  const key = requestKey({ url: '/a?x=1&y=2', method: 'POST', data: { a: 1, b: { c: [1], d: 2 } } })
  expect(requestKey({ url: '/a?y=2&x=1', method: 'post', data: { b: { d: 2, c: [1] }, a: 1 } })).toBe(key)
  expect(requestKey({ url: '/a?x=1&y=2', method: 'POST', data: { a: 1, b: { c: [2], d: 2 } } })).not.toBe(key)
  expect(requestKey({ url: '/a' })).toBe(requestKey({ url: '/a', method: 'GET', data: {} }))
  expect([requestKey(), requestKey({ url: '' })]).toEqual(['nokey', 'nokey'])
})
