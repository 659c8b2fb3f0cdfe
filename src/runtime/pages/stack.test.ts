import { defineComponent } from 'vue'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { events } from '../events'
import { FakeWindow, openApp, settle } from './testing'

declare module '@/runtime/events' {
  interface GlobalEvents {
    news: [text: string]
  }
}

type TestApp = ReturnType<typeof openApp>
const apps: TestApp[] = []
afterEach(() => apps.splice(0).forEach((app) => app.close()))

async function started(screens?: Parameters<typeof openApp>[0], window?: FakeWindow): Promise<TestApp> {
  const app = openApp(screens, window)
  apps.push(app)
  await app.start()
  return app
}

describe('life cycle', () => {
  it('launches the App before the first page, then loads, shows and readies it', async () => {
    const app = await started()
    expect(app.read()).toEqual(['app launch', 'app show', 'index load', 'index show', 'index ready'])
  })

  it('hides a covered page and shows it again; a closed one is unloaded, not hidden', async () => {
    const app = await started()
    app.read()
    await app.stack.open('navigateTo', { url: '/office/list' })
    expect(app.read()).toEqual(['index hide', 'list load', 'list show', 'list ready'])
    await app.stack.open('redirectTo', { url: 'detail' })
    expect(app.read()).toEqual(['list unload', 'detail load', 'detail show', 'detail ready'])
    await app.stack.goBack()
    expect(app.read()).toEqual(['detail unload', 'index show'])
  })

  it('keeps tab pages alive, and ends them all on a relaunch', async () => {
    const app = await started()
    await app.stack.open('switchTab', { url: '/pages/mine/mine' })
    await app.stack.open('navigateTo', { url: '/office/list' })
    app.read()
    await app.stack.open('switchTab', { url: '/pages/index/index' })
    expect(app.read()).toEqual(['list unload', 'index show'])
    await app.stack.open('reLaunch', { url: '/other/page' })
    expect(app.read()).toEqual(['mine unload', 'index unload', 'page load', 'page show', 'page ready'])
  })

  it('tells App and page of the background; a page opened there is shown on the return', async () => {
    const app = await started()
    app.read()
    app.background.enter()
    expect(app.read()).toEqual(['index hide', 'app hide'])
    await app.stack.open('navigateTo', { url: '/office/list' })
    expect(app.read()).toEqual(['list load', 'list ready'])
    app.background.leave()
    expect(app.read()).toEqual(['app show', 'list show'])
  })

  it('closes a page below others and leaves these open', async () => {
    const app = await started()
    await app.stack.open('navigateTo', { url: '/office/list' })
    const form = app.stack.current
    await app.stack.open('navigateTo', { url: 'detail' })
    app.read()
    const question = vi.fn()
    app.stack.stops.onClose(question, true)
    await app.stack.goBack({ page: form })
    expect(app.read()).toEqual(['list unload'])
    expect(question).not.toHaveBeenCalled()
    await app.stack.goBack()
    expect(app.read()).toEqual(['detail unload', 'index show'])
  })

  it('launched where nobody looks, shows App and page when they are seen', async () => {
    const app = openApp()
    apps.push(app)
    app.background.isLaunch = true
    await app.start()
    expect(app.read()).toEqual(['app launch', 'index load', 'index ready'])
    app.background.leave()
    expect(app.read()).toEqual(['app show', 'index show'])
  })

  it("runs a mixin's hooks and bus listeners and the page's own, until the page closes", async () => {
    const heard: string[] = []
    const list = defineComponent({
      mixins: [{ events: { news: (text: string) => heard.push(`mixin ${text}`) } }],
      data: () => ({ name: 'list' }),
      events: {
        news(text: string) {
          heard.push(`${this.name} ${text}`)
        },
      },
    })
    const app = await started({ 'office/list': { ...list, render: () => null } })
    await app.stack.open('navigateTo', { url: '/office/list' })
    events.emit('news', 'one')
    await app.stack.goBack()
    events.emit('news', 'two')
    expect(heard).toEqual(['mixin one', 'list one'])
  })

  it("ends a page's timers with the page, also one that a late answer starts", async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
    const ticks = vi.fn()
    const app = await started({
      'office/list': {
        render: () => null,
        onLoad() {
          this.$later(() => ticks('early'), 10)
          this.$every(() => ticks('tick'), 30)
          this.$later(() => ticks('never'), 500)
          this.$later(() => ticks('stopped'), 20)()
        },
      },
    })
    await app.stack.open('navigateTo', { url: '/office/list' })
    const page = app.stack.current?.$vm
    vi.advanceTimersByTime(70)
    await app.stack.goBack()
    page?.$later(() => ticks('late'), 1)
    vi.advanceTimersByTime(1000)
    vi.useRealTimers()
    expect(ticks.mock.calls.flat()).toEqual(['early', 'tick', 'tick'])
  })
})

