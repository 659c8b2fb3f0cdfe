import { beforeEach, describe, expect, test, vi } from 'vitest'
import {
  createApp,
  defineComponent,
  h,
  nextTick,
  warn,
  type Component,
  type ComponentPublicInstance,
} from 'vue'
import { $base } from '@/config/base'
import { installPages, pages } from '@/runtime/pages'
import PageHost from '@/runtime/pages/PageHost.vue'
import { $uStore, state } from '@/store'
import '.'
import { installLibrary, pageMixin } from './install'

function mount<T extends Component>(component: T): ComponentPublicInstance {
  const app = createApp(component)
  installLibrary(app)
  return app.mount(document.createElement('div'))
}

const anything = () => mount({ render: () => null })

beforeEach(() => {
  $uStore('vuex_user', { userInfo: {}, school: {}, totalconfig: {} })
  $uStore('vuex_device', { ...state.vuex_device, netStatus: 2, socket: 1, errMsg: '' })
})

test('store keys and shared values follow the store; what a component has of its own wins', async () => {
  const shows = mount(
    defineComponent({
      data: () => ({ vuex_domain: 'https://own' }),
      render() {
        return h('p', `${this.vuex_user.username} ${this.isLogin} ${this.netStatus} ${this.vuex_domain}`)
      },
    }),
  )
  $uStore('vuex_user', { username: 'usr7', userInfo: { name: '王' } })
  $uStore('vuex_device.netStatus', 1)
  await nextTick()
  expect(shows.$el.textContent).toBe('usr7 true 1 https://own')
  expect(shows.$fn).toBe(globalThis.$fn)
  expect(shows.$fn.vuex).toBe($uStore)
})

test.each([
  [{}, {}],
  [
    { img_size: '10', video_size: 0, file_size: 'abc', audio_size: 2.9 },
    { image: 10485760, audio: 2097152 },
  ],
  ['{"file_size":"1"}', { file: 1048576 }],
])('upload limits of %j', (totalconfig, limits) => {
  $uStore('vuex_user.totalconfig', totalconfig)
  expect(anything().getMaxsize).toEqual(limits)
})

test.each([
  [0, 1, '网络连接不可用'],
  [1, 1, '无法访问互联网'],
  [2, -1, '通信服务器异常'],
  [2, 1, ''],
])('banner with network %i and socket %i', (netStatus, socket, text) => {
  $uStore('vuex_device', { ...state.vuex_device, netStatus, socket, errMsg: '通信服务器异常' })
  expect(anything().neterrMsg).toBe(text)
})

test('pictures of the school, with and without a record of it', () => {
  const page = anything()
  expect(page.getBackimg()).toBe(`${$base.baseUrl}/uploads/soft/dellby/back.jpg`)
  $uStore('vuex_user.school', { background: ['/uploads/a.jpg', '/uploads/b.jpg'], logo: '/uploads/logo.png' })
  expect(page.getBackimg()).toBe(`${$base.baseUrl}/uploads/a.jpg`)
  expect(page.getAvatarimg()).toBe(`${$base.baseUrl}/uploads/logo.png`)
  expect(page.getLinkSrc('/uploads/a.jpg', 'https://s', 'uploads#https://c')).toBe('https://c/a.jpg')
})

describe('the end of a load', () => {
  const ends = (limit: number, rows: number, total: number | string, size?: number) => {
    const complete = vi.fn()
    const list = { render: () => null, methods: { complete, pageSize: () => limit } }
    const page = mount({ render: () => h(list, { ref: 'paging' }) })
    page.completeData(Array(rows).fill({}), total, size)
    return complete.mock.calls[0].slice(1)
  }

  test.each([
    ['more to come', 10, 10, 25, true, 25],
    ['total as text', 10, 10, '25', true, 25],
    ['all of it', 10, 10, 10, false, 10],
    ['a short page', 10, 7, 25, false, 25],
    ['no total', 10, 10, 0, false, NaN],
    ['a longer page', 15, 15, 40, true, 40],
  ])('%s', (_, limit, rows, total, ...expected) => expect(ends(limit, rows, total)).toEqual(expected))

  test('only a call without anything is a failure: a service may leave out an empty list', () => {
    const [complete, fail] = [vi.fn(), vi.fn()]
    const list = { render: () => null, methods: { complete, fail, pageSize: () => 10 } }
    const page = mount({ render: () => h(list, { ref: 'paging' }) })
    page.completeData()
    expect(fail).toHaveBeenCalledOnce()
    page.completeData([])
    page.completeData(null)
    page.completeData(undefined, 0)
    expect(complete.mock.calls).toEqual([
      [[], false, NaN],
      [[], false, NaN],
      [[], false, NaN],
    ])
  })

  test('a page without a list is left alone', () =>
    expect(() => anything().completeData([1], 5)).not.toThrow())
})

test('a template names what a page’s list can do as a listener; elsewhere that fails at once', () => {
  const reload = vi.fn()
  const list = { render: () => null, methods: { complete: vi.fn(), reload } }
  const screen = { render: () => h(list, { ref: 'paging' }) }
  const { reloadList } = mount({ ...screen, mixins: [pageMixin] })
  reloadList()
  expect(reload).toHaveBeenCalledOnce()
  const outside = mount(screen)
  expect(outside.reloadList).toThrow('"reloadList()"')
})

test("a page's form gives its values, and a page without one hears so", async () => {
  const form = { render: () => null, methods: { validate: async () => ({ title: '春游' }) } }
  expect(await mount({ render: () => h(form, { ref: 'form' }) }).validateForm()).toEqual({ title: '春游' })
  await expect(anything().validateForm()).rejects.toThrow('no form')
})

test('only the warning about listed keys is printed, with the file of the component', () => {
  const print = vi.spyOn(console, 'warn').mockReturnValue()
  const says = (text: string) =>
    mount({
      __file: 'pages/a.vue',
      render: () => {
        warn(text)
        return null
      },
    })
  says('Extraneous non-props attributes')
  expect(print).not.toHaveBeenCalled()
  says('… enumerating keys on a component instance …')
  expect(print).toHaveBeenCalledExactlyOnceWith('警告源文件：pages/a.vue')
})

test('pages have their fields, and the store knows which one is shown and which was before', async () => {
  const screen = { data: () => ({ btnText: '保存' }), render: () => null }
  const app = createApp(PageHost)
  installLibrary(app)
  installPages(app, {
    routes: [{ path: 'pages/contact/index', isTabBar: true }, { path: 'pages_index/message/chat' }],
    tabs: [{ pagePath: 'pages/contact/index', text: '', iconPath: '', selectedIconPath: '' }],
    title: '',
    load: async () => ({ default: screen }),
    pageMixins: [pageMixin],
  })
  app.mount(document.createElement('div'))
  await vi.waitFor(() => expect(state.vuex_device.route).toBe('/pages/contact/index'))
  expect(pages.current()?.$vm).toMatchObject({ btnText: '保存', inited: false })

  await pages.navigateTo({ url: '/pages_index/message/chat?username=a' })
  expect(state.vuex_device).toMatchObject({
    route: '/pages_index/message/chat?username=a',
    lastroute: '/pages/contact/index',
  })
  app.unmount()
})
