/*
 * Runs the app's start and its returns to the foreground through the hooks `onLaunch` and
 * `onShow`, against a service started for each test. HTTP, the socket and the first probe all
 * point to that service, and loading the lists does nothing here. Notifications count as granted
 * unless a test says otherwise.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { $base } from '@/config/base'
import { http } from '@/lib/http'
import { device } from '@/runtime/device'
import { feedback } from '@/runtime/feedback'
import { net } from '@/runtime/net'
import { permissions } from '@/runtime/permissions'
import { fileReceiver } from '@/runtime/incoming'
import { $uStore, state } from '@/store'
import { startService } from '../../service/index.ts'
import { PASSWORD } from '../../service/seed/index.ts'
import { openApp } from './testing'

let running: Awaited<ReturnType<typeof startService>>
let opened: ReturnType<typeof openApp>
/**
 * `$base` is shared by the tests, so its address is remembered here and put back after each one.
 */
const probe = $base.apiservice

beforeEach(async () => {
  running = await startService()
  http.setConfig({ baseUrl: `${running.url}/api` })
  $base.apiservice = `${running.url}/api/Base/index`
  vi.spyOn(permissions, 'state').mockReturnValue('granted')
  opened = openApp({ getMsgList() {}, getNoticeList() {} })
  opened.app.$socket.option.url = running.socketUrl
})
afterEach(async () => {
  $base.apiservice = probe
  opened.app.$socket.socketRepeat(false)
  opened.app.$socket.close()
  opened.close()
  await running.close()
})

test('a launch asks for the service first, then signs in and logs in on the socket', async () => {
  const asked: string[] = []
  const { request } = net
  vi.spyOn(net, 'request').mockImplementation((options) => {
    asked.push(new URL(options.url).pathname.replace('/api/', ''))
    return request(options)
  })
  const turned = vi.spyOn(device, 'lockOrientation').mockResolvedValue()
  // An empty `uniqueid` makes the launch create one, which the sign-in must then leave unchanged.
  $uStore('vuex_user', { ...state.vuex_user, username: 'teacher', pwd: PASSWORD, uniqueid: '' })
  opened.hook('onLaunch')
  // Nothing is awaited after the hook, so the device's facts must be stored before it returns.
  expect(state.vuex_device).toMatchObject({ from: 'pc', devInfo: { osName: expect.any(String) } })
  const { uniqueid } = state.vuex_user
  expect(uniqueid).toMatch(/.-./)
  // Wait for the service to confirm the login on the socket.
  await vi.waitFor(() => expect(state.vuex_user.clientid).toMatch(/./))
  expect(state.vuex_user).toMatchObject({ uniqueid, tabshow: 1, userInfo: { nick: 'teacher' } })
  // Other requests may come in between, but these three must appear once each and in this order.
  const order = ['Base/index', 'Unit.Member/pwdLogin', 'Unit.Member/getSchool']
  expect(asked.filter((name) => order.includes(name))).toEqual(order)
  expect(turned).toHaveBeenCalledWith('portrait')
}, 30000)

test('without notifications the app reminds of them once', async () => {
  vi.mocked(permissions.state).mockReturnValue('prompt')
  const modal = vi.spyOn(feedback, 'modal').mockResolvedValue({ errMsg: '', confirm: false, cancel: true })
  await opened.app._remindOfNotices()
  // The first reminder was cancelled, and even so the second call must not open another.
  await opened.app._remindOfNotices()
  expect(modal.mock.calls.map(([{ title }]) => title)).toEqual(['通知权限开启提醒'])
})

test('a shared file is looked for after each return, the first time later', async () => {
  vi.useFakeTimers()
  const pending = vi.spyOn(fileReceiver, 'pending')
  opened.hook('onShow')
  // The first check is due at 3000 ms: nothing happens at 2999, and one more millisecond starts
  // it.
  await vi.advanceTimersByTimeAsync(2999)
  expect([pending.mock.calls.length, opened.app.globalData.appshow]).toEqual([0, true])
  await vi.advanceTimersByTimeAsync(1)
  // Advancing the fake clock doesn't finish a dynamic import, so wait for it before counting the
  // calls.
  await vi.dynamicImportSettled()
  expect(pending).toHaveBeenCalledTimes(1)
  opened.hook('onHide')
  opened.hook('onShow')
  // After a later return, the check must come within 1000 ms.
  await vi.advanceTimersByTimeAsync(1000)
  expect(pending).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})
