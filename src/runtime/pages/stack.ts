import {
  hasInjectionContext,
  inject,
  nextTick,
  shallowReactive,
  type Component,
  type ComponentPublicInstance,
} from 'vue'
import type { Clock } from '../clock'
import { addQuery, resolveAddress } from './address'
import { BackStops } from './back'
import { Trail, type SavedPage, type TrailWindow } from './history'
import { callHook, hasHook, hearAnswers, listenFor, type LaunchOptions } from './hooks'
import { fullPathOf, makePage, pageKey, savedFrom, type Page } from './page'
import { FolderLoader } from './preload'
import { Screens } from './screens'
import { TabBarState } from './tabbar'
import { GivenUp, Turn } from './turn'
import type {
  BarButton,
  NavigateMethod,
  NavigateOptions,
  Opened,
  Outcome,
  PageRecord,
  PageRoute,
  PagesSetup,
} from './types'

type Motion = 'open' | 'close' | 'none'

/** How to open a page again that could not be fetched. */
export interface Missed {
  method: OpenMethod
  url: string
}

export interface View {
  stack: Page[]
  /** The tab pages that were opened; they live on while others are shown. */
  tabs: Page[]
  motion: Motion
  /** A page is being fetched. */
  opening: boolean
  /** How many pages could not be fetched. */
  failures: number
  /** The last of them, unless it depends on a channel to its opener. */
  missed?: Missed
  /** Not even the first page could be. */
  stuck: boolean
}

interface Surroundings {
  clock: Clock
  window: TrailWindow
  onForeground(fn: () => void): void
  onBackground(fn: () => void): void
  isInBackground(): boolean
  toBackground(): Promise<void>
}

type OpenMethod = Exclude<NavigateMethod, 'navigateBack'>

// How much of the stack each one changes.
const RANK: Record<OpenMethod, number> = { navigateTo: 1, redirectTo: 1, switchTab: 2, reLaunch: 3 }
const DOUBLE_TAP_TIME = 300

export class PageStack {
  readonly view: View = shallowReactive({
    stack: [],
    tabs: [],
    motion: 'none',
    opening: false,
    failures: 0,
    stuck: false,
  })
  readonly tabBar = new TabBarState()
  readonly stops = new BackStops(() => {
    // Only the first page may need another entry for it.
    if (this.view.stack.length === 1) this.keepTrail()
  })

  private setup?: PagesSetup
  private screens?: Screens
  private readonly routes = new Map<string, PageRoute>()
  private readonly turn = new Turn()
  private readonly trail: Trail
  private readonly folders: FolderLoader
  private app?: ComponentPublicInstance
  private shown?: Page
  private inBackground = false
  private asking = false
  private trailDue = false
  private lastId = 0

  constructor(private readonly around: Surroundings) {
    this.trail = new Trail(around.window, {
      onBack: (steps) => void this.back(steps),
      onAddress: (hash) => void this.openTyped(hash),
    })
    this.folders = new FolderLoader({
      clock: around.clock,
      routesOf: (folder) => [...this.routes.keys()].filter((route) => `${route}/`.startsWith(`${folder}/`)),
      load: async (route) => this.screens?.fetch(route),
      isBusy: () => this.view.opening,
    })
  }

  get current(): Page | undefined {
    return this.view.stack.at(-1)
  }

  get appTitle(): string {
    return this.setup?.title ?? ''
  }

  configure(setup: PagesSetup): void {
    this.setup = setup
    this.screens = new Screens(setup, this.around.clock, (page) => this.onLoaded(page))
    for (const route of setup.routes) this.routes.set(route.path, route)
    this.tabBar.fill(setup.tabs)
  }

  /** Called by the host once it stands in the document: launches the App and opens the first page. */
  async start(app: ComponentPublicInstance): Promise<void> {
    const stack = this.firstStack()
    const first = stack[stack.length - 1]
    if (!this.app) this.launch(app, { path: first.route, query: first.options })
    // What the launch opens waits for the first page, unless it takes the whole stack (the sign-in page).
    await this.takeTurn('launch', RANK.switchTab, first, () => this.arrange(stack, 'none')).catch(
      () => undefined,
    )
  }

