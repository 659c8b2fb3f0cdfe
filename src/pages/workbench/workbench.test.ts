/*
 * Mounts the workbench in a real document, replaces the service, navigation and toasts by mocks,
 * and drives the page by tapping controls found by name. Before each test the store is reset, a
 * member is signed in and `open` mounts the page. `open` also sets `host`, `hook` and `close`,
 * which the helpers share, so a test that mounts again has to call `close` first. Outcomes are
 * read from the screen, the store and the calls that the mocks recorded.
 */
import { createApp, nextTick } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import '@/lib'
import { api } from '@/lib/api'
import { installLibrary } from '@/lib/install'
import { feedback } from '@/runtime/feedback'
import { pages } from '@/runtime/pages'
import { callHook, installHooks } from '@/runtime/pages/hooks'
import { permissions } from '@/runtime/permissions'
import { $uStore, defaults, state, storeKeys, type User } from '@/store'
import Workbench from './workbench.vue'

const OFFICE = '办公管理'
const TEACHING = '教学教研'

let close: () => void
let host: HTMLElement
let hook: (name: 'onShow' | 'onHide') => void
const phone = { checkLocation: vi.fn(), openLocation: vi.fn() }

/**
 * Keeps the fields of `vuex_user` that aren't named here, such as the school, but empties
 * `config`, so no arrangement is carried over to another member.
 */
const signIn = (uniquecode: string, more: Partial<User> = {}) =>
  $uStore('vuex_user', { ...state.vuex_user, token: 'T', userInfo: { uniquecode }, config: {}, ...more })

beforeEach(() => {
  const fresh = defaults()
  for (const key of storeKeys) $uStore(key, fresh[key])
  // The `bureau` gives this school its tab 上级工作. The last test takes it away again.
  signIn('usr1', { school: { id: 101, bureau: 1 } })
  vi.spyOn(api, 'chatConfig').mockResolvedValue({})
  vi.spyOn(api, 'evaluateIndex').mockResolvedValue({ status: 200, data: { rows: [] } })
  vi.spyOn(pages, 'navigateTo').mockResolvedValue({ errMsg: '', eventChannel: undefined! })
  vi.spyOn(feedback, 'toast').mockReturnValue()
  open()
})
afterEach(() => close())

function open() {
  const app = createApp(Workbench)
  installHooks(app)
  installLibrary(app)
  app.config.globalProperties.$app = phone as never
  // `onShow` is first called before anything is rendered.
  app.mixin({
    // A mixin of the app applies to each of its components, so child components get the call too,
    // not just the page.
    beforeMount() {
      callHook(this, 'onShow')
    },
  })
  host = document.body.appendChild(document.createElement('div'))
  const vm = app.mount(host)
  hook = (name) => callHook(vm, name)
  close = () => {
    app.unmount()
    host.remove()
  }
}

/**
 * Queried anew for each use, because rendering can replace elements. The result is in document
 * order, which the tests that compare whole lists of names rely on.
 */
const controls = () => [...host.querySelectorAll<HTMLElement>('button, label')]
const nameOf = (control: HTMLElement) => control.getAttribute('aria-label') ?? control.innerText.trim()
const sees = (name: string) => controls().some((control) => nameOf(control) === name)
/**
 * Waits for one rendering only. Whatever depends on a dialog or a reply of the service needs
 * `vi.waitFor` afterwards.
 */
async function tap(name: string) {
  const control = controls().find((one) => nameOf(one) === name)
  if (!control) throw new Error(`"${name}" is not among ${controls().map(nameOf)}`)
  control.click()
  await nextTick()
}

const opened = () => vi.mocked(pages.navigateTo).mock.calls.map(([{ url }]) => url)
const told = () => vi.mocked(feedback.toast).mock.calls.map(([{ title }]) => title)
/** The hidden tiles, for each time that the layout was saved. */
const kept = () =>
  vi.mocked(api.chatConfig).mock.calls.map(([fields]) => {
    // The layout travels as JSON text in the field `data`. A save without that field makes
    // `JSON.parse` throw, and the test fails.
    const { config } = JSON.parse(String(Reflect.get(Object(fields), 'data')))
    const entries = config.workbench.flatMap((section: { functionList: object[] }) => section.functionList)
    // The paths come in the order of the stored layout, not in the order of the taps.
    return entries.filter(({ show }: { show: boolean }) => !show).map(({ path }: { path: string }) => path)
  })

