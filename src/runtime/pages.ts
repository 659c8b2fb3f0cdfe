import type { App } from 'vue'
import { clock } from './clock'
import { device } from './device'
import { installHooks } from './pages/hooks'
import { PageStack } from './pages/stack'
import type { NavigateOptions, Outcome, Pages, PagesSetup } from './pages/types'

export type { LaunchOptions } from './pages/hooks'
export type * from './pages/types'

export const stack = new PageStack({ ...device, clock, window })

/**
 * The page stack. To install it, call `installPages(app, setup)` before mounting, and put `<PageHost />` (from
 * '@/runtime/pages/PageHost.vue') into the App's template: it launches the App and opens the first page.
 *
 * For a screen's layout: its body is the area between the navigation bar and the tab bar (or the phone's own bottom
 * bar). It scrolls separately, and `position: fixed` is relative to it. Use `<Teleport to="body">` for anything that
 * has to cover the bars, too.
 */
export const pages: Pages = {
  navigateTo: (options) => answered(options, stack.open('navigateTo', options)),
  redirectTo: (options) => answered(options, stack.open('redirectTo', options)),
  reLaunch: (options) => answered(options, stack.open('reLaunch', options)),
  switchTab: (options) => answered(options, stack.open('switchTab', options)),
  navigateBack: (options = {}) => answered(options, stack.goBack(options)),
  back: () => stack.back(),
  stack: () => [...stack.view.stack],
  below: (page) => stack.view.stack[stack.view.stack.findIndex(({ id }) => id === page?.id) - 1],
  current: () => stack.current,
  setTitle(text, page = stack.current) {
    if (page) page.title = text
  },
  setButtons: (buttons, page) => stack.setButtons(buttons, page),
  keepQuery: (query, page) => stack.keepQuery(query, page),
  keep: (value) => stack.keep(value),
  kept: () => stack.kept,
  startPullDownRefresh: () => stack.refresh(),
  stopPullDownRefresh: () => stack.endRefresh(),
  onClose: (close, owner = stack.here()) => stack.stops.onClose(close, owner),
  uncover: () => stack.stops.closeAllOverPages(),
  addBackGuard: (guard) => stack.stops.addGuard(guard, stack.here()),
  tabBar: stack.tabBar,
}

export function installPages(app: App, setup: PagesSetup): void {
  installHooks(app)
  stack.configure(setup)
  device.onBackKey(() => void stack.back())
}

/** Reports the outcome by callback and by promise. Calls with a `fail` callback don't have to catch the promise. */
function answered<T extends Outcome>(options: NavigateOptions<T>, work: Promise<T>): Promise<T> {
  const told = work.then(
    (result) => {
      options.success?.(result)
      options.complete?.(result)
      return result
    },
    (error: Outcome) => {
      options.fail?.(error)
      options.complete?.(error)
      throw error
    },
  )
  if (options.fail || options.complete) told.catch(() => undefined)
  return told
}
