import type { Component, ComponentOptionsMixin, ComponentPublicInstance } from 'vue'
import type { Listener } from '../events'

/** A button at the right of the navigation bar. `type` "menu" draws three dots, any other shows `text`. */
export interface BarButton {
  type?: string
  text?: string
  fontSize?: string
  width?: string
}

/** A screen's entry in the route table. */
export interface PageRoute {
  /** 'pages_work/clock/index', without a leading slash. */
  path: string
  /** The title. If missing, the app's default; if empty, none until the page sets one. */
  titleText?: string
  /** 'custom': the page draws its own bar, from the very top of the screen. */
  navigationStyle?: 'default' | 'custom'
  buttons?: BarButton[]
  isTabBar?: boolean
  tabBarIndex?: number
  enablePullDownRefresh?: boolean
  /** 'none' turns off the bounce effect when scrolling past the ends. */
  bounce?: 'none'
}

export interface TabItem {
  pagePath: string
  text: string
  iconPath: string
  selectedIconPath: string
}

/** One page of the stack. */
export interface PageRecord {
  id: number
  /** 'pages/index/index' */
  route: string
  /** '/pages/index/index?id=7' */
  fullPath: string
  /** The decoded query, as `onLoad` gets it. */
  options: Record<string, string>
  title: string
  /** Whether the page was opened by a typed address or a link, so that its query can't be trusted. */
  isTyped?: boolean
  /** Whether the user closed the page by going back, rather than the app. */
  isLeft?: boolean
  $vm?: ComponentPublicInstance
}

/**
 * What a pop-up belongs to. A page: it closes with that page. `true`: whatever page is open, until another one opens.
 * 'app': a question of the app itself, which stays on top.
 */
export type PopupOwner = PageRecord | true | 'app'

export interface Outcome {
  errMsg: string
}

/**
 * The events between a page and its opener. The app lists their names, so that the type check finds misspelt ones. The
 * arguments are agreed between the two pages.
 */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface PageEvents {}

export type PageEvent = keyof PageEvents

export type PageListeners = { [Name in PageEvent]?: Listener }

/** An `EventChannel` restricted to listed events. */
export interface PageChannel {
  emit(name: PageEvent, ...values: unknown[]): void
  renew(name: PageEvent, ...values: unknown[]): void
  on(name: PageEvent, fn: Listener): () => void
  once(name: PageEvent, fn: Listener): () => void
  off(name: PageEvent, fn?: Listener): void
}

export interface Opened extends Outcome {
  /** The opener's end of the channel to the new page. */
  eventChannel: PageChannel
}

export interface NavigateOptions<Result = Opened> {
  /** '/pages_work/clock/index?id=7', or relative to the current page's folder: 'detail?id=7', '../a/b'. */
  url?: string
  /** Further values for the query. They are encoded here, so they may contain any characters. */
  query?: Record<string, unknown>
  /** For `navigateBack`: how many pages to close. */
  delta?: number
  /** For `navigateBack`: closes this page only, even if it is below others. */
  page?: PageRecord
  /** Handlers for events from the opened page. */
  events?: PageListeners
  success?(result: Result): void
  fail?(error: Outcome): void
  complete?(result: Outcome): void
}

export type NavigateMethod = 'navigateTo' | 'redirectTo' | 'reLaunch' | 'switchTab' | 'navigateBack'

export interface TabBar {
  /** Changes the given properties of a tab. Rejects if the tab doesn't exist. */
  setItem(change: { index: number; visible?: boolean } & Partial<TabItem>): Promise<Outcome>
  setBadge(badge: { index: number; text: string }): Promise<Outcome>
  removeBadge(tab: { index: number }): Promise<Outcome>
  showRedDot(tab: { index: number }): Promise<Outcome>
  hideRedDot(tab: { index: number }): Promise<Outcome>
  show(): void
  hide(): void
  readonly visible: boolean
}

/** The app's settings for the page stack, passed once at start-up. */
export interface PagesSetup {
  routes: PageRoute[]
  tabs: TabItem[]
  /** The title of pages that don't have one. */
  title: string
  /** The sign-in page's route if it has to come before this one; otherwise ''. */
  signInFor?(route: string): string
  /** Loads a screen's module. */
  load(route: string): Promise<{ default: Component }>
  /** Mixins for pages only; their options come before a page's own. */
  pageMixins?: ComponentOptionsMixin[]
  /** Maps a page's route to the folders whose screens are loaded in advance once it is open. */
  preload?: Record<string, string[]>
}

export interface Pages {
  navigateTo(options: NavigateOptions): Promise<Opened>
  redirectTo(options: NavigateOptions): Promise<Opened>
  reLaunch(options: NavigateOptions): Promise<Opened>
  switchTab(options: NavigateOptions): Promise<Opened>
  /** Goes back without asking: guards aren't called, and pop-ups aren't closed. */
  navigateBack(options?: NavigateOptions<Outcome>): Promise<Outcome>
  /**
   * Does what the phone's back key does: closes the newest pop-up; if there is none, asks the guards and closes the
   * page.
   */
  back(): Promise<void>
  /** The open pages, the current one last. */
  stack(): PageRecord[]
  /** The page to which going back from this one leads. */
  below(page?: PageRecord): PageRecord | undefined
  current(): PageRecord | undefined
  /**
   * Sets a page's title, by default the current one's. After an `await`, pass `this.$page`: another page may be open.
   */
  setTitle(text: string, page?: PageRecord): void
  setButtons(buttons: BarButton[], page?: PageRecord): void
  /** Replaces the query that the page gets after a reload. */
  keepQuery(query: Record<string, unknown>, page?: PageRecord): void
  /** Keeps plain data along with the pages. It survives a reload, but only in this browser tab. */
  keep(value: unknown): void
  kept(): unknown
  startPullDownRefresh(): void
  stopPullDownRefresh(): void
  /**
   * Registers an open viewer, sheet or pop-up, so that going back closes it first. Call the returned function when it
   * closes by itself. It belongs to the current page; after an `await`, pass the page, since another one may be open.
   */
  onClose(close: () => void, owner?: PopupOwner): () => void
  /** Closes everything that covers the top page. */
  uncover(): void
  /**
   * Adds a guard, which is asked before the user leaves the page; true means stay. It ends with the page, or by the
   * returned function.
   */
  addBackGuard(guard: () => boolean | Promise<boolean>): () => void
  readonly tabBar: TabBar
}