test('a tile opens its module, unless something is missing', async () => {
  // 1 is what a tap on 上级工作 stores. Opening a tile has to leave 0 behind.
  $uStore('vuex_device.workbenchup', 1)
  await tap('任务分配')
  expect([opened(), state.vuex_device.workbenchup]).toEqual([['/pages_teach/task/index'], 0])
  // This contact book has arrived but contains no class, so 今日课堂 gives a toast and the number of
  // opened pages stays at 1.
  $uStore('vuex_contact', { mems: [{ fromid: 'usr1' }] })
  await tap('今日课堂')
  expect([opened().length, told()]).toEqual([1, ['没有班级不可设置']])
  // With a class, or before the contact book has arrived.
  for (const book of [{ classes: [{ id: 11 }] }, {}]) {
    $uStore('vuex_contact', book)
    await tap('今日课堂')
  }
  expect(opened().slice(1)).toEqual(['/pages_teach/plan/index', '/pages_teach/plan/index'])
})

test('clocking in needs the location service, and leave to use it', async () => {
  const modal = vi.spyOn(feedback, 'modal').mockResolvedValue({ errMsg: '', confirm: true, cancel: false })
  phone.checkLocation.mockReturnValue(false)
  await tap('签到打卡')
  await vi.waitFor(() => expect(phone.openLocation).toHaveBeenCalled())
  expect(modal.mock.lastCall?.[0]).toMatchObject({
    title: '提示',
    content: '请前往设置-隐私-定位服务打开定位服务功能',
  })

  // With the service switched on, the permission is asked for next. The single toast below also
  // proves that the first tap, which led to the dialog, gave none.
  phone.checkLocation.mockReturnValue(true)
  const request = vi.spyOn(permissions, 'request').mockResolvedValue('denied')
  await tap('签到打卡')
  await vi.waitFor(() => expect([request.mock.calls.length, told()]).toEqual([1, ['请授权访问位置权限']]))
  request.mockResolvedValue('granted')
  await tap('签到打卡')
  await vi.waitFor(() => expect(opened()).toEqual(['/pages_work/clock/index']))
})

test('a visitor who is not signed in is asked first', async () => {
  const modal = vi.spyOn(feedback, 'modal').mockResolvedValue({ errMsg: '', confirm: false, cancel: true })
  // 来访登记 is the only module in the catalogue with `login: false`, so it is the only tile left
  // without `userInfo`.
  $uStore('vuex_user', { ...state.vuex_user, token: '', userInfo: {} })
  await nextTick()
  expect(controls().map(nameOf)).toEqual(['来访登记', '登录后查看更多'])
  await tap('来访登记')
  // Let the first dialog close, or the next tap would count as a double tap.
  await new Promise((resolve) => setTimeout(resolve))
  modal.mockResolvedValue({ errMsg: '', confirm: true, cancel: false })
  await tap('来访登记')
  await vi.waitFor(() => expect(opened()).toEqual(['/pages_work/visitor/index']))
  // Both taps asked, but only the confirmed one opened the page: the list of opened pages above
  // has one entry.
  expect(modal.mock.calls.map(([{ title }]) => title)).toEqual(['需要微信授权可进入', '需要微信授权可进入'])

  // A bureau has no tiles for guests, but its staff can sign in here.
  $uStore('vuex_user.port', 'bureau')
  await nextTick()
  expect(controls().map(nameOf)).toEqual(['登录后查看'])
  await tap('登录后查看')
  expect(opened()[1]).toBe('/pages/login/login')
})

