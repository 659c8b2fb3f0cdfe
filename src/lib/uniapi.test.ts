/*
 * Checks what the `uniapi` helpers make of their loosely typed arguments, and how they settle.
 * Mostly, spies stand in for the runtime modules, so a test calls a helper and then reads what
 * reached the spy. Finding elements and handling saved files run against a real document and the
 * real file module instead. Timeouts are faked for each test, and tests that need real ones switch
 * back first. The `go` tests also share a journey log and the token in the store, both set anew
 * before each test.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createApp, h, type ComponentPublicInstance } from 'vue'
import { $base } from '@/config/base'
import { device } from '@/runtime/device'
import { feedback } from '@/runtime/feedback'
import { net, type NetworkReport } from '@/runtime/net'
import { pages, type NavigateOptions } from '@/runtime/pages'
import { plugins } from '@/runtime/plugins'
import { $uStore } from '@/store'
import { $native } from './native'
import * as uniapi from './uniapi'

beforeEach(() => {
  // Only these two are faked. Promises still settle by themselves, while delays pass only when a
  // test advances them.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
})
afterEach(() => {
  vi.useRealTimers()
})

/**
 * The route has no leading slash but `fullPath` has one, so a test can tell which form a helper
 * returns.
 */
const at = (route: string) => ({ id: 1, route, fullPath: `/${route}`, options: {}, title: '' })

describe('toast', () => {
  // A title alone, or options without a duration, gives 3000. A second value that is no usable
  // duration, such as 0 or "x", gives 1500.
  it.each([
    [['好'], '好', 3000],
    [['好', 0], '好', 1500],
    [['好', 'x'], '好', 1500],
    [['好', { icon: 'success' }], '好', 3000],
    [[{ title: '好', duration: 800 }], '好', 800],
    [[7, 1000], '7', 1000],
  ])('takes %j', (values, title, duration) => {
    const shown = vi.spyOn(feedback, 'toast').mockReturnValue()
    // The rows are argument lists of different shapes, which a typed call would not accept.
    Reflect.apply(uniapi.toast, undefined, values)
    expect(shown).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ title, duration }))
  })

  it('shows nothing for an empty title and calls back when the toast is gone', () => {
    const shown = vi.spyOn(feedback, 'toast').mockReturnValue()
    const done = vi.fn()
    // The blank titles get the same callback as the real toast below, so a call on their behalf
    // within that second would break the checks on `done`.
    for (const title of ['', undefined, null, '  ']) uniapi.toast(title, done)
    expect(shown).not.toHaveBeenCalled()
    uniapi.toast('好', 1000, done)
    vi.advanceTimersByTime(999)
    expect(done).not.toHaveBeenCalled()
    vi.advanceTimersByTime(1)
    expect(done).toHaveBeenCalledOnce()
  })
})

it('fills in what dialogs leave open, and refuses empty ones', async () => {
  const loading = vi.spyOn(feedback, 'loading').mockReturnValue(() => {})
  await uniapi.loading('', 500)
  expect(loading).toHaveBeenCalledWith({ title: '加载中...', mask: true, duration: 500 })

  const modal = vi.spyOn(feedback, 'modal').mockResolvedValue({ errMsg: '', confirm: true, cancel: false })
  // The rejections are plain strings rather than errors, hence `toBe`. They must come before any
  // dialog opens, which the check on `modal` proves.
  await expect(uniapi.modal()).rejects.toBe('title and content empty')
  await expect(uniapi.showActionSheet([])).rejects.toBe('itemList is empty')
  expect(modal).not.toHaveBeenCalled()
  await uniapi.modal('', '删除？')
  await uniapi.modal('删除', { content: '真的？', showCancel: false })
  // An empty title is replaced by the default one, and options given as second argument are merged
  // with the title.
  expect(modal.mock.calls).toEqual([
    [{ title: '确认提醒', content: '删除？' }],
    [{ title: '删除', content: '真的？', showCancel: false }],
  ])
})

