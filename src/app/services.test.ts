import type { ComponentOptions } from 'vue'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import AppComponent from '@/App.vue'
import { $native } from '@/lib/native'
import { requestAndroidPermissions } from '@/lib/permission'
import { device } from '@/runtime/device'
import { events } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import { files } from '@/runtime/files'
import { media } from '@/runtime/media'
import { fileReceiver } from '@/runtime/incoming'
import { pages } from '@/runtime/pages'
import { permissions } from '@/runtime/permissions'
import { push } from '@/runtime/push'
import { $uStore, state } from '@/store'
import { openApp } from './testing'

let opened: ReturnType<typeof openApp>
beforeEach(() => (opened = openApp()))
afterEach(() => opened.close())

function onAndroid(more = {}) {
  const facts = { ...device.facts(), osName: 'android', osAndroidAPILevel: 34, ...more }
  vi.spyOn(device, 'facts').mockReturnValue(facts)
}

test('no service replaces a method of another one', () => {
  const methodsOf = ({ mixins = [], methods = {} }: ComponentOptions): string[] => [
    ...mixins.flatMap(methodsOf),
    ...Object.keys(methods),
  ]
  const names = methodsOf({ mixins: [AppComponent] })
  expect(names.filter((name, place) => names.indexOf(name) !== place)).toEqual([])
})

describe('notifications', () => {
  test('of a chat show what came and who wrote, and stay beside each other', async () => {
    const notify = vi.spyOn(push, 'notify').mockResolvedValue()
    const payload = {
      page: '/pages_index/message/chat',
      username: '王',
      msg: 2,
      content: 'img[/uploads/a.jpg]',
    }
    await opened.app.createPushMessage({}, payload)
    expect(notify).toHaveBeenCalledWith({ title: '王', content: '[图片]', cover: false, payload })
    await expect(opened.app.createPushMessage({ title: '王' })).rejects.toBe('content is empty')
    expect(notify).toHaveBeenCalledTimes(1)
  })

  test('no push service: nothing is stored, and taps are heard all the same', async () => {
    const heard = vi.spyOn(push, 'onMessage').mockResolvedValue(() => {})
    await opened.app._startPush()
    expect([state.vuex_user.pushid, heard.mock.calls.length]).toEqual(['', 1])
  })

  test('on Android the service is asked after consent, which is given once', async () => {
    onAndroid()
    const heard = vi.spyOn(push, 'onMessage').mockResolvedValue(() => {})
    vi.spyOn(push, 'clientId').mockResolvedValue('P1')
    const answer = (confirm: boolean) => ({ errMsg: '', confirm, cancel: !confirm })
    const modal = vi
      .spyOn(feedback, 'modal')
      .mockResolvedValueOnce(answer(false))
      .mockResolvedValue(answer(true))
    await opened.app._startPush()
    expect([state.vuex_user.pushid, heard.mock.calls.length]).toEqual(['', 0])
    await opened.app._startPush()
    await opened.app._startPush()
    expect([state.vuex_user.pushid, modal.mock.calls.length]).toEqual(['P1', 2])
  })
})

test.each([
  [' school.example.cn/ ', 'http://school.example.cn'],
  ['https://a.b/c d/', 'https://a.b/cd'],
  ['HTTP://SCHOOL.COM', ''],
  ['HTTP://school.com', 'HTTP://school.com'],
  ['', ''],
])('the address %j becomes %j', (typed, full) => expect(opened.app.getUrl(typed)).toBe(full))

test('an address that answers late counts as there, one that refuses doesn’t', async () => {
  const fetching = vi.spyOn(globalThis, 'fetch')
  fetching.mockRejectedValueOnce(new DOMException('late', 'TimeoutError'))
  await expect(opened.app.getUrlable('http://a.b')).resolves.toBeUndefined()
  fetching.mockRejectedValueOnce(new TypeError('refused'))
  await expect(opened.app.getUrlable('http://a.b')).rejects.toEqual({ errMsg: 'request:fail refused' })
})