  private launch(app: ComponentPublicInstance, options: LaunchOptions): void {
    this.app = app
    listenFor(app)
    callHook(app, 'onLaunch', options)
    // A browser may load the app before anybody looks at it.
    this.inBackground = this.around.isInBackground()
    if (!this.inBackground) callHook(app, 'onShow', options)
    this.around.onForeground(() => this.onForeground())
    this.around.onBackground(() => this.onBackground())
  }

  // Opening

  async open(method: OpenMethod, options: NavigateOptions): Promise<Opened> {
    const { definition, query } = this.locate(method, options)
    const way = definition.isTabBar && method !== 'reLaunch' ? 'switchTab' : method
    const address = fullPathOf(definition.path, query)
    if (way === 'navigateTo' && this.isSecondTap(address)) throw fail(method, `${address} is open already`)
    const { page, opener } = this.make(definition, query, options.events)
    hearAnswers(this.current?.$vm, opener)
    const missed = options.events || options.success ? undefined : { method, url: address }
    await this.takeTurn(method, RANK[way], page, () => this.place(way, page), missed)
    return { errMsg: `${method}:ok`, eventChannel: opener }
  }

  /** Fetches the page's component, then lets it take its place; it stands in the document at the end. */
  private async takeTurn(
    call: string,
    rank: number,
    page: Page,
    place: () => void,
    missed?: Missed,
  ): Promise<void> {
    // A page that isn't there at once can be given up by going back.
    const wait = this.around.clock.setTimeout(() => this.keepTrail(), 0)
    try {
      const opened = this.turn.take(
        page.fullPath,
        rank,
        () => this.fetch(page),
        (component) => {
          page.component = component
          place()
        },
      )
      this.view.opening = this.turn.isTaken
      await opened
    } catch (error) {
      if (!(error instanceof GivenUp)) this.tellFailure(missed)
      this.keepTrail()
      throw fail(call, error instanceof Error ? error.message : String(error))
    } finally {
      this.around.clock.clearTimeout(wait)
      this.view.opening = this.turn.isTaken
    }
    await nextTick()
  }

  private tellFailure(missed?: Missed): void {
    this.view.missed = missed
    if (this.current) this.view.failures++
    else this.view.stuck = true
  }

  private locate(method: OpenMethod, options: NavigateOptions): { definition: PageRoute; query: string } {
    const url = options.url ?? ''
    const address = resolveAddress(url, this.current?.route ?? '', (path) => this.routes.has(path))
    const definition = this.routes.get(address.route)
    if (!definition) {
      // Most callers give no `fail`: a misspelt route would be a tap that does nothing.
      if (import.meta.env.DEV) console.warn(`There is no page at "${url}"`)
      throw fail(method, `page "${url}" is not found`)
    }
    if (method === 'switchTab' && !definition.isTabBar) throw fail(method, `"${url}" is not a tab page`)
    return { definition, query: addQuery(address.query, options.query) }
  }

  private isSecondTap(address: string): boolean {
    const { current } = this
    if (this.turn.isOpening(address)) return true
    return current?.fullPath === address && this.around.clock.now() - current.openedAt < DOUBLE_TAP_TIME
  }

  private make(definition: PageRoute, query: string, events?: NavigateOptions['events'], saved?: SavedPage) {
    this.lastId = Math.max(this.lastId + 1, saved?.id ?? 0)
    return makePage({
      id: saved?.id ?? this.lastId,
      definition,
      title: this.appTitle,
      query,
      events,
      handed: saved?.handed,
      isTyped: saved?.isTyped,
      onHanded: () => this.keepTrail(),
    })
  }

  private place(method: OpenMethod, page: Page): void {
    const { stack, tabs } = this.view
    page.openedAt = this.around.clock.now()
    // A picture or a question of the page before may be private, and would take the taps that are for this one.
    this.stops.closeAllOverPages()
    if (method === 'reLaunch') return this.arrange([page], 'none', [])
    if (method === 'switchTab') {
      return this.arrange([tabs.find((tab) => tab.route === page.route) ?? page], 'none')
    }
    // A tab page lives on, so what takes its place lies over it.
    const closes = method === 'redirectTo' && !this.current?.definition.isTabBar
    this.arrange([...(closes ? stack.slice(0, -1) : stack), page], closes ? 'none' : 'open')
  }

  private async fetch(page: Page): Promise<Component> {
    if (!this.screens) throw new Error('there are no pages yet')
    return page.component ?? this.screens.fetch(page.route)
  }

