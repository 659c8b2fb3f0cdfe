/*
 * Mounts the home page without its template and drives it through page hooks, events and direct
 * calls. The app object, the navigation and the toasts are replaced, so each test compares what
 * was called, opened or said. The clock is a fake one, which lets the tests step through the
 * page's delays of several seconds.
 */
import { createApp } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { installLibrary } from '@/lib/install'
import { $native } from '@/lib/native'
import { events } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import { pages, type NavigateOptions } from '@/runtime/pages'
import { callHook, installHooks, listenFor } from '@/runtime/pages/hooks'
import { $uStore, defaults, state, storeKeys } from '@/store'
import HomePage from './index.vue'

const app$ = {
  globalData: { unit: {} },
  signInCount: 1,
  getSchool: vi.fn(async () => ({})),
  loginSocket: vi.fn(),
  setTabBarItem: vi.fn(async () => {}),
  getMsgList: vi.fn(),
}
let opened: NavigateOptions[]
let toasts: string[]
/**
 * Does nothing until `openPage` replaces it, so `afterEach` can call it in any case.
 */
let close = () => {}

/** Mounts the page without its template, to test how it reacts to events. */
function openPage() {
  const app = createApp({ extends: HomePage, render: () => null })
  installHooks(app)
  installLibrary(app)
  app.config.globalProperties.$app = app$ as never
  const page = app.mount(document.createElement('div')) as InstanceType<typeof HomePage>
  // Connects the page to the events that the tests emit. It is undone before the unmount, so that
  // a closed page doesn't react in the next test.
  const stop = listenFor(page)
  close = () => {
    stop()
    app.unmount()
  }
  return page
}

beforeEach(() => {
  vi.useFakeTimers()
  const fresh = defaults()
  // The store is shared by all tests of the file, so each key gets its default again before the
  // signed-in user is set up.
  for (const key of storeKeys) $uStore(key, fresh[key])
  $uStore('vuex_user.userInfo', { uniquecode: 'usr1', pushercode: 'P1' })
  $uStore('vuex_user.token', 'T')
  $uStore('vuex_user.notice', 1)
  $uStore('vuex_device.route', '/pages/index/index')
  opened = []
  toasts = []
  vi.spyOn(pages, 'navigateTo').mockImplementation(async (options) => (opened.push(options), {} as never))
  vi.spyOn(feedback, 'toast').mockImplementation(({ title }) => void toasts.push(title))
})
afterEach(() => {
  close()
  vi.useRealTimers()
})

test('a pull loads anew after three seconds, and a second one within ten is refused', () => {
  const page = openPage()
  const getData = vi.spyOn(page, 'getData').mockResolvedValue()
  const circleData = vi.spyOn(page, 'circleData').mockResolvedValue()
  callHook(page, 'onPullDownRefresh')
  // The connection is renewed at once, whereas the data waits for the three seconds.
  expect([app$.loginSocket.mock.calls.length, getData.mock.calls.length]).toEqual([1, 0])
  vi.advanceTimersByTime(3000)
  expect([getData.mock.calls.length, circleData.mock.calls.length]).toEqual([1, 1])
  callHook(page, 'onPullDownRefresh')
  expect(toasts).toEqual(['请不要频繁刷新'])
  // Three seconds have passed already, so these seven complete the ten and the next pull is
  // accepted.
  vi.advanceTimersByTime(7000)
  callHook(page, 'onPullDownRefresh')
  expect(app$.loginSocket).toHaveBeenCalledTimes(2)
})

test('after an update, a pupil too reads what is new, but never the notes of the former version', async () => {
  $uStore('vuex_user.userInfo', { uniquecode: 'stu1' })
  // These notes are in the store before the page opens, so they count as those of the former
  // version and aren't shown.
  $uStore('vuex_user.appinfo', '更快了')
  const page = openPage()
  callHook(page, 'onLoad', {})
  // Moving the clock by 0 ms lets the pending promises settle without letting a delay pass.
  await vi.advanceTimersByTimeAsync(0)
  expect(page.popShow).toBe(false)
  // The new notes reach the store while the page waits for `getSchool`, which is what makes them
  // news.
  app$.getSchool.mockImplementationOnce(async () => ($uStore('vuex_user.appinfo', '更稳了'), {}))
  callHook(page, 'onLoad', {})
  await vi.advanceTimersByTimeAsync(0)
  expect([page.popShow, page.popData.content]).toEqual([true, '更稳了'])
})