describe('opening', () => {
  it('passes the decoded query, and the channel both ways', async () => {
    const results: unknown[] = []
    const app = await started({
      'office/detail': {
        render: () => null,
        onReady() {
          this.eventChannel.on('itemData', (task: { id: number }) => (this.$page.title = `task ${task.id}`))
        },
        onUnload() {
          this.eventChannel.emit('addData', this.$page.options.name)
        },
      },
    })
    const { eventChannel } = await app.stack.open('navigateTo', {
      url: '/office/detail?id=7',
      query: { name: 'a&b' },
      events: { addData: (name) => results.push(name) },
    })
    eventChannel.emit('itemData', { id: 7 })
    expect(app.stack.current).toMatchObject({
      options: { id: '7', name: 'a&b' },
      fullPath: '/office/detail?id=7&name=a%26b',
      title: 'task 7',
    })
    await app.stack.goBack()
    expect(results).toEqual(['a&b'])
  })

  it.each([
    ['navigateTo', '/nowhere', 'navigateTo:fail page "/nowhere" is not found'],
    ['switchTab', '/office/list', 'switchTab:fail "/office/list" is not a tab page'],
  ] as const)('refuses %s to %s with a readable record', async (method, url, errMsg) => {
    const app = await started()
    await expect(app.stack.open(method, { url })).rejects.toEqual({ errMsg })
    expect(app.routes()).toEqual(['pages/index/index'])
  })

  it('opens a page once for a double tap, whether it is still being fetched or just open', async () => {
    const app = await started()
    const taps = [1, 2].map(() => app.stack.open('navigateTo', { url: '/office/list' }))
    const outcomes = await Promise.allSettled(taps)
    expect(outcomes.map((outcome) => outcome.status)).toEqual(['fulfilled', 'rejected'])
    await expect(app.stack.open('navigateTo', { url: '/office/list' })).rejects.toHaveProperty('errMsg')
    expect(app.routes()).toEqual(['pages/index/index', 'office/list'])
  })

  it('lets the last tap count while a page is being fetched, and the sign-in page come first', async () => {
    const app = await started()
    const fetched: Record<string, () => void> = {}
    vi.spyOn(app.setup, 'load').mockImplementation(
      (route) =>
        new Promise((resolve) => (fetched[route] = () => resolve({ default: { render: () => route } }))),
    )
    const first = app.stack.open('navigateTo', { url: '/office/list' })
    const second = app.stack.open('navigateTo', { url: '/office/detail' })
    await expect(first).rejects.toHaveProperty('errMsg')
    fetched['office/detail']()
    fetched['office/list']()
    await second
    expect(app.routes()).toEqual(['pages/index/index', 'office/detail'])

    const relaunch = app.stack.open('reLaunch', { url: '/other/page' })
    const after = app.stack.open('navigateTo', { url: '/office/note' })
    fetched['other/page']()
    await relaunch
    await vi.waitFor(() => fetched['office/note']())
    await after
    expect(app.routes()).toEqual(['other/page', 'office/note'])
  })

  it('rejects when a page cannot be fetched, and fetches it anew at the next try', async () => {
    const app = await started()
    const load = vi.spyOn(app.setup, 'load').mockRejectedValueOnce(new Error('Failed to fetch'))
    await expect(app.stack.open('navigateTo', { url: '/office/list' })).rejects.toEqual({
      errMsg: 'navigateTo:fail Failed to fetch',
    })
    expect(app.stack.view).toMatchObject({ failures: 1, opening: false })
    await app.stack.open('navigateTo', { url: '/office/list' })
    expect(load).toHaveBeenCalledTimes(2)
    expect(app.routes()).toEqual(['pages/index/index', 'office/list'])
  })

  it('offers another try when not even the first page can be fetched', async () => {
    const app = openApp()
    apps.push(app)
    vi.spyOn(app.setup, 'load').mockRejectedValueOnce(new Error('offline'))
    await app.start()
    expect(app.stack.view.stuck).toBe(true)
    await app.start()
    expect(app.stack.view.stuck).toBe(false)
    expect(app.read().filter((line) => line.startsWith('app'))).toEqual(['app launch', 'app show'])
  })
})

