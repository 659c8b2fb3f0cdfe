import { createApp, nextTick, reactive } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { api } from '@/lib/api'
import { cache } from '@/lib/cache'
import { installLibrary } from '@/lib/install'
import { events } from '@/runtime/events'
import { callHook, installHooks, listenFor } from '@/runtime/pages/hooks'
import { pages, type NavigateOptions } from '@/runtime/pages'
import { $uStore, defaults, state, storeKeys } from '@/store'
import { CHECKS, CIRCLE, NOTICES } from './feed'
import { news } from './news'

const app$ = reactive({ signInCount: 1, logining: false, getSchool: vi.fn() })
let close = () => {}

function openPage() {
  const app = createApp({ mixins: [news], render: () => null })
  installHooks(app)
  installLibrary(app)
  app.config.globalProperties.$app = app$ as never
  const page = app.mount(document.createElement('div')) as InstanceType<typeof news>
  callHook(page, 'onLoad', {})
  close = () => app.unmount()
  return page
}

const entry = (title: string) => ({ id: title.length, title, content: '', create_time: 1760000000 })
const reply = (...titles: string[]) => ({
  status: '200',
  data: { rows: titles.map((title) => ({ ...entry(title), timestamp: 1760000000 })), total: titles.length },
})
const titles = (rows: { title: string }[]) => rows.map(({ title }) => title)

/** Delays the replies, so that the test can choose their order. */
function slow(operation: 'noticeList' | 'checkList') {
  const answers: ((value: object) => void)[] = []
  vi.spyOn(api, operation).mockImplementation(() => new Promise((resolve) => answers.push(resolve as never)))
  return answers
}

beforeEach(() => {
  const fresh = defaults()
  for (const key of storeKeys) $uStore(key, fresh[key])
  $uStore('vuex_user.school', { id: 101 })
  $uStore('vuex_user.userInfo', { uniquecode: 'usr1' })
  cache.add('home', null)
  Object.assign(app$, { signInCount: 1, logining: false })
  vi.spyOn(api, 'circleList').mockResolvedValue(reply('post') as never)
})
afterEach(() => close())

test('only the last answer counts, and each list keeps its own rows', async () => {
  const notices = slow('noticeList')
  const checks = slow('checkList')
  const page = openPage()
  page.selectMenu(NOTICES)
  page.selectMenu(CHECKS)
  page.selectMenu(NOTICES)
  notices[1](reply('new'))
  checks[0](reply('check'))
  await vi.waitFor(() => expect(titles(page.dataList)).toEqual(['new']))
  notices[0](reply('old'))
  await nextTick()
  expect([titles(page.dataList), titles(page.boards[CHECKS] ?? [])]).toEqual([['new'], ['check']])
})

test('what was seen last is there at once, for the same member alone', async () => {
  vi.spyOn(api, 'noticeList').mockResolvedValue(reply('seen') as never)
  const page = openPage()
  await page.load()
  close()
  expect(titles(openPage().dataList)).toEqual(['seen'])
  close()
  $uStore('vuex_user.userInfo', { uniquecode: 'usr2' })
  expect(openPage().dataList).toEqual([])
  expect(cache.get('home')).toBeNull()
})

test('news that the socket missed are fetched, however new the lists, or once a sign-in is over', async () => {
  const noticeList = vi.spyOn(api, 'noticeList').mockResolvedValue(reply('old') as never)
  const page = openPage()
  const stop = listenFor(page)
  await page.load()
  noticeList.mockResolvedValue(reply('missed') as never)
  events.emit('notices-missed')
  await vi.waitFor(() => expect(titles(page.dataList)).toEqual(['missed']))

  noticeList.mockResolvedValue(reply('missed again') as never)
  app$.logining = true
  await nextTick()
  events.emit('notices-missed')
  app$.logining = false
  await vi.waitFor(() => expect(titles(page.dataList)).toEqual(['missed again']))
  expect(noticeList).toHaveBeenCalledTimes(3)
  stop()
})

test('a list that doesn’t come is said to be missing, whatever came for the others', async () => {
  vi.spyOn(api, 'noticeList').mockResolvedValue({} as never)
  const checkList = vi.spyOn(api, 'checkList').mockResolvedValue({ status: 200 } as never)
  const page = openPage()
  await page.getData()
  await page.circleData()
  expect(page.failed).toMatchObject({ [NOTICES]: true, [CIRCLE]: false })
  page.selectMenu(CHECKS)
  expect(page.failed[CHECKS]).toBeFalsy()
  await vi.waitFor(() => expect(page.failed[CHECKS]).toBe(true))
  checkList.mockResolvedValue(reply('check') as never)
  await page.getData()
  expect(page.failed[CHECKS]).toBe(false)
})

test('a service that refuses to send no news has none', async () => {
  vi.spyOn(api, 'noticeList').mockResolvedValue({ status: 400, msg: '没有数据' } as never)
  const page = openPage()
  await page.getData()
  expect([page.failed[NOTICES], page.boards[NOTICES]]).toEqual([false, []])
})

test('after a dead spot nobody waits for what was asked before it', async () => {
  const notices = slow('noticeList')
  const page = openPage()
  void page.load()
  void page.load()
  expect(notices).toHaveLength(1)
  $uStore('vuex_device.netStatus', 0)
  await nextTick()
  $uStore('vuex_device.netStatus', 2)
  await nextTick()
  notices[1](reply('new'))
  await vi.waitFor(() => expect(titles(page.dataList)).toEqual(['new']))
})