test('a scan says what went wrong', async () => {
  const scanner = vi.spyOn(media, 'scanCode')
  scanner.mockResolvedValueOnce({ errMsg: 'scanCode:ok', result: 'x', scanType: 'QR_CODE' })
  await expect(opened.app.scan()).resolves.toMatchObject({ errMsg: 'ok', result: 'x' })
  scanner.mockResolvedValueOnce({ errMsg: 'scanCode:ok', result: '', scanType: 'QR_CODE' })
  await expect(opened.app.scan()).rejects.toBe('二维码内容为空')
  scanner.mockRejectedValueOnce({ errMsg: 'scanCode:fail cancel' })
  await expect(opened.app.scan()).rejects.toBe('用户取消扫码')
  scanner.mockRejectedValueOnce({ errMsg: 'scanCode:fail scanner not loaded' })
  await expect(opened.app.scan()).rejects.toEqual({ errMsg: 'scanCode:fail scanner not loaded' })
})

test('a tab bar that refuses is asked again by event, and the wish is kept', async () => {
  vi.useFakeTimers()
  const refused = vi.fn()
  const stop = events.on('set-tabbar-item', refused)
  vi.spyOn(pages.tabBar, 'setItem').mockRejectedValue({ errMsg: 'no' })
  await expect(opened.app.setTabBarItem(true, 1500)).rejects.toEqual({ errMsg: 'no' })
  vi.advanceTimersByTime(1499)
  expect([refused.mock.calls.length, state.vuex_user.tabshow]).toEqual([0, 1])
  vi.advanceTimersByTime(1)
  expect(refused).toHaveBeenCalledWith(true)
  stop()
  vi.useRealTimers()
})

test('pages are listed with their titles', () => {
  expect(opened.app.getPages(true)).toContainEqual({ path: '/pages/login/login', title: '登录' })
})

test('a new message sounds, vibrates, or says that both are off', () => {
  const sound = vi.fn()
  const own = openApp({ sendAudio2: sound })
  const vibrate = vi.spyOn(device, 'vibrate').mockResolvedValue()
  const toast = vi.spyOn(feedback, 'toast')
  own.app.sendAudio()
  $uStore('vuex_setting.ringtone', 0)
  own.app.sendAudio('/uploads/a.mp3')
  $uStore('vuex_setting.vibrate', 0)
  own.app.sendAudio()
  expect(sound.mock.calls).toEqual([['/static/audio/tixing.mp3']])
  expect(vibrate).toHaveBeenCalledTimes(1)
  expect(toast).toHaveBeenCalledWith(expect.objectContaining({ title: '铃声或震动提醒已关闭' }))
  own.close()
})

test.each([
  ['1', true],
  ['', true],
  ['usr12|0,usr2|0', true],
  ['usr2|0,usr1|0', false],
  ['usr1|1', true],
])('with the flags %j sounds are on: %s', (flags, isOn) => {
  $uStore('vuex_user.userInfo', { uniquecode: 'usr1' })
  $uStore('vuex_chat.local.tixing', flags)
  expect(opened.app.getLocalFlag('tixing')).toBe(isOn)
})

test('the download list drops what is gone, and keeps what came meanwhile', async () => {
  await files.write('_downloads/a.txt', 'a')
  const there = { url: '/a', path: '_downloads/a.txt' }
  $uStore('vuex_down', [there, { url: '/b', path: '_downloads/b.txt' }, { url: '', path: 'x' }])
  const checked = opened.app.getDownlist()
  const late = { url: '/c', path: '_downloads/a.txt' }
  $uStore('vuex_down', [...state.vuex_down, late])
  await expect(checked).resolves.toEqual([there, late])
  expect(state.vuex_down).toEqual([there, late])
})