test('ticks are kept when the last section is closed or the page is left, once', async () => {
  await tap(`${OFFICE}设置`)
  await tap('薪资查询')
  await tap('任务分配')
  // While a section is being edited, a tap on a tile changes its tick instead of opening the
  // module.
  expect(opened()).toEqual([])
  await tap(`${TEACHING}设置`)
  await tap('推荐试卷')
  // Going on to the second section saves nothing yet. Closing that one saves the ticks of both
  // sections in a single call.
  expect(kept()).toEqual([])
  await tap(`${TEACHING}设置`)
  const hidden = ['/pages_teach/task/index', '/pages_work/salary/salary', '/pages_study/testpaper/testpaper']
  expect(kept()).toEqual([hidden])
  expect([sees('薪资查询'), sees('班校通知')]).toEqual([false, true])

  await tap(`${OFFICE}设置`)
  await tap('任务分配')
  // Leaving the page saves as well, and coming back must not save again. `hidden.slice(1)` lacks
  // 任务分配, which was ticked again.
  hook('onHide')
  hook('onShow')
  await nextTick()
  expect(kept()).toEqual([hidden, hidden.slice(1)])
  expect([sees('薪资查询'), sees('任务分配')]).toEqual([false, true])
})

test('an arrangement that arrives late shows at once, but takes no tick out of one’s hands', async () => {
  // A stored section counts only at its own position and under its own title, so 办公管理 has to be
  // the first entry here.
  const hide = (path: string) => ({
    config: { workbench: [{ title: OFFICE, functionList: [{ path, show: false }] }] },
  })
  $uStore('vuex_user.config', hide('/pages_work/salary/salary'))
  await nextTick()
  expect(sees('薪资查询')).toBe(false)
  await tap(`${OFFICE}设置`)
  await tap('任务分配')
  // Arrives while a changed tick is still unsaved, so it is ignored: the save contains 任务分配 and
  // the earlier 薪资查询, but not 报名服务.
  $uStore('vuex_user.config', hide('/pages_tool/enroll/enroll'))
  await nextTick()
  await tap(`${OFFICE}设置`)
  expect(kept()).toEqual([['/pages_teach/task/index', '/pages_work/salary/salary']])

  // Now the section is open but no tick has changed. The late arrangement is applied, and closing
  // the section saves nothing, so the count stays at 1.
  await tap(`${OFFICE}设置`)
  $uStore('vuex_user.config', hide('/pages_tool/enroll/enroll'))
  await nextTick()
  await tap(`${OFFICE}设置`)
  expect([sees('报名服务'), sees('任务分配'), kept().length]).toEqual([false, true, 1])
})

test('a unit that is told late takes no tick out of one’s hands', async () => {
  await tap(`${OFFICE}设置`)
  await tap('薪资查询')
  // Another unit would be a reason to build the sections anew, but the unsaved tick has to outlast
  // it.
  $uStore('vuex_user.school', { id: 102 })
  await nextTick()
  await tap(`${OFFICE}设置`)
  expect(kept()).toEqual([['/pages_work/salary/salary']])
})

test('the next member starts afresh: own tab, no tick of somebody else', async () => {
  await tap(`${OFFICE}设置`)
  await tap('薪资查询')
  await tap('上级工作')
  expect(state.vuex_device.workbenchup).toBe(1)
  // The projects are requested for the bureau, id 1, and not for the school, id 101.
  expect(api.evaluateIndex).toHaveBeenLastCalledWith({ school_id: 1 })
  signIn('usr2')
  await nextTick()
  hook('onHide')
  // Seeing 薪资查询 proves two things: the first tab is back, and the tick that usr1 removed is
  // forgotten. Nothing is saved on leaving, or usr2 would get the choice of usr1.
  expect([sees('薪资查询'), kept()]).toEqual([true, []])
})

test('projects that a dead spot kept away come when the page is shown again', async () => {
  // A reply without `status` counts as a failure, and only the first request gets it. `onShow`
  // then has to ask again without a tap.
  vi.mocked(api.evaluateIndex).mockResolvedValueOnce({})
  $uStore('vuex_user.dictionary', [{ id: 1, datagroup: '教育评价', datavalue: '督导评价' }])
  await tap('上级工作')
  await vi.waitFor(() => expect(host.innerText).toContain('加载失败'))
  const rows = [{ id: 7, type: 1, name: '德育工作' }]
  vi.mocked(api.evaluateIndex).mockResolvedValue({ status: 200, data: { rows } })
  hook('onShow')
  await vi.waitFor(() => expect(sees('德育工作')).toBe(true))
})