test('school, sign-in and network share one load at the start; a later event loads again', async () => {
  vi.useFakeTimers()
  const noticeList = vi.spyOn(api, 'noticeList').mockResolvedValue({} as never)
  const page = openPage()
  await page.load()
  noticeList.mockResolvedValue(reply('new') as never)
  await page.load()
  await page.load()
  expect(noticeList).toHaveBeenCalledTimes(2)
  vi.advanceTimersByTime(10_000)
  await page.load()
  expect(noticeList).toHaveBeenCalledTimes(3)
  vi.useRealTimers()
})

test('who signs in again right after the session has expired sees more than the public notices', async () => {
  const noticeList = vi.spyOn(api, 'noticeList').mockResolvedValue(reply('public') as never)
  $uStore('vuex_user.token', 'expired')
  const page = openPage()
  await page.load()
  noticeList.mockResolvedValue(reply('own') as never)
  $uStore('vuex_user.token', 'new')
  await page.load()
  expect(titles(page.dataList)).toEqual(['own'])
})

test('who signs out still sees the campus circle, and nothing of the notices', async () => {
  const noticeList = vi.spyOn(api, 'noticeList').mockResolvedValue(reply('secret') as never)
  const page = openPage()
  await page.load()
  noticeList.mockResolvedValue(reply() as never)
  $uStore('vuex_user.userInfo', {})
  await nextTick()
  expect(page.dataList).toEqual([])
  await vi.waitFor(() => expect(titles(page.campusCircleList)).toEqual(['post']))
})

test('while a silent sign-in is due nothing is asked with yesterday’s token', async () => {
  const noticeList = vi.spyOn(api, 'noticeList').mockResolvedValue(reply('new') as never)
  $uStore('vuex_user.username', 'lin')
  $uStore('vuex_user.pwd', 'secret')
  app$.signInCount = 0
  const page = openPage()
  await page.load()
  expect(noticeList).not.toHaveBeenCalled()
  app$.signInCount = 1
  await vi.waitFor(() => expect(titles(page.dataList)).toEqual(['new']))
})

test('the bureau’s first departments become shortcuts beside what the workbench keeps', async () => {
  $uStore('vuex_user.port', 'bureau')
  $uStore('vuex_user.config', { top: 'cls1', config: { workbench: [1] } })
  const types = Array.from({ length: 18 }, (_, at) => ({
    id: at + 1,
    name: `${at}`,
    avatar: at ? '' : '/a.png',
  }))
  const data = { types, rows: [entry('notice')] }
  vi.spyOn(api, 'bureauNoticeIndex').mockResolvedValue({ status: 200, data } as never)
  const page = openPage()
  await page.getData()
  expect(page.departList.map(({ avatar }) => avatar)).toEqual([
    '/a.png',
    '/static/app/images/depart1.png',
    '/static/app/images/depart2.png',
  ])
  expect(page.moreList[17].avatar).toBe('/static/app/images/depart0.png')
  const { top, config } = state.vuex_user.config ?? {}
  expect([top, config]).toEqual(['cls1', { workbench: [1], departList: page.departList }])
  expect(page.tagOf({ ...page.dataList[0], departname: '办公室', level: 0 })).toBe('办')
})

test('who has signed out of the bureau’s portal isn’t told that the sign-in has expired', async () => {
  $uStore('vuex_user.port', 'bureau')
  $uStore('vuex_user.userInfo', {})
  const ask = vi.spyOn(api, 'bureauNoticeIndex').mockResolvedValue({})
  await openPage().getData()
  expect(ask).not.toHaveBeenCalled()
})

test('a second entry waits until the first is open, or failed to open', () => {
  const opened: NavigateOptions[] = []
  vi.spyOn(pages, 'navigateTo').mockImplementation((options) => {
    opened.push(options)
    return new Promise(() => {})
  })
  const page = openPage()
  $uStore('vuex_user.token', 'T')
  const row = { id: 5, title: 'A&B#1%', content: '' }
  page.goDetail(row, CHECKS)
  page.goDetail(row, CHECKS)
  expect(opened).toHaveLength(1)
  expect(opened[0].query).toMatchObject({ item: { id: 5, title: 'A&B#1%' }, tabitem: { node: 'check' } })
  opened[0].complete?.({ errMsg: 'navigateTo:fail' })
  page.goDetail(row, 1)
  page.goDetail(row, NOTICES)
  expect(opened).toHaveLength(2)
})

test.each([
  ['text', []],
  [{ 0: 1 }, []],
  [7, []],
  [[null, entry('sound'), 5], ['sound']],
])('rows of %j break no list', async (rows, shown) => {
  const odd = { status: 200, data: { rows, types: rows } }
  for (const list of ['noticeList', 'circleList', 'bureauNoticeIndex'] as const)
    vi.spyOn(api, list).mockResolvedValue(odd as never)
  vi.spyOn(api, 'chatConfig').mockResolvedValue({})
  const page = openPage()
  await Promise.all([page.getSchoolData(), page.circleData(), page.getBureauData()])
  const lists = [page.dataList, page.campusCircleList, page.boards[0] ?? []]
  expect(lists.map(titles)).toEqual([shown, shown, shown])
})