test('who doesn’t follow the maker’s official account is led there once, if there is one', async () => {
  openPage()
  events.emit('contact-init', {})
  $uStore('vuex_user.userInfo', { uniquecode: 'usr1', pushercode: 'UID_7' })
  events.emit('contact-init', {})
  // The company is set before the three seconds are over, and still nothing opens: it has to be
  // there when the event comes.
  vi.stubEnv('VITE_COMPANY', '维尔默')
  await vi.advanceTimersByTimeAsync(3000)
  expect(toasts).toEqual([])
  events.emit('contact-init', {})
  // The second event within the delay must not lead to a second toast or page.
  events.emit('contact-init', {})
  await vi.advanceTimersByTimeAsync(3000)
  expect([toasts, opened.map(({ url }) => url)]).toEqual([['请关注公众号'], ['/pages_mine/pushercode']])
})

test('whoever gets no notifications is asked once, however often the address book comes', async () => {
  openPage()
  $uStore('vuex_user.notice', '')
  vi.spyOn($native, 'getNotice').mockReturnValue(false)
  const openNotice = vi.spyOn($native, 'openNotice').mockReturnValue(true)
  // The mocked dialog puts its own resolver here, so the test decides when the user answers.
  let answer = (_confirm: boolean) => {}
  const modal = vi
    .spyOn(feedback, 'modal')
    .mockImplementation(
      () =>
        new Promise((resolve) => (answer = (confirm) => resolve({ errMsg: '', confirm, cancel: !confirm }))),
    )
  events.emit('contact-init', {})
  // The first question is still open when the address book comes again, so no second one may
  // appear.
  events.emit('contact-init', {})
  expect(modal).toHaveBeenCalledOnce()
  answer(true)
  await vi.advanceTimersByTimeAsync(0)
  events.emit('contact-init', {})
  // The answer has set `notice` to 1, so the third event asks nothing and the settings were opened
  // once.
  expect([modal.mock.calls.length, openNotice.mock.calls.length, state.vuex_user.notice]).toEqual([1, 1, 1])
})

test('tabs that were refused are drawn again, with what they show', async () => {
  openPage()
  events.emit('set-tabbar-item', false)
  events.emit('set-tabbar-item', true)
  await vi.advanceTimersByTimeAsync(0)
  // Both events draw the tabs, each with its own flag, but the message list is fetched for only
  // one of them.
  expect(app$.setTabBarItem.mock.calls).toEqual([[false], [true]])
  expect(app$.getMsgList).toHaveBeenCalledOnce()
})

test('a module tapped before the address book is there waits for it, unless something else is opened', async () => {
  const page = openPage()
  const classroom = page.functionList[1]
  // Forgets calls made while the page opened, so that only those caused by the tap count.
  app$.loginSocket.mockClear()
  page.goPath(classroom)
  expect(app$.loginSocket).toHaveBeenCalledOnce()
  // A second tap during the wait is silent: it opens nothing and shows no message.
  page.goPath(classroom)
  expect([opened, toasts]).toEqual([[], []])
  $uStore('vuex_contact', { timestamp: 1 })
  $uStore('vuex_classes', { id: 4, grade_id: 7 })
  events.emit('contact-init', {})
  await vi.advanceTimersByTimeAsync(0)
  expect(opened.map(({ url }) => url)).toEqual([classroom.route])

  // Emptying the book and the classes makes the next tap wait again.
  $uStore('vuex_contact', {})
  $uStore('vuex_classes', {})
  page.goPath(classroom)
  // Leaving the page drops the waiting tap, so the book that comes afterwards opens nothing and
  // the count stays at one.
  callHook(page, 'onHide')
  $uStore('vuex_contact', { timestamp: 2 })
  events.emit('contact-init', {})
  await vi.advanceTimersByTimeAsync(0)
  expect([opened.length, toasts]).toEqual([1, []])
  // Now the classes are known.
  page.goPath(classroom)
  // The book has a timestamp now but there is no class, so the tap is answered at once instead of
  // waiting.
  expect(toasts).toEqual(['没有班级'])
})