describe('going back', () => {
  it('closes what is open, newest first, then asks guards, then the page, then leaves', async () => {
    const order: string[] = []
    let stays = true
    const app = await started({
      'office/list': {
        render: () => null,
        onBackPress() {
          order.push('page')
          return stays
        },
      },
    })
    await app.stack.open('navigateTo', { url: '/office/list' })
    const page = app.stack.here()
    app.stack.stops.onClose(() => order.push('sheet'), page)
    app.stack.stops.onClose(() => order.push('picture'))
    app.stack.stops.onClose(() => order.push('closed by itself'), page)()
    const endGuard = app.stack.stops.addGuard(async () => {
      order.push('guard')
      await settle()
      return true
    }, page)
    for (let press = 0; press < 3; press++) await app.stack.back()
    expect(order).toEqual(['picture', 'sheet', 'guard'])
    endGuard()
    await app.stack.back()
    expect(app.routes()).toHaveLength(2)
    stays = false
    await app.stack.back()
    expect(order.slice(3)).toEqual(['page', 'page'])
    expect(app.routes()).toEqual(['pages/index/index'])
    await app.stack.back()
    expect(app.background.moved).toBe(1)
  })

  it("answers a guard's own question with no, and finds the page in the browser's history meanwhile", async () => {
    const app = await started()
    await app.stack.open('navigateTo', { url: '/office/list' })
    await settle()
    const ask = vi.fn(
      () => new Promise<boolean>((stay) => app.stack.stops.onClose(() => stay(true), app.stack.here())),
    )
    app.stack.stops.addGuard(ask, app.stack.here())
    app.window.history.go(-1)
    await settle()
    expect(app.window.location.hash).toBe('#/office/list')
    app.window.history.go(-1)
    await settle()
    expect(app.routes()).toEqual(['pages/index/index', 'office/list'])
    expect(app.window.location.hash).toBe('#/office/list')
    app.window.history.go(-1)
    await settle()
    expect(ask).toHaveBeenCalledTimes(2)
  })

  it('asks nobody when the app itself goes back, and leaves nothing of a closed page behind', async () => {
    const app = await started({ 'office/list': { render: () => null, onBackPress: () => true } })
    const asked = vi.fn(() => true)
    const closed = vi.fn()
    await app.stack.open('navigateTo', { url: '/office/list' })
    app.stack.stops.addGuard(asked, app.stack.here())
    app.stack.stops.onClose(closed, app.stack.here())
    await app.stack.goBack()
    await app.stack.open('navigateTo', { url: '/office/detail' })
    await app.stack.back()
    expect(asked).not.toHaveBeenCalled()
    expect(closed).not.toHaveBeenCalled()
    expect(app.routes()).toEqual(['pages/index/index'])
  })

  it('keeps one question at a time, and lets nobody be kept by a guard that fails', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const app = await started()
    await app.stack.open('navigateTo', { url: '/office/list' })
    const guard = vi.fn(async () => {
      await settle()
      throw new Error('broken')
    })
    app.stack.stops.addGuard(guard, app.stack.here())
    await Promise.all([app.stack.back(), app.stack.back()])
    expect(guard).toHaveBeenCalledTimes(1)
    expect(app.routes()).toEqual(['pages/index/index'])
  })

  it('stops at the tab page, and opens the home tab where nothing lies below', async () => {
    const app = await started()
    await app.stack.open('switchTab', { url: '/pages/mine/mine' })
    await app.stack.open('navigateTo', { url: '/office/list' })
    await app.stack.goBack({ delta: 5 })
    expect(app.routes()).toEqual(['pages/mine/mine'])
    await expect(app.stack.goBack()).rejects.toEqual({ errMsg: 'navigateBack:fail there is no page below' })
    await app.stack.open('reLaunch', { url: '/other/page' })
    await app.stack.goBack()
    expect(app.routes()).toEqual(['pages/index/index'])
  })

  it('gives up a page that is still being fetched', async () => {
    const app = await started()
    vi.spyOn(app.setup, 'load').mockReturnValue(new Promise(() => {}))
    const opening = app.stack.open('navigateTo', { url: '/office/list' })
    await app.stack.back()
    await expect(opening).rejects.toHaveProperty('errMsg')
    expect(app.stack.view).toMatchObject({ opening: false, failures: 0 })
    expect(app.background.moved).toBe(0)

    const again = app.stack.open('navigateTo', { url: '/office/list' })
    await settle()
    app.window.history.go(-1)
    await expect(again).rejects.toHaveProperty('errMsg')
    await settle()
    expect(app.window.position).toBe(0)
  })
})

