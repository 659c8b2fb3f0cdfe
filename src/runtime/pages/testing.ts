import { createApp, h, type Component } from 'vue'
import { clock } from '../clock'
import type { TrailWindow } from './history'
import { installHooks } from './hooks'
import type { Page } from './page'
import PageFrame from './PageFrame.vue'
import { PageStack } from './stack'
import type { PagesSetup } from './types'

const MOST_ENTRIES = 50

/** A browser's history in memory. Like a real one, it moves with a delay, then fires an event, and drops old entries. */
export class FakeWindow implements TrailWindow {
  entries: { state: unknown; hash: string }[]
  position = 0
  /** The duration of a step in ms, to simulate a slow phone. */
  delay = 0
  private readonly listeners: ((event: { state: unknown }) => void)[] = []
  private onLoad?: (event: { target: unknown }) => void

  constructor(hash = '', state: unknown = null) {
    this.entries = [{ state, hash }]
    this.history.state = state
  }

  readonly history = {
    go: (delta = 0) => void setTimeout(() => this.move(delta), this.delay),
    pushState: (state: unknown, _title: string, address?: string | URL | null) => {
      this.add(this.entry(state, address))
    },
    replaceState: (state: unknown, _title: string, address?: string | URL | null) => {
      this.entries[this.position] = this.entry(state, address)
    },
    state: null as unknown,
    length: 1,
  }

  get location() {
    return { hash: this.entries[this.position].hash }
  }

  get hashes(): string[] {
    return this.entries.map((entry) => entry.hash)
  }

  readonly document = {
    addEventListener: (_name: 'load', fn: (event: { target: unknown }) => void) => void (this.onLoad = fn),
  }

  addEventListener(_name: 'popstate', fn: (event: { state: unknown }) => void): void {
    this.listeners.push(fn)
  }

  /** Types an address into the address bar. An unchanged address replaces the current entry. */
  type(hash: string): void {
    const entry = { state: null, hash }
    if (hash === this.location.hash) this.entries[this.position] = entry
    else this.add(entry)
    this.tell()
  }

  /** Follows a link in a frame, which adds another entry for the same page. */
  browseFrame(): void {
    this.add(this.entries[this.position])
    this.onLoad?.({ target: document.createElement('iframe') })
  }

  private add(entry: FakeWindow['entries'][number]): void {
    this.entries = [...this.entries.slice(0, this.position + 1), entry].slice(-MOST_ENTRIES)
    this.history.length = this.entries.length
    this.position = this.entries.length - 1
  }

  private entry(state: unknown, address?: string | URL | null) {
    const kept = structuredClone(state)
    this.history.state = kept
    return { state: kept, hash: String(address) }
  }

  private move(delta: number): void {
    const from = this.entries[this.position]
    const to = this.entries[this.position + delta]
    if (!to) return
    this.position += delta
    // Between the entries of a frame, the window itself gets no event.
    if (to !== from) this.tell()
  }

  private tell(): void {
    const { state } = this.entries[this.position]
    this.history.state = state
    this.listeners.forEach((fn) => fn({ state }))
  }
}

const TABS = ['pages/index/index', 'pages/mine/mine']

/** Creates an app whose screens record in `diary` which hooks were called. */
export function openApp(screens: Record<string, Component> = {}, window = new FakeWindow()) {
  const diary: string[] = []
  const background = { enter: () => {}, leave: () => {}, moved: 0, isLaunch: false }
  const stack = new PageStack({
    clock,
    window,
    onForeground: (fn) => (background.leave = fn),
    onBackground: (fn) => (background.enter = fn),
    isInBackground: () => background.isLaunch,
    toBackground: async () => void background.moved++,
  })
  const note = (word: string) =>
    function (this: { $page?: Page }) {
      diary.push(`${this.$page?.route.split('/').pop() ?? 'app'} ${word}`)
    }
  const setup: PagesSetup = {
    routes: [...TABS, 'office/list', 'office/detail', 'office/note', 'other/page'].map((path) => ({
      path,
      titleText: path,
      isTabBar: TABS.includes(path),
    })),
    tabs: TABS.map((pagePath) => ({ pagePath, text: pagePath, iconPath: '', selectedIconPath: '' })),
    title: 'School',
    load: async (route) => ({ default: screens[route] ?? { render: () => route } }),
    pageMixins: [
      {
        onLoad: note('load'),
        onShow: note('show'),
        onReady: note('ready'),
        onHide: note('hide'),
        onUnload: note('unload'),
      },
    ],
  }
  const app = createApp({
    render: () => stack.madePages().map((page) => h(PageFrame, { key: page.id, page })),
    onLaunch: note('launch'),
    onShow: note('show'),
    onHide: note('hide'),
  })
  installHooks(app)
  stack.configure(setup)
  const root = app.mount(document.createElement('div'))
  return {
    stack,
    setup,
    window,
    background,
    start: () => stack.start(root),
    close: () => app.unmount(),
    routes: () => stack.view.stack.map((page) => page.route),
    /** Returns what was recorded since the last call. */
    read: () => diary.splice(0),
  }
}

/** Waits until the browser's history has moved and returned, even on a busy machine. */
export async function settle(): Promise<void> {
  for (let turn = 0; turn < 20; turn += 1) await new Promise((resolve) => setTimeout(resolve))
}
