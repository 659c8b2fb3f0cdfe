import type { Component, ComponentOptionsMixin, ComponentPublicInstance } from 'vue'
import type { Listener } from '../events'

/** A button at the right of the navigation bar. `type` "menu" draws three dots, any other shows `text`. */
export interface BarButton {
  type?: string
  text?: string
  fontSize?: string
  width?: string
}

/** What the route table says about one screen. */
export interface PageRoute {
  /** 'pages_work/clock/index', without a leading slash. */
  path: string
  /** Absent: the app's default title; empty: none until the page sets one. */
  titleText?: string
  /** 'custom': the page draws its own bar, from the very top of the screen. */
  navigationStyle?: 'default' | 'custom'
  buttons?: BarButton[]
  isTabBar?: boolean
  tabBarIndex?: number
  enablePullDownRefresh?: boolean
  /** 'none': the page does not spring when scrolled past its ends. */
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
  /** Opened by an address that was typed or linked: its query may come from anybody. */
  isTyped?: boolean
  /** Closed by going back from it, and not by the app, which may lead elsewhere. */
  isLeft?: boolean
  $vm?: ComponentPublicInstance
}

/**
 * What a pop-up lies over: a page, with which it stays; with true whatever page is open, until another one opens. The
 * app's own questions stay on top.
 */
export type PopupOwner = PageRecord | true | 'app'

export interface Outcome {
  errMsg: string
}

/**
 * The events between a page and its opener. The app lists their names, so that the types catch a misspelt one; what an
 * event carries is agreed between the two pages.
 */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface PageEvents {}

export type PageEvent = keyof PageEvents

export type PageListeners = { [Name in PageEvent]?: Listener }

/** An `EventChannel` that takes listed events only. */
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
  /** Further values for the query; they are encoded here, so they may hold any text. */
  query?: Record<string, unknown>
  /** navigateBack: how many pages. */
  delta?: number
  /** navigateBack: this page closes, also from below others, which stay. */
  page?: PageRecord
  /** What the opener does with the events that the opened page emits. */
  events?: PageListeners
  success?(result: Result): void
  fail?(error: Outcome): void
  complete?(result: Outcome): void
}

export type NavigateMethod = 'navigateTo' | 'redirectTo' | 'reLaunch' | 'switchTab' | 'navigateBack'

export interface TabBar {
  /** Changes what is given and leaves the rest. Rejects for a tab that doesn't exist. */
  setItem(change: { index: number; visible?: boolean } & Partial<TabItem>): Promise<Outcome>
  setBadge(badge: { index: number; text: string }): Promise<Outcome>
  removeBadge(tab: { index: number }): Promise<Outcome>
  showRedDot(tab: { index: number }): Promise<Outcome>
  hideRedDot(tab: { index: number }): Promise<Outcome>
  show(): void
  hide(): void
  readonly visible: boolean
}

/** What the app tells the page stack once, at start-up. */
export interface PagesSetup {
  routes: PageRoute[]
  tabs: TabItem[]
  /** The title of a page that has none of its own. */
  title: string
  /** Gives the screen's module. */
  load(route: string): Promise<{ default: Component }>
  /** Mixed into pages alone, before their own options. */
  pageMixins?: ComponentOptionsMixin[]
  /** A page's route, and the folders whose screens are loaded in advance once it is open. */
  preload?: Record<string, string[]>
}

export interface Pages {
  navigateTo(options: NavigateOptions): Promise<Opened>
  redirectTo(options: NavigateOptions): Promise<Opened>
  reLaunch(options: NavigateOptions): Promise<Opened>
  switchTab(options: NavigateOptions): Promise<Opened>
  /** A return by code: no viewer is closed, nobody is asked. */
  navigateBack(options?: NavigateOptions<Outcome>): Promise<Outcome>
  /** What the phone's back key does: closes the newest pop-up, asks the guards, then leaves the page. */
  back(): Promise<void>
  /** The open pages, the current one last. */
  stack(): PageRecord[]
  current(): PageRecord | undefined
  /** Of the given page, or of the current one: after a wait give `this.$page`, the person may have moved on. */
  setTitle(text: string, page?: PageRecord): void
  setButtons(buttons: BarButton[], page?: PageRecord): void
  /** After a reload the page gets this query in place of the one that it was opened with. */
  keepQuery(query: Record<string, unknown>, page?: PageRecord): void
  /** Something plain that comes back with the pages after a reload, in this tab of the browser alone. */
  keep(value: unknown): void
  kept(): unknown
  startPullDownRefresh(): void
  stopPullDownRefresh(): void
  /**
   * Tells of an open viewer, sheet or pop-up: back closes the newest first. Call the result when it closed by
   * itself. It belongs to the page it was opened on: after a wait give that page, the person may have moved on.
   */
  onClose(close: () => void, owner?: PopupOwner): () => void
  /** Closes what lies over the page on top, as opening a page does: the person wants to see the page. */
  uncover(): void
  /** Asked before a person leaves the page; true = stay. Ends with the page, or by the result. */
  addBackGuard(guard: () => boolean | Promise<boolean>): () => void
  readonly tabBar: TabBar
}