describe('a refused permission', () => {
  const answers = { errMsg: '', confirm: true, cancel: false }

  test('is explained once, and leads to where it can be undone', async () => {
    vi.spyOn(permissions, 'state').mockReturnValue('prompt')
    const modal = vi.spyOn(feedback, 'modal').mockResolvedValue(answers)
    const settings = vi.spyOn($native, 'gotoAppSetting').mockReturnValue()
    const answer = vi.spyOn(permissions, 'request').mockImplementation(async () => {
      await vi.waitFor(() => expect(document.body.textContent).toContain('申请摄像头权限'))
      return 'denied'
    })
    opened.app.registerPermissionListener()
    opened.app.registerPermissionListener()
    await requestAndroidPermissions('camera,location')
    await vi.waitFor(() => expect(settings).toHaveBeenCalledWith(''))
    expect(document.body.textContent).not.toContain('申请')
    expect(modal.mock.calls).toEqual([
      [
        {
          content:
            '摄像头权限已被拒绝，该权限用于Keldor训练、报修服务和文件投送等图片或视频上传,请前往设置中开启',
        },
      ],
    ])
    expect(state.vuex_device.permission).toMatchObject({ 'android.permission.CAMERA': 'denied' })
    opened.app.unregisterPermissionListener()
    answer.mockResolvedValue('denied')
    await requestAndroidPermissions('camera')
    expect(modal).toHaveBeenCalledTimes(1)
  })
})

describe('a file shared into the app', () => {
  const share = (fileName: string, filePath: string) =>
    vi.spyOn(fileReceiver, 'pending').mockResolvedValue({ fileName, filePath })

  test('is filed under its bare name and offered to the page that can take it', async () => {
    const offered = vi.fn()
    const stop = events.on('repost-message', offered)
    const switched = vi.spyOn(pages, 'switchTab').mockResolvedValue({} as never)
    share('inbox%2Fa%20b.pdf', '/storage/emulated/0/inbox%2Fa%20b.pdf')
    await opened.app._receiveFile()
    $uStore('vuex_device.route', '/pages_index/message/chat?username=x')
    await opened.app._receiveFile()
    stop()
    expect(state.vuex_repost).toMatchObject([{ name: 'a b.pdf', fileName: 'a b.pdf', type: 'document' }])
    expect([offered.mock.calls.length, switched.mock.calls.length]).toEqual([2, 1])
    const clear = vi.spyOn(fileReceiver, 'clear')
    await opened.app.removeSchemes()
    expect(clear).toHaveBeenCalled()
  })

  test.each([
    ['%252e%252e%252f..', undefined],
    ['../../lifeData', 'lifeData'],
    ['a%2F..%2F..%2Fb.txt', 'b.txt'],
  ])('can’t lead elsewhere by the name %j', async (name, kept) => {
    share(name, `/storage/emulated/0/Download/${name}`)
    expect((await opened.app.registerSchemes())?.name).toBe(kept)
  })

  test('on Android it is copied beside the others, and a mere link is refused', async () => {
    onAndroid()
    await files.write('_documents/in/a.txt', 'new')
    await files.write('_downloads/third/a.txt', 'old')
    share('a.txt', '_documents/in/a.txt')
    expect(await opened.app.registerSchemes()).toMatchObject({ path: '_downloads/third/a.txt' })
    expect(await files.readText('_downloads/third/a.txt')).toBe('new')

    // Sharing the same file again keeps the address of its upload. A new file with that name has none.
    vi.spyOn(pages, 'switchTab').mockResolvedValue({} as never)
    await opened.app._receiveFile()
    $uStore('vuex_repost', [{ ...state.vuex_repost[0], url: '/uploads/a.txt' }])
    await opened.app._receiveFile()
    expect(state.vuex_repost[0].url).toBe('/uploads/a.txt')
    await files.write('_documents/in/2/a.txt', 'newer')
    share('a.txt', '_documents/in/2/a.txt')
    await opened.app._receiveFile()
    expect(state.vuex_repost.filter(({ name }) => name === 'a.txt')).toHaveLength(1)
    expect(state.vuex_repost[0].url).toBeUndefined()

    const toast = vi.spyOn(feedback, 'toast')
    share('a.txt?displayName=a', 'content://other/a.txt?displayName=a')
    await opened.app._receiveFile()
    expect(toast).toHaveBeenCalledWith(expect.objectContaining({ title: '请直接分享文件' }))
  })
})

test('the log of the day grows line by line', async () => {
  vi.setSystemTime(new Date(2026, 11, 20, 8))
  await opened.app.writeLog('first')
  await opened.app.writeLog([{ a: 1 }, 'last'])
  expect(await files.readText('_documents/20261220.log')).toBe('\nfirst\n{"a":1}\nlast')
  await expect(opened.app.writeLog([])).rejects.toBe('empty logs')
  vi.useRealTimers()
})