test('projects appear as soon as the dictionary names their kinds', async () => {
  const rows = [{ id: 7, type: 1, name: '德育工作' }]
  vi.mocked(api.evaluateIndex).mockResolvedValue({ status: 200, data: { rows } })
  await tap('上级工作')
  await vi.waitFor(() => expect(host.innerText).toContain('暂无数据'))
  // The rows have already arrived, but their `type` 1 had no entry in the dictionary. Adding it
  // has to be enough, without another tap or `onShow`.
  $uStore('vuex_user.dictionary', [{ id: 1, datagroup: '教育评价', datavalue: '督导评价' }])
  await vi.waitFor(() => expect(sees('德育工作')).toBe(true))
})

test('the projects of last time show until the reply arrives, so the tiles below stay where they are', async () => {
  const dictionary = [{ id: 1, datagroup: '教育评价', datavalue: '督导评价' }]
  const rows = [{ id: 8, type: 1, name: '安全管理' }]
  vi.spyOn(api, 'schoolIndex').mockResolvedValue({})
  vi.mocked(api.evaluateIndex).mockResolvedValue({ status: 200, data: { rows } })
  signIn('usr1', { port: 'bureau', school: { id: 5 }, dictionary })
  await vi.waitFor(() => expect(sees('安全管理')).toBe(true))
  close()
  // A promise that never settles, so the project seen after mounting again can only come from what
  // was remembered.
  vi.mocked(api.evaluateIndex).mockReturnValue(new Promise(() => {}))
  open()
  await nextTick()
  expect([sees('安全管理'), sees('签到打卡')]).toEqual([true, true])
  // Another member in another unit must not see the remembered projects, while the office tiles
  // stay.
  signIn('usr2', { port: 'bureau', school: { id: 6 }, dictionary })
  await nextTick()
  expect([sees('安全管理'), sees('签到打卡')]).toEqual([false, true])
})

test('whoever has no unit yet isn’t told to wait', async () => {
  // Without a school id there is nothing to ask for. No request is sent, so a loading text would
  // never go away.
  $uStore('vuex_user', { ...state.vuex_user, port: 'bureau', school: {} })
  await nextTick()
  expect([sees('签到打卡'), host.innerText.includes('加载中')]).toEqual([true, false])
  expect(api.evaluateIndex).not.toHaveBeenCalled()
})

test('a guest finds the subjects that the service has, and the grades of one', async () => {
  const physics = { subject_id: 5, subject_name: '物理', avatar: '/p.png' }
  const lists = { in: [physics], paper: [], out: [] }
  vi.spyOn(api, 'getSchoolSubjectList').mockResolvedValue({ status: 200, data: lists })
  const grades = vi.spyOn(api, 'getSchoolSubjectView').mockResolvedValue({ status: 200, data: [] })
  // Mounted again, so that the page meets the guest from its first rendering on.
  close()
  $uStore('vuex_user.userInfo', { uniquecode: 'gst1', guest: 1 })
  open()
  await vi.waitFor(() => expect(controls().map(nameOf)).toEqual(['物理']))
  await tap('物理')
  await vi.waitFor(() => expect(opened()).toEqual(['/pages_study/outclass/outclass']))
  expect(grades).toHaveBeenCalledWith({ subject_id: 5 })
  // The grades came back as an empty list, and the page opens all the same with the subject in its
  // query.
  expect(vi.mocked(pages.navigateTo).mock.lastCall?.[0].query).toEqual({ subject_id: 5, tabIndex: 1 })
})

test('a unit without a bureau above it has no tabs', async () => {
  // The tab that is open is the one about to vanish. The page has to fall back to the tiles
  // instead of staying on it.
  await tap('上级工作')
  $uStore('vuex_user.school', { id: 102 })
  await nextTick()
  expect([sees('上级工作'), sees('任务分配')]).toEqual([false, true])
})