describe('go', () => {
  const opened = { errMsg: 'ok', eventChannel: undefined as never }
  let travelled: string[]
  /** A caller that looks like a page. */
  const onPage = { $el: null, go: uniapi.go }

  beforeEach(() => {
    travelled = []
    vi.spyOn(feedback, 'toast').mockReturnValue()
    vi.spyOn(pages, 'current').mockReturnValue(at('pages_index/smartCampus/smartCampus'))
    for (const method of ['navigateTo', 'redirectTo', 'reLaunch', 'switchTab', 'navigateBack'] as const) {
      // Logs each journey as method and address. Going back has no address, so trimming leaves
      // just "navigateBack"; a `delta` is not logged.
      vi.spyOn(pages, method).mockImplementation(async ({ url = '' }: NavigateOptions = {}) => {
        travelled.push(`${method} ${url}`.trim())
        return opened
      })
    }
    // Signed in by default; tests about visitors clear the token themselves.
    $uStore('vuex_user.token', 'abc')
  })
  afterEach(() => $uStore('vuex_user.token', ''))

  // An empty or unknown method falls back to `navigateTo`, "back" counts in either position, and
  // an address in the options fills in for an empty one. With no address at all, nothing is
  // opened, so the first entry is undefined.
  it.each([
    [['/a'], 'navigateTo /a'],
    [['/a', 'redirect'], 'redirectTo /a'],
    [['/a', 'launch'], 'reLaunch /a'],
    [['/a', 'tab'], 'switchTab /a'],
    [['/a', ''], 'navigateTo /a'],
    [['/a', 'elsewhere'], 'navigateTo /a'],
    [['', { url: '/b' }], 'navigateTo /b'],
    [[{ url: '/b' }], 'navigateTo /b'],
    [['back'], 'navigateBack'],
    [['', 'back'], 'navigateBack'],
    [['back', { delta: 2 }], 'navigateBack'],
    [['', 'redirect'], undefined],
  ])('reads %j as %s', (values, journey) => {
    Reflect.apply(uniapi.go, onPage, values)
    // Read without advancing any timer: without a delay, the journey must start within the call
    // itself.
    expect(travelled[0]).toBe(journey)
  })

  it('waits when the second argument is a number', () => {
    onPage.go('/a', 300)
    expect(travelled).toEqual([])
    vi.advanceTimersByTime(300)
    expect(travelled).toEqual(['navigateTo /a'])
  })

  it('leads people without a token to the sign-in page', () => {
    $uStore('vuex_user.token', '')
    onPage.go('/pages_work/clock/index')
    expect(feedback.toast).toHaveBeenCalledWith(
      expect.objectContaining({ title: '前往登录...', duration: 500 }),
    )
    expect(travelled).toEqual([])
    // The second attempt comes at 400 ms and the check at 500 ms, when the first toast ends. By
    // then the sign-in page must have been opened once, not once per attempt.
    vi.advanceTimersByTime(400)
    onPage.go('/pages_work/clock/index')
    vi.advanceTimersByTime(100)
    expect(travelled).toEqual([`navigateTo ${$base.login}`])
    // With the sign-in page now current, whatever the second attempt left pending must not open it
    // again. `at` expects a route without the slash, so it is cut off.
    vi.mocked(pages.current).mockReturnValue(at($base.login.slice(1)))
    vi.runAllTimers()
    expect(travelled).toHaveLength(1)
    // Callers may show a loading indicator until `complete` is called, so it must be called here, too.
    const complete = vi.fn()
    onPage.go('/pages_work/clock/index', { complete })
    vi.runAllTimers()
    expect([travelled.length, complete.mock.calls.length]).toEqual([1, 1])
  })

  it('lets them go back, read what is open to all, and get help with signing in', () => {
    $uStore('vuex_user.token', '')
    onPage.go('back')
    onPage.go('/pages_index/homework/homework?id=7')
    onPage.go('detail?id=7')
    onPage.go('pages/workbench/workbench')
    onPage.go('/pages_mine/password?act=forget')
    // The same address led to the sign-in page in the test above. Here `false` as second argument
    // skips that, and so does the next call, which isn't made from a page.
    onPage.go('/pages_work/clock/index', false)
    uniapi.go('/pages_work/clock/index')
    // One journey for each of the seven calls. The addresses aren't compared; the missing toast
    // shows that none was diverted.
    expect(travelled).toHaveLength(7)
    expect(feedback.toast).not.toHaveBeenCalled()
  })

  it('takes a page back once, also when the person was quicker', () => {
    const own = at('pages_work/repair/add')
    const form = { ...onPage, $page: own }
    const open = vi.spyOn(pages, 'stack').mockReturnValue([at('pages/index/index'), own])
    // The delayed call is still waiting when the second one goes back at once. The stack then no
    // longer holds the form's own page, so the delayed call must do nothing; otherwise it would
    // leave the page below as well.
    form.go('back', 300)
    form.go('back')
    open.mockReturnValue([at('pages/index/index')])
    vi.advanceTimersByTime(300)
    expect(travelled).toEqual(['navigateBack'])
  })

  it('survives a route that does not open', async () => {
    vi.mocked(pages.navigateTo).mockRejectedValue({ errMsg: 'navigateTo:fail' })
    uniapi.go('/nowhere')
    // There is no assertion, because Vitest fails a run on an unhandled rejection. The
    // asynchronous variant gives the rejected promise time to surface.
    await vi.runAllTimersAsync()
  })
})