describe('browser history', () => {
  it('shows the route alone, and finds the page, its query and what it was handed after a reload', async () => {
    const app = await started()
    await app.stack.open('navigateTo', { url: '/office/list?class=2' })
    app.stack.keepQuery({ class: 3, pupil: undefined })
    const { eventChannel } = await app.stack.open('navigateTo', { url: 'detail?id=7' })
    eventChannel.emit('itemData', { name: 'old' })
    eventChannel.emit('itemData', { name: 'new' })
    eventChannel.emit('dataList', () => {})
    app.stack.current?.channel.renew('itemData', { name: 'saved' })
    await settle()
    app.stack.keep({ child: 'stu1' })
    await settle()
    expect(app.window.hashes).toEqual(['#/pages/index/index', '#/office/list', '#/office/detail'])

    const task = vi.fn()
    const reloaded = await started(
      {
        'office/detail': {
          render: () => null,
          onReady() {
            this.eventChannel.on('itemData', task)
          },
        },
      },
      new FakeWindow('#/office/detail', app.window.history.state),
    )
    expect(reloaded.stack.current?.options).toEqual({ id: '7' })
    expect(reloaded.stack.kept).toEqual({ child: 'stu1' })
    expect(task.mock.calls).toEqual([[{ name: 'saved' }]])
    reloaded.read()
    await reloaded.stack.goBack()
    expect(reloaded.read()).toEqual(['detail unload', 'list load', 'list show', 'list ready'])
    expect(reloaded.stack.current?.options).toEqual({ class: '3' })
  })

  it('tells the opener what a page answers, also when only the reload is between them', async () => {
    const heard: string[] = []
    const opener = defineComponent({
      data: () => ({ name: '' }),
      onReady() {
        this.name = 'list'
      },
      answers: {
        dataList(text: string) {
          heard.push(`${this.name} ${text}`)
        },
      },
      render: () => null,
    })
    const answer = async ({ stack }: TestApp, text: string) => {
      stack.current?.$vm?.eventChannel.emit('dataList', text)
      await stack.goBack()
    }
    const app = await started({ 'office/list': opener })
    await app.stack.open('navigateTo', { url: '/office/list' })
    await app.stack.open('navigateTo', { url: 'detail' })
    await settle()
    const { state } = app.window.history
    await answer(app, 'one')
    const reloaded = await started({ 'office/list': opener }, new FakeWindow('#/office/detail', state))
    await answer(reloaded, 'two')
    expect(heard).toEqual(['list one', 'list two'])
  })

  it('opens a typed address over the home tab, also while the app runs', async () => {
    const app = await started({}, new FakeWindow('#/office/detail?id=%E5%BC%A0'))
    await settle()
    expect(app.routes()).toEqual(['pages/index/index', 'office/detail'])
    expect(app.stack.current?.options).toEqual({ id: '张' })
    expect(app.window.hashes).toEqual(['#/pages/index/index', '#/office/detail'])

    app.window.type('#/office/list?class=3')
    await settle()
    expect(app.routes()).toEqual(['pages/index/index', 'office/list'])
    app.window.type('#footnote')
    await settle()
    expect(app.routes()).toEqual(['pages/index/index', 'office/list'])
    expect(app.window.location.hash).toBe('#/office/list')
  })

  it('names a typed address that no page has, while it is developed', async () => {
    const warn = vi.spyOn(console, 'warn').mockReturnValue()
    await started()
    expect(warn).not.toHaveBeenCalled()
    await started({}, new FakeWindow('#/office/lst?id=7'))
    expect(warn.mock.calls).toEqual([[expect.stringContaining('"/office/lst?id=7"')]])
  })

  it('puts the sign-in page over a typed address, which is only loaded for a member', async () => {
    const open = (window = new FakeWindow('#/office/detail?id=7')) => {
      const app = openApp({}, window)
      apps.push(app)
      app.setup.signInFor = (route) => (isMember || route !== 'office/detail' ? '' : 'office/note')
      return app
    }
    let isMember = false
    const app = open()
    await app.start()
    await settle()
    expect(app.routes()).toEqual(['pages/index/index', 'office/detail', 'office/note'])
    app.window.history.go(-1)
    await settle()
    expect([app.routes(), app.window.position]).toEqual([['pages/index/index'], 0])

    app.window.type('#/office/detail?id=8')
    await settle()
    const reloaded = open(new FakeWindow('#/office/note', app.window.history.state))
    await reloaded.start()
    await reloaded.stack.goBack()
    expect(reloaded.routes()).toEqual(['pages/index/index'])
    expect([...app.read(), ...reloaded.read()]).not.toContain('detail load')

    isMember = true
    await app.stack.goBack()
    expect(app.stack.current?.options).toEqual({ id: '8' })
    expect(app.read()).toContain('detail load')
  })

  it.each([
    ['the first address', '#/office/list'],
    ['another address', '#/office/note'],
  ])('stays in the app when %s is opened twice before the first page is there', async (_, address) => {
    const window = new FakeWindow('about:blank')
    window.type('#/office/list')
    const app = openApp({}, window)
    apps.push(app)
    const started = app.start()
    window.type(address)
    window.type(address)
    await started
    await settle()
    expect(window.hashes).toEqual(['about:blank', '#/pages/index/index', address])
  })

  it('knows of a page that its address came from outside, after a reload too', async () => {
    const app = await started({}, new FakeWindow('#/office/detail?id=7'))
    await settle()
    const reloaded = await started({}, new FakeWindow('#/office/detail', app.window.history.state))
    await reloaded.stack.open('navigateTo', { url: '/office/note' })
    const typed = [app, reloaded].map(({ stack }) => stack.view.stack.map((page) => Boolean(page.isTyped)))
    expect(typed).toEqual([
      [false, true],
      [false, true, false],
    ])
  })

  it("takes the browser's button as going back, and returns there when the person stays", async () => {
    const app = await started()
    await app.stack.open('navigateTo', { url: '/office/list' })
    await app.stack.open('navigateTo', { url: '/office/detail' })
    const end = app.stack.stops.addGuard(() => true, app.stack.here())
    app.window.history.go(-1)
    await settle()
    expect(app.window.location.hash).toBe('#/office/detail')
    end()
    app.window.history.go(-1)
    await settle()
    expect(app.routes()).toEqual(['pages/index/index', 'office/list'])
    app.window.history.go(1)
    await settle()
    expect(app.window.location.hash).toBe('#/office/list')
    app.window.history.go(-1)
    await settle()
    expect(app.routes()).toEqual(['pages/index/index'])
  })

  it('leaves open what is opened before a slow browser has gone back', async () => {
    vi.useFakeTimers()
    const app = await started()
    await app.stack.open('navigateTo', { url: '/office/list' })
    await vi.runAllTimersAsync()
    app.window.delay = 2000
    await app.stack.goBack()
    await app.stack.open('navigateTo', { url: '/office/detail' })
    await vi.runAllTimersAsync()
    vi.useRealTimers()
    expect(app.routes()).toEqual(['pages/index/index', 'office/detail'])
    expect(app.window.hashes).toEqual(['#/pages/index/index', '#/office/detail'])
  })

  it("passes over the entries of a closed page's frame, and takes the next step back for the person's", async () => {
    const app = await started()
    for (const url of ['/office/list', '/office/detail']) await app.stack.open('navigateTo', { url })
    await settle()
    for (let link = 0; link < 7; link++) app.window.browseFrame()
    await app.stack.goBack()
    await settle()
    expect(app.window.position).toBe(1)
    app.window.history.go(-1)
    await settle()
    expect(app.routes()).toEqual(['pages/index/index'])
    expect(app.window.position).toBe(0)
  })

  it("keeps the browser's button in the app while a pop-up is open on the first page, and no longer", async () => {
    const app = await started()
    const [first, second] = [vi.fn(), vi.fn()]
    app.stack.stops.onClose(first)
    const closedByItself = app.stack.stops.onClose(second)
    await settle()
    expect(app.window.position).toBe(1)
    app.window.history.go(-1)
    await settle()
    expect([first.mock.calls.length, second.mock.calls.length]).toEqual([0, 1])
    closedByItself()
    const reloaded = await started({}, new FakeWindow('#/pages/index/index', app.window.history.state))
    expect(reloaded.routes()).toEqual(['pages/index/index'])
    app.window.history.go(-1)
    await settle()
    expect(first).toHaveBeenCalledOnce()
    expect(app.window.position).toBe(0)
    await app.stack.open('navigateTo', { url: '/office/list' })
    await settle()
    expect(app.window.hashes).toEqual(['#/pages/index/index', '#/office/list'])
  })

  it.each(['navigateTo', 'redirectTo', 'switchTab', 'reLaunch', 'address'] as const)(
    'with %s closes pictures and questions; panels and what the app itself asks stay',
    async (way) => {
      const app = await started()
      const { stops } = app.stack
      const [picture, question, next, panel, update] = Array.from({ length: 5 }, () => vi.fn())
      stops.onClose(panel, app.stack.current)
      stops.onClose(update, 'app')
      stops.onClose(picture, true)
      stops.onClose(() => {
        question()
        stops.onClose(next, true)
      }, true)
      const url = way === 'switchTab' ? '/pages/mine/mine' : '/other/page'
      if (way === 'address') app.window.type(`#${url}`)
      else await app.stack.open(way, { url })
      await settle()
      for (const closed of [picture, question, next]) expect(closed).toHaveBeenCalledOnce()
      for (const open of [panel, update]) expect(open).not.toHaveBeenCalled()
    },
  )

  it("leads home from a page without one below, by the browser's button too", async () => {
    const app = await started()
    await app.stack.open('reLaunch', { url: '/other/page' })
    await settle()
    app.window.history.go(-1)
    await settle()
    expect(app.routes()).toEqual(['pages/index/index'])
    expect(app.window.position).toBe(0)
  })

  it('goes on when the browser takes no more entries for a while', async () => {
    const app = await started()
    await settle()
    const push = vi.spyOn(app.window.history, 'pushState').mockImplementation(() => {
      throw new Error('SecurityError')
    })
    await app.stack.open('navigateTo', { url: '/office/list' })
    await settle()
    push.mockRestore()
    await app.stack.open('navigateTo', { url: '/office/detail' })
    await settle()
    expect(app.window.hashes).toEqual(['#/pages/index/index', '#/office/list', '#/office/detail'])
  })

  it('comes home from more pages than the browser remembers', async () => {
    const app = await started()
    for (let id = 0; id < 60; id++) await app.stack.open('navigateTo', { url: `/office/list?id=${id}` })
    await settle()
    await app.stack.open('switchTab', { url: '/pages/mine/mine' })
    await settle()
    await app.stack.open('navigateTo', { url: '/office/detail' })
    await settle()
    expect(app.window.hashes).toEqual(['#/pages/mine/mine', '#/office/detail'])
    app.window.history.go(-1)
    await settle()
    expect(app.routes()).toEqual(['pages/mine/mine'])
  })

  it('follows several moves made at once', async () => {
    const app = await started()
    for (const url of ['/office/list', '/office/detail', '/office/note'])
      await app.stack.open('navigateTo', { url })
    await settle()
    void app.stack.goBack({ delta: 2 })
    void app.stack.open('redirectTo', { url: '/other/page' })
    await settle()
    expect(app.window.location.hash).toBe('#/other/page')
    void app.stack.open('switchTab', { url: '/pages/mine/mine' })
    await settle()
    await app.stack.open('navigateTo', { url: '/office/list' })
    await settle()
    expect(app.window.hashes).toEqual(['#/pages/mine/mine', '#/office/list'])
  })
})
