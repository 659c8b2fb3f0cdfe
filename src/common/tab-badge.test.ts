import { createApp, nextTick } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { installLibrary } from '@/lib/install'
import { device } from '@/runtime/device'
import { events } from '@/runtime/events'
import { pages } from '@/runtime/pages'
import { callHook, installHooks, listenFor } from '@/runtime/pages/hooks'
import { $uStore, defaults, storeKeys } from '@/store'
import { tabBadge } from './tab-badge'

const CONTACTS = { index: 3 }
let told: unknown[][]
let close = () => {}

/** A visible tab page of a member with unread messages. `told` records what it does to the dot and the app's icon. */
function openPage() {
  const app = createApp({ mixins: [tabBadge], render: () => null })
  installHooks(app)
  installLibrary(app)
  const page = app.mount(document.createElement('div'))
  const stop = listenFor(page)
  close = () => {
    stop()
    app.unmount()
  }
  return async () => {
    told.length = 0
    callHook(page, 'onShow')
    await nextTick()
    return told
  }
}

beforeEach(() => {
  const fresh = defaults()
  for (const key of storeKeys) $uStore(key, fresh[key])
  $uStore('vuex_user.userInfo', { uniquecode: 'usr1' })
  $uStore('vuex_user.tabshow', 1)
  $uStore('vuex_device.route', '/pages/index/index')
  $uStore('vuex_msglist', [
    { type: 'group', num: 2, email: 1, notice: 3 },
    { type: 'friend', num: 2, email: 1, notice: 3 },
    { type: 'friend' },
  ])
  told = []
  const note =
    (name: string) =>
    async (value: unknown): Promise<never> => {
      told.push([name, value])
      throw { errMsg: 'refused' }
    }
  vi.spyOn(pages.tabBar, 'showRedDot').mockImplementation(note('show'))
  vi.spyOn(pages.tabBar, 'hideRedDot').mockImplementation(note('hide'))
  vi.spyOn(device, 'setBadge').mockImplementation(note('icon'))
})
afterEach(() => close())

test('a page on show counts what is unread, in groups their mails and notices too', async () => {
  const show = openPage()
  expect(await show()).toEqual([
    ['show', CONTACTS],
    ['icon', 8],
  ])
  $uStore('vuex_msglist', [])
  expect(await show()).toEqual([
    ['hide', CONTACTS],
    ['icon', 0],
  ])
})

test('signed out nothing is unread, whatever the list still holds', async () => {
  const show = openPage()
  $uStore('vuex_user.userInfo', {})
  expect(await show()).toEqual([
    ['hide', CONTACTS],
    ['icon', 0],
  ])
})

test('the contact store asks for the dot; without the tab only hiding it is heard', () => {
  openPage()
  events.emit('show-tabbar-dot', 3, 5)
  events.emit('show-tabbar-dot', 3, 0)
  expect(told).toEqual([
    ['show', CONTACTS],
    ['icon', 5],
    ['hide', CONTACTS],
    ['icon', 0],
  ])
  told.length = 0
  $uStore('vuex_user.tabshow', 0)
  $uStore('vuex_device.route', '/pages_mine/setting')
  events.emit('show-tabbar-dot', 3, 5)
  events.emit('hidden-tabbar-dot', 3)
  expect(told).toEqual([['icon', 0]])
})