it('compares the current page with or without the leading slash', () => {
  vi.spyOn(pages, 'current').mockReturnValue(at('pages/index/index'))
  expect([
    uniapi.page('pages/index/index'),
    uniapi.page('/pages/index/index'),
    uniapi.page('/pages'),
  ]).toEqual([true, true, false])
  expect(uniapi.page()?.route).toBe('/pages/index/index')
})

it('measures the own elements of a component and finds its children', async () => {
  vi.useRealTimers()
  const Child = { render: () => h('i', { class: 'dot' }) }
  const parent = createApp({
    // Two roots make this a fragment, whose `$el` in Vue is only a placeholder node, so searching
    // inside `$el` would find nothing. The first "dot" is itself a root, and the other two come
    // from the children. `Child` declares no props, so each id falls through to its `<i>`.
    render: () => [h('p', { class: 'dot' }), h('div', [h(Child, { id: 'one' }), h(Child, { id: 'two' })])],
  }).mount(document.body.appendChild(document.createElement('main'))) as ComponentPublicInstance
  expect(await uniapi.query.call(parent, '.dot', true)).toHaveLength(3)
  expect(await uniapi.query.call(parent, '.dot')).toHaveProperty('width')
  expect(await uniapi.query.call(parent, '.none')).toBeUndefined()
  expect(await uniapi.query.call(parent, '#two', 'node')).toEqual({ node: document.querySelector('#two') })
  expect(uniapi.getComponent(parent, '#two')?.$el).toBe(document.querySelector('#two'))
  expect(uniapi.getComponent(parent, '#three')).toBeUndefined()
})

describe('device calls', () => {
  it('dials mobile numbers and fixed lines only', async () => {
    const dialled = vi.spyOn(device, 'dial').mockResolvedValue()
    vi.spyOn($native, 'judgePermission').mockResolvedValue({ code: 1, message: '' })
    await expect(uniapi.dial('')).rejects.toBe('phone is empty')
    await expect(uniapi.dial('12345')).rejects.toBe('phone is not valid')
    await uniapi.dial('tel:13800138000')
    // The "tel:" prefix above is dropped, but the hyphen of a fixed line stays.
    await uniapi.dial('400000-2026')
    expect(dialled.mock.calls).toEqual([['13800138000'], ['400000-2026']])
  })

  it('reads the clipboard without data and writes it with some', async () => {
    vi.spyOn(device.clipboard, 'read').mockResolvedValue('旧')
    const write = vi.spyOn(device.clipboard, 'write').mockResolvedValue()
    const shown = vi.spyOn(feedback, 'toast').mockReturnValue()
    expect(await uniapi.clipboard()).toBe('旧')
    // 0 is data, so it must be written as "0" and not be mistaken for a call that reads.
    await uniapi.clipboard(0)
    expect(write).toHaveBeenLastCalledWith('0')
    expect(shown).not.toHaveBeenCalled()
    await uniapi.clipboard('码', '扫码已复制')
    expect(shown).toHaveBeenLastCalledWith(expect.objectContaining({ title: '扫码已复制' }))
    write.mockRejectedValue(new Error('not allowed'))
    // With messages on, a failed write is both shown and passed on to the caller as a rejection.
    await expect(uniapi.clipboard('码', true)).rejects.toThrow()
    expect(shown).toHaveBeenLastCalledWith(expect.objectContaining({ title: '复制失败' }))
  })

  it('opens a mini application where the messaging app is, and says so where it is not', async () => {
    const shown = vi.spyOn(feedback, 'toast').mockReturnValue()
    await uniapi.openMpweixin({ gid: 'gh_1' })
    expect(shown).toHaveBeenCalledWith(expect.objectContaining({ title: '未安装微信,无法打开小程序' }))
    const openMiniProgram = vi.fn(async () => {})
    const messenger = { isInstalled: async () => ({ installed: true }), openMiniProgram }
    vi.spyOn(plugins, 'messenger').mockReturnValue({ ...messenger, auth: async () => ({ code: '' }) })
    await uniapi.openMpweixin({ gid: 'gh_1' })
    expect(openMiniProgram).toHaveBeenCalledExactlyOnceWith({ username: 'gh_1' })
    // Still the one toast from the first attempt: a successful opening shows none.
    expect(shown).toHaveBeenCalledOnce()
  })

  it('asks for known permissions alone', async () => {
    const judge = vi.spyOn($native, 'judgePermission').mockResolvedValue({ code: 0, message: '' })
    await expect(uniapi.requestPermissionAsync('sms')).rejects.toBe(false)
    expect(judge).not.toHaveBeenCalled()
    // Code 0 is handed to the caller as a result; only an unknown name rejects.
    expect(await uniapi.requestPermissionAsync('camera')).toMatchObject({ code: 0 })
  })

  it('reports a connection only when it changes, and nothing after the end', async () => {
    // Will hold the listener that the monitor registers, so that the test can play the network.
    let report: (report: NetworkReport) => void = () => {}
    vi.spyOn(net, 'onNetworkChange').mockImplementation((fn) => {
      report = fn
      // Unsubscribing does nothing here, so the report after `stop` still reaches the listener,
      // and the monitor itself has to ignore it.
      return () => {}
    })
    vi.spyOn(net, 'networkType').mockResolvedValue('none')
    const heard: string[] = []
    const stop = uniapi.createNetworkMonitor({
      onConnected: (type) => heard.push(`connected ${type}`),
      onDisconnected: (type) => heard.push(`disconnected ${type}`),
      onRestore: (type) => heard.push(`restore ${type}`),
    })
    await vi.runAllTimersAsync()
    report({ isConnected: true, networkType: 'wifi' })
    report({ isConnected: true, networkType: '4g' })
    stop()
    report({ isConnected: false, networkType: 'none' })
    // The initial "none" is reported as a disconnection. Wifi then gives a restore before the
    // connection, and the switch to 4g gives nothing, since the device stays connected.
    expect(heard).toEqual(['disconnected none', 'restore wifi', 'connected wifi'])
  })
})