  // Addresses

  private firstStack(): Page[] {
    const kept: Page[] = []
    for (const saved of this.trail.restore()) {
      const definition = this.routes.get(saved.route)
      if (!definition) continue
      const { page, opener } = this.make(definition, saved.query, undefined, saved)
      const below = kept.at(-1)
      if (below) below.lineAbove = opener
      kept.push(page)
    }
    return kept.length
      ? kept
      : (this.typedStack(this.around.window.location.hash) ?? [this.tabPage(this.home)])
  }

  /** A typed address opens over the home tab. Nothing for an address that names no page. */
  private typedStack(hash: string): Page[] | undefined {
    const { route, query } = resolveAddress(hash.replace(/^#/, ''), '', (path) => this.routes.has(path))
    const definition = this.routes.get(route)
    if (!definition) return undefined
    if (definition.isTabBar) return [this.tabPage(definition, query)]
    return [this.tabPage(this.home), Object.assign(this.make(definition, query).page, { isTyped: true })]
  }

  private get home(): PageRoute {
    const path = this.tabBar.tabs[0].pagePath
    return this.routes.get(path) ?? { path }
  }

  private tabPage(definition: PageRoute, query = ''): Page {
    return this.view.tabs.find((tab) => tab.route === definition.path) ?? this.make(definition, query).page
  }

  private async openTyped(hash: string): Promise<void> {
    const stack = this.typedStack(hash)
    if (!stack) return this.keepTrail()
    try {
      const page = stack[stack.length - 1]
      await this.takeTurn('navigateTo', RANK.switchTab, page, () => {
        this.stops.closeAllOverPages()
        this.arrange(stack, 'none')
      })
    } catch {
      this.keepTrail()
    }
  }

  // Going back

  async goBack({ delta = 1, page }: Pick<NavigateOptions, 'delta' | 'page'> = {}): Promise<Outcome> {
    const { stack } = this.view
    if (page && page !== this.current) {
      this.arrange(
        stack.filter((other) => other !== page),
        'none',
      )
      return { errMsg: 'navigateBack:ok' }
    }
    if (stack.length < 2) {
      if (this.current?.definition.isTabBar) throw fail('navigateBack', 'there is no page below')
      await this.open('switchTab', { url: `/${this.home.path}` })
      return { errMsg: 'navigateBack:ok' }
    }
    const rest = stack.slice(0, Math.max(1, stack.length - Math.max(1, delta)))
    const below = rest[rest.length - 1]
    if (below.component) {
      this.arrange(rest, 'close')
      await nextTick()
    } else {
      // From before a reload: it has to be fetched first.
      await this.takeTurn('navigateBack', RANK.navigateTo, below, () => this.arrange(rest, 'close'))
    }
    return { errMsg: 'navigateBack:ok' }
  }

  /** Closes what was opened last over the page on top; false when there is nothing. */
  closePopup(): boolean {
    return Boolean(this.current && this.stops.closeNewest(this.current))
  }

  /** The one road back for the phone's key, the bar's arrow and the browser's button. */
  async back(steps = 1): Promise<void> {
    const page = this.current
    // A guard's own question is a pop-up as well: back answers it with no.
    if (!page || this.stops.closeNewest(page) || this.asking || this.turn.giveUp('the person went back')) {
      return this.keepTrail()
    }
    // The browser's button has left the page's entry, and may be pressed again before the answer.
    if (this.stops.hasGuard(page) || hasHook(page.$vm, 'onBackPress')) this.keepTrail()
    this.asking = true
    const stays = (await this.stops.ask(page)) || (await this.refusesBack(page))
    this.asking = false
    // Whoever was asked may have led elsewhere.
    if (stays || this.current !== page) return this.keepTrail()
    // A browser has no background to go to, but its own button never asks here.
    if (page.definition.isTabBar) return this.around.toBackground().catch(() => undefined)
    await this.goBack({ delta: steps }).catch(() => this.keepTrail())
  }

  private async refusesBack(page: Page): Promise<boolean> {
    const answers = await Promise.allSettled(callHook(page.$vm, 'onBackPress'))
    return answers.some((answer) => answer.status === 'fulfilled' && answer.value === true)
  }

  // Arranging, showing and hiding

  private arrange(stack: Page[], motion: Motion, tabs = this.view.tabs): void {
    const top = stack[stack.length - 1]
    const closing = this.madePages().filter((page) => !stack.includes(page) && !tabs.includes(page))
    const isNewTab = top.definition.isTabBar && !tabs.includes(top)
    // First of all, since the hooks may navigate themselves.
    Object.assign(this.view, { stack, motion, stuck: false, tabs: isNewTab ? [...tabs, top] : tabs })
    if (this.shown !== top) this.hide(closing)
    for (const page of closing.reverse()) {
      page.isLeft = motion === 'close'
      this.close(page)
    }
    this.reveal()
    this.keepTrail()
    // After a reload the way back must not wait for the network, or end there.
    const below = stack.at(-2)
    if (below && !below.component) this.folders.want([below.route])
    this.folders.want(this.setup?.preload?.[top.route])
  }

  /** Every page that has a component, in the order in which they lie on each other. */
  madePages(): Page[] {
    const { tabs, stack } = this.view
    return [...tabs, ...stack.filter((page) => page.component && !tabs.includes(page))]
  }

  private close(page: Page): void {
    callHook(page.$vm, 'onUnload')
    page.stopListening?.()
    page.channel.close()
    this.stops.forget(page)
  }

  private hide(closing: Page[] = []): void {
    const { shown } = this
    this.shown = undefined
    if (shown && !closing.includes(shown)) callHook(shown.$vm, 'onHide')
  }

  private reveal(): void {
    const { current } = this
    if (!current || this.inBackground || this.shown === current) return
    this.shown = current
    // A page that is still loading gets the hook afterwards.
    if (current.isLoaded) callHook(current.$vm, 'onShow')
  }

  private onLoaded(page: Page): void {
    page.isLoaded = true
    if (this.shown === page) callHook(page.$vm, 'onShow')
  }

  private onForeground(): void {
    if (!this.inBackground) return
    this.inBackground = false
    callHook(this.app, 'onShow')
    this.reveal()
  }

  private onBackground(): void {
    if (this.inBackground) return
    this.inBackground = true
    this.hide()
    callHook(this.app, 'onHide')
  }

  /** The browser's history follows at the end of the turn, once for all that changed. */
  private keepTrail(): void {
    if (this.trailDue) return
    this.trailDue = true
    queueMicrotask(() => {
      this.trailDue = false
      if (this.current)
        void this.trail.follow(this.view.stack.map(savedFrom), this.mustHearBack(this.current))
    })
  }

  /** Back on the first page means more than leaving the app. */
  private mustHearBack(page: Page): boolean {
    if (this.view.stack.length > 1) return false
    return !page.definition.isTabBar || this.turn.isTaken || this.stops.newest(page) !== undefined
  }

  // What a page asks for

  /** The page whose component is just being made or called by Vue; otherwise the one on top. */
  here(): Page | undefined {
    return hasInjectionContext() ? inject(pageKey, this.current) : this.current
  }

  setButtons(buttons: BarButton[], page?: PageRecord): void {
    const made = this.madeOf(page)
    if (made) made.buttons = buttons
  }

  keepQuery(query: Record<string, unknown>, page?: PageRecord): void {
    const made = this.madeOf(page)
    if (!made) return
    made.query = addQuery('', query)
    this.keepTrail()
  }

  get kept(): unknown {
    return this.trail.kept
  }

  keep(value: unknown): void {
    this.trail.kept = value
    this.keepTrail()
  }

  private madeOf(page: PageRecord | undefined = this.current): Page | undefined {
    return this.madePages().find(({ id }) => id === page?.id)
  }

  // What a person does on the host

  async tapTab(index: number): Promise<void> {
    const { pagePath, text } = this.tabBar.tabs[index]
    if (this.current?.route !== pagePath) await this.open('switchTab', { url: `/${pagePath}` })
    callHook(this.current?.$vm, 'onTabItemTap', { index, pagePath, text })
  }

  refresh(page = this.current): void {
    if (!page || page.refreshing) return
    page.refreshing = hasHook(page.$vm, 'onPullDownRefresh')
    callHook(page.$vm, 'onPullDownRefresh')
  }

  /** Of every page: the answer may come when another one is on top. */
  endRefresh(): void {
    for (const page of this.madePages()) page.refreshing = false
  }
}

function fail(call: string, reason: string): Outcome {
  return { errMsg: `${call}:fail ${reason}` }
}
