import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { board } from '@/runtime/feedback/board'
import { pages, type PageRecord } from '@/runtime/pages'
import type { PushMessage } from '@/runtime/push'
import { $uStore, state } from '@/store'
import { openApp } from './testing'

const partner = { id: 'usr2', username: '李 & 王' }
const tap = (payload: object = { page: '/pages_index/message/chat', ...partner }): PushMessage => ({
  type: 'click',
  data: { title: '', content: '', payload },
})

let opened: ReturnType<typeof openApp>
let navigate: ReturnType<typeof vi.spyOn>

beforeEach(() => {
  vi.useFakeTimers()
  opened = openApp({ getChatTo: (record: object) => ({ ...record, type: 'friend' }) })
  navigate = vi.spyOn(pages, 'navigateTo').mockImplementation(async (options) => {
    options.complete?.({ errMsg: 'navigateTo:ok' })
    throw { errMsg: '' }
  })
  $uStore('vuex_user', { username: 'wang', pwd: 'secret', userInfo: {} })
})
afterEach(() => {
  opened.close()
  vi.useRealTimers()
})

const signIn = () => {
  $uStore('vuex_user.userInfo', { uniquecode: 'usr1' })
  $uStore('vuex_chat.mine', { id: 'usr1' })
}

test('a tapped chat opens as soon as its member is signed in', () => {
  opened.app.pushMessage(tap())
  vi.advanceTimersByTime(4999)
  signIn()
  expect(navigate).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(navigate).toHaveBeenCalledTimes(1)
  expect(navigate.mock.calls[0]).toMatchObject([
    { url: '/pages_index/message/chat', query: { username: partner.username } },
  ])
  expect(state.vuex_chat.to).toMatchObject(partner)
  vi.advanceTimersByTime(60000)
  expect([navigate.mock.calls.length, board.loading]).toEqual([1, undefined])
})

test('whoever leaves a tapped chat at once isn’t led there again', () => {
  signIn()
  opened.app.pushMessage(tap())
  expect(navigate).toHaveBeenCalledTimes(1)
  $uStore('vuex_chat.to', {})
  vi.advanceTimersByTime(60000)
  expect([navigate.mock.calls.length, board.loading]).toEqual([1, undefined])
})

test('it is given up after the sixth look', () => {
  opened.app.pushMessage(tap())
  vi.advanceTimersByTime(5999)
  expect(board.loading?.title).toBe('跳转中...')
  vi.advanceTimersByTime(1)
  expect([board.loading, vi.getTimerCount()]).toEqual([undefined, 0])
})

test('whoever can’t be signed in after all gets the screen back', () => {
  opened.app.pushMessage(tap())
  vi.advanceTimersByTime(1500)
  $uStore('vuex_user.pwd', '')
  vi.advanceTimersByTime(1000)
  expect([board.loading, vi.getTimerCount()]).toEqual([undefined, 0])
})

test('a new tap takes the place of the one before', () => {
  opened.app.pushMessage(tap())
  vi.advanceTimersByTime(4500)
  opened.app.pushMessage(tap({ page: '/pages_index/message/chat', id: 'usr3', username: '赵' }))
  vi.advanceTimersByTime(4500)
  signIn()
  vi.advanceTimersByTime(1000)
  expect([navigate.mock.calls.length, state.vuex_chat.to?.id]).toEqual([1, 'usr3'])
})

test('a chat that is open already only gets rid of what lies over it; below another page it opens again', () => {
  signIn()
  const chat = { route: 'pages_index/message/chat' } as PageRecord
  vi.spyOn(pages, 'stack').mockReturnValue([chat])
  const current = vi.spyOn(pages, 'current').mockReturnValue(chat)
  $uStore('vuex_chat.to', { id: 'usr2' })
  const picture = vi.fn()
  pages.onClose(picture, true)
  opened.app.pushMessage(tap())
  vi.advanceTimersByTime(1000)
  expect([picture.mock.calls.length, navigate.mock.calls.length, board.loading]).toEqual([1, 0, undefined])
  current.mockReturnValue({ route: 'pages_index/contact/detail' } as PageRecord)
  opened.app.pushMessage(tap())
  vi.advanceTimersByTime(1000)
  expect(navigate).toHaveBeenCalledOnce()
})

test('other pages open unless they are shown already, or nobody is signed in', () => {
  const clock = tap({ page: '/pages_work/clock/index?from=notice' })
  opened.app.pushMessage({ ...clock, type: 'receive' })
  $uStore('vuex_user', { userInfo: {} })
  opened.app.pushMessage(clock)
  expect([navigate.mock.calls.length, board.toast?.title]).toEqual([0, '前往登录...'])
  $uStore('vuex_user', { openid: 'wx', userInfo: {} })
  // Some push services only transport texts, so the payload may be JSON.
  opened.app.pushMessage({ ...clock, data: { ...clock.data, payload: JSON.stringify(clock.data.payload) } })
  expect(navigate.mock.calls).toMatchObject([[{ url: '/pages_work/clock/index' }]])
  vi.spyOn(pages, 'current').mockReturnValue({ route: 'pages_work/clock/index' } as PageRecord)
  opened.app.pushMessage(clock)
  expect(navigate).toHaveBeenCalledTimes(1)
})