describe('data', () => {
  it('turns bytes into Base64 and back, however many', () => {
    // Covers every byte value. The size matters too: passing this many bytes as arguments of a
    // single call can exceed the engine's limit.
    const bytes = Uint8Array.from({ length: 200_000 }, (_, index) => index % 256)
    const back = uniapi.base64ToArrayBuffer(uniapi.arrayBufferToBase64(bytes))
    expect(Buffer.from(back).equals(bytes)).toBe(true)
    // The flag stands for text instead of Base64 on both sides, and these characters need more
    // than one byte each.
    expect(uniapi.arrayBufferToBase64(uniapi.base64ToArrayBuffer('张三', true), true)).toBe('张三')
    expect(uniapi.base64ToArrayBuffer('not base64!').byteLength).toBe(0)
  })

  it('breaks a text where the next character would pass the width', () => {
    const drawn: unknown[] = []
    const context = {
      // Any text measures 10, so widths must be added up by character: three make 30, and a fourth
      // would pass 35. The emoji has two UTF-16 units but must count once and stay whole.
      measureText: () => ({ width: 10 }),
      fillText: (...values: unknown[]) => drawn.push(values),
    } as unknown as CanvasRenderingContext2D
    uniapi.canvasTextAutoLine('一二三四😀六七', context, 35, 5, 20)
    expect(drawn).toEqual([
      ['一二三', 5, 20],
      ['四😀六', 5, 38],
      ['七', 5, 56],
    ])
  })

  it('lists, tells of and removes downloaded files', async () => {
    vi.useRealTimers()
    const { files } = await import('@/runtime/files')
    await files.write('_downloads/a.txt', 'abc')
    await files.write('_downloads/third/b.txt', 'abcd')
    // `toMatchObject` also compares the length of arrays, so the file in the subfolder must not be
    // listed.
    expect((await uniapi.getSavedFileList()).fileList).toMatchObject([{ filePath: '_downloads/a.txt' }])
    expect(await uniapi.getSavedFileInfo('_downloads/third/b.txt')).toMatchObject({ size: 4 })
    await expect(uniapi.getSavedFileInfo('_downloads/none.txt')).rejects.toHaveProperty('errMsg')
    await uniapi.removeAllSaveFile()
    expect((await uniapi.getSavedFileList()).fileList).toEqual([])
    // Removing without a folder name leaves the subfolder's file in place.
    expect((await uniapi.getSavedFileList('third')).fileList).toHaveLength(1)
  })
})
