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

/** How to open the page that failed to load. */
export interface Missed {
  method: OpenMethod
  url: string
}

export interface View {
  stack: Page[]
  /** The tab pages that were opened. They stay alive while other pages are shown. */
  tabs: Page[]
  motion: Motion
  /** Whether a page is being loaded. */
  opening: boolean
  /** How many pages have failed to load. */
  failures: number
  /** The last one that failed, unless it needs a connection to its opener. */
  missed?: Missed
  /** Whether even the first page failed to load. */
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

// If two pages are opened at once, the one that changes more of the stack takes precedence.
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
    // Only on the first page do pop-ups need an extra history entry.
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

  /** Called by the host component once it is mounted: launches the App and opens the first page. */
  async start(app: ComponentPublicInstance): Promise<void> {
    const stack = this.withSignIn(this.firstStack())
    const first = stack[stack.length - 1]
    if (!this.app) this.launch(app, { path: first.route, query: first.options })
    // Pages that `onLaunch` opens wait for the first page, except the sign-in page, which replaces the whole stack.
    await this.takeTurn('launch', RANK.switchTab, first, () => this.arrange(stack, 'none')).catch(
      () => undefined,
    )
  }

  private launch(app: ComponentPublicInstance, options: LaunchOptions): void {
    this.app = app
    listenFor(app)
    callHook(app, 'onLaunch', options)
    // Browsers may load the app in a background tab.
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

  /** Loads the page's component, then arranges the stack. Resolves when the page is in the document. */
  private async takeTurn(
    call: string,
    rank: number,
    page: Page,
    place: () => void,
    missed?: Missed,
  ): Promise<void> {
    // While a page is loading, the user can cancel by going back.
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
    const { definition, query } = this.find(url, this.current?.route)
    if (!definition) throw fail(method, `page "${url}" is not found`)
    if (method === 'switchTab' && !definition.isTabBar) throw fail(method, `"${url}" is not a tab page`)
    return { definition, query: addQuery(query, options.query) }
  }

  private find(url: string, from = ''): { definition?: PageRoute; query: string } {
    const { route, query } = resolveAddress(url, from, (path) => this.routes.has(path))
    const definition = this.routes.get(route)
    // Nothing else shows a misspelt route: most callers have no `fail` callback, and a typed address opens the home tab.
    if (import.meta.env.DEV && route && !definition)
      console.warn(`There is no page at "${url}" in the table of routes`)
    return { definition, query }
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
    // Close the previous page's dialogs and pictures: they may be private, and would cover the new page.
    this.stops.closeAllOverPages()
    if (method === 'reLaunch') return this.arrange([page], 'none', [])
    if (method === 'switchTab') {
      return this.arrange([tabs.find((tab) => tab.route === page.route) ?? page], 'none')
    }
    // A tab page is never closed, so `redirectTo` opens the new page above it.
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

  /** The pages for a typed address: the home tab with the page above it; undefined if there is no such page. */
  private typedStack(hash: string): Page[] | undefined {
    const { definition, query } = this.find(hash.replace(/^#/, ''))
    if (!definition) return undefined
    if (definition.isTabBar) return [this.tabPage(definition, query)]
    return [this.tabPage(this.home), Object.assign(this.make(definition, query).page, { isTyped: true })]
  }

  /** Puts the sign-in page on top if it has to come first: the page below is loaded on the way back, with its member. */
  private withSignIn(stack: Page[]): Page[] {
    const signIn = this.signInFor(stack[stack.length - 1])
    return signIn ? [...stack, this.make(signIn, '').page] : stack
  }

  /** The sign-in page, if it has to come before this one. Tabs are open to everybody. */
  private signInFor({ definition }: Page): PageRoute | undefined {
    const route = definition.isTabBar ? '' : this.setup?.signInFor?.(definition.path)
    return this.routes.get(route ?? '')
  }

  private get home(): PageRoute {
    const path = this.tabBar.tabs[0].pagePath
    return this.routes.get(path) ?? { path }
  }

  private tabPage(definition: PageRoute, query = ''): Page {
    return this.view.tabs.find((tab) => tab.route === definition.path) ?? this.make(definition, query).page
  }

  private async openTyped(hash: string): Promise<void> {
    const typed = this.typedStack(hash)
    if (!typed) return this.keepTrail()
    const stack = this.withSignIn(typed)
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
    const rest = stack.slice(0, Math.max(1, stack.length - Math.max(1, delta)))
    const below = rest[rest.length - 1]
    if (below === this.current || (!below.component && this.signInFor(below))) {
      if (below.definition.isTabBar) throw fail('navigateBack', 'there is no page below')
      await this.open('switchTab', { url: `/${this.home.path}` })
    } else if (below.component) {
      this.arrange(rest, 'close')
      await nextTick()
    } else {
      // This page was open before a reload, so its component has to be loaded first.
      await this.takeTurn('navigateBack', RANK.navigateTo, below, () => this.arrange(rest, 'close'))
    }
    return { errMsg: 'navigateBack:ok' }
  }

  /** Closes the newest pop-up over the top page. Returns false if there is none. */
  closePopup(): boolean {
    return Boolean(this.current && this.stops.closeNewest(this.current))
  }

  /** Goes back as the user asked, by the phone's key, the bar's arrow or the browser's button. */
  async back(steps = 1): Promise<void> {
    const page = this.current
    // If a guard is already asking, its dialog counts as a pop-up, and going back answers it with no.
    if (!page || this.stops.closeNewest(page) || this.asking || this.turn.giveUp('the person went back')) {
      return this.keepTrail()
    }
    // The browser's button has already left the page's history entry. Restore it, in case it is pressed again.
    if (this.stops.hasGuard(page) || hasHook(page.$vm, 'onBackPress')) this.keepTrail()
    this.asking = true
    const stays = (await this.stops.ask(page)) || (await this.refusesBack(page))
    this.asking = false
    // The user may have opened another page while the guards were asking.
    if (stays || this.current !== page) return this.keepTrail()
    // In a browser this does nothing, but its back button never gets here on a tab page.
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
    // Update the view before calling hooks, since these may open pages themselves.
    Object.assign(this.view, { stack, motion, stuck: false, tabs: isNewTab ? [...tabs, top] : tabs })
    if (this.shown !== top) this.hide(closing)
    for (const page of closing.reverse()) {
      page.isLeft = motion === 'close'
      this.close(page)
    }
    this.reveal()
    this.keepTrail()
    // After a reload, load the page below in advance, so that going back works at once and offline.
    const below = stack.at(-2)
    if (below && !below.component) this.folders.want([below.route])
    this.folders.want(this.setup?.preload?.[top.route])
  }

  /** All pages that have a component, from bottom to top. */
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
    // If the page is still loading, `onLoaded` calls the hook.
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

  /** Updates the browser's history, once for all changes made in the same turn. */
  private keepTrail(): void {
    if (this.trailDue) return
    this.trailDue = true
    queueMicrotask(() => {
      this.trailDue = false
      if (this.current)
        void this.trail.follow(this.view.stack.map(savedFrom), this.mustHearBack(this.current))
    })
  }

  /** Whether the browser's back button has to do something on the first page other than leave the app. */
  private mustHearBack(page: Page): boolean {
    if (this.view.stack.length > 1) return false
    return !page.definition.isTabBar || this.turn.isTaken || this.stops.newest(page) !== undefined
  }

  // Called by pages

  /** The page whose component is being created or updated, otherwise the top one. */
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

  // Called by the host component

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

  /** Ends the refresh on all pages, since another page may be on top by now. */
  endRefresh(): void {
    for (const page of this.madePages()) page.refreshing = false
  }
}

function fail(call: string, reason: string): Outcome {
  return { errMsg: `${call}:fail ${reason}` }
}
