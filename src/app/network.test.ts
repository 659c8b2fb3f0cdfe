import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { device } from '@/runtime/device'
import { events } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import { net, type NetworkReport } from '@/runtime/net'
import { pages } from '@/runtime/pages'
import { $uStore, state } from '@/store'
import { openApp } from './testing'

const QUIET_TIME = 1500

let opened: ReturnType<typeof openApp>
let answer: object | undefined
let request: ReturnType<typeof vi.spyOn>
let report: (change: NetworkReport) => void
const signIn = vi.fn()

beforeEach(() => {
  vi.clearAllMocks()
  vi.useFakeTimers({ now: 1_700_000_000_000 })
  answer = { status: 200, data: null }
  request = vi
    .spyOn(net, 'request')
    .mockImplementation(async () =>
      answer ? { statusCode: 200, data: answer, errMsg: 'request:ok' } : { errMsg: 'request:fail' },
    )
  vi.spyOn(net, 'onNetworkChange').mockImplementation((fn) => {
    report = fn
    return () => {}
  })
  opened = openApp({ _initLogin: signIn, _onMessage() {}, getMsgList() {} })
  opened.app._appNetworking()
})
afterEach(() => {
  opened.close()
  vi.useRealTimers()
})

const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const network = () => [state.vuex_device.netStatus, state.vuex_device.errMsg]

describe('the probe', () => {
  test('tells whether the service can be reached, and only then signs in', async () => {
    answer = undefined
    opened.app.appNetwork()
    await settle()
    expect([...network(), signIn.mock.calls.length]).toEqual([1, '无法访问互联网', 0])
    answer = { status: 500 }
    await settle(QUIET_TIME)
    opened.app.appNetwork()
    await settle()
    expect([...network(), signIn.mock.calls.length]).toEqual([2, '', 1])
  })

  test('isn’t sent without a network', async () => {
    vi.spyOn(net, 'networkType').mockResolvedValue('none')
    opened.app.appNetwork()
    await settle()
    expect([...network(), request.mock.calls.length]).toEqual([0, '网络连接不可用', 0])
  })

  test('is sent once for a burst of events', async () => {
    for (let times = 0; times < 5; times++) opened.app.appNetwork()
    await settle(QUIET_TIME - 1)
    opened.app.appNetwork()
    await expect(opened.app.getNetworkStatus()).rejects.toBeUndefined()
    expect(request).toHaveBeenCalledTimes(1)
    // If the clock is set back, the next check isn't delayed.
    vi.setSystemTime(1_600_000_000_000)
    await expect(opened.app.getNetworkStatus()).resolves.toBe(2)
  })

  test('is sent again while only the socket is up', async () => {
    answer = undefined
    opened.app.$socket.socketStart = true
    opened.app.appNetwork()
    await settle()
    answer = { status: 200 }
    await settle(10000)
    expect([...network(), signIn.mock.calls.length]).toEqual([2, '', 1])
    await settle(60000)
    expect(request).toHaveBeenCalledTimes(2)
  })

  test('says once that it failed, the banner does the rest', async () => {
    answer = undefined
    const toast = vi.spyOn(feedback, 'toast')
    for (let times = 0; times < 3; times++) {
      opened.app.appNetwork()
      await settle(QUIET_TIME)
    }
    expect([request.mock.calls.length, toast.mock.calls.length]).toEqual([3, 1])
  })

  test('makes up for a connection that comes back in its quiet time', async () => {
    const reconnect = vi.spyOn(opened.app.$socket, 'socketinit').mockReturnValue(true)
    opened.app.appNetwork()
    await settle()
    report({ isConnected: false, networkType: 'none' })
    expect(network()).toEqual([0, '网络连接不可用'])
    report({ isConnected: true, networkType: 'wifi' })
    report({ isConnected: true, networkType: '4g' })
    expect(reconnect).toHaveBeenCalledTimes(1)
    await settle(QUIET_TIME)
    expect([...network(), request.mock.calls.length]).toEqual([2, '', 2])
  })

  test('lets the tabs of lessons and contacts follow who is signed in, unless the school hides them', async () => {
    const visible = () => [1, 3].map((index) => Reflect.get(pages.tabBar, 'tabs')[index].visible)
    expect(visible()).toEqual([false, false])
    $uStore('vuex_user.userInfo', { uniquecode: 'usr1' })
    await opened.app.getNetworkStatus()
    expect([...visible(), state.vuex_user.tabshow]).toEqual([true, true, 1])
    answer = { status: 200, data: { shop: 1 } }
    await settle(QUIET_TIME)
    await opened.app.getNetworkStatus()
    expect([...visible(), state.vuex_user.tabshow, state.vuex_device.marketing]).toEqual([false, false, 0, 1])
  })
})

test('the banner follows the socket, through a dead spot and back', async () => {
  const seen: string[] = []
  for (const event of ['socketRepeat', 'socketClose', 'socketRepeat', 'socketError', 'socketOpen'] as const) {
    if (event === 'socketRepeat') events.emit(event, 2)
    else events.emit(event)
    await settle()
    seen.push(opened.app.neterrMsg)
  }
  expect(seen).toEqual([
    '',
    '通信服务器连接中断',
    '通信服务器连接中断,重连中...',
    '通信服务器连接中断,重连中...',
    '',
  ])
  // One by the check after the disconnect, one at the end of the outage.
  expect(signIn).toHaveBeenCalledTimes(2)
})

test('an update that the school asked for stays one, also when the next question fails', async () => {
  vi.spyOn(device, 'isNative', 'get').mockReturnValue(true)
  answer = { status: 200, data: { versionName: '99.0' } }
  const told = vi.fn()
  $uStore('vuex_device.update', { autoupgrade: 1 })
  opened.app.updateApp(told)
  await vi.waitFor(() => expect(told).toHaveBeenCalledWith({ versionName: '99.0' }))
  const failed = vi.fn()
  answer = { status: 500, msg: '稍后再试' }
  opened.app.updateApp(told, failed)
  await vi.waitFor(() => expect(failed).toHaveBeenCalledWith('稍后再试'))
  expect(state.vuex_device.update).toEqual({ versionName: '99.0', status: 1, autoupgrade: 1 })
  $uStore('vuex_device.netStatus', 0)
  opened.app.updateApp(told)
  expect(told).toHaveBeenCalledTimes(1)
})
