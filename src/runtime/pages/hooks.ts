import { onUnmounted, type App, type ComponentPublicInstance } from 'vue'
import { clock } from '../clock'
import { untypedEvents, type GlobalListeners, type Listener } from '../events'
import type { EventChannel } from './channel'
import type { PageChannel, PageListeners, PageRecord } from './types'

/** Options that the page stack calls, on pages and partly on the App. Those of mixins run first. */
interface LifeCycle {
  /** App only: called once, before the first page opens. */
  onLaunch?(options: LaunchOptions): void
  onLoad?(options: Record<string, string>): void
  /** Also called on the App when it comes to the foreground. */
  onShow?(options?: LaunchOptions): void
  onReady?(): void
  /** Also called on the App when it goes to the background. */
  onHide?(): void
  onUnload?(): void
  onPullDownRefresh?(): void
  /** Return true to stay on the page. */
  onBackPress?(): boolean | void
  onNavigationBarButtonTap?(button: { index: number }): void
  onTabItemTap?(tab: { index: number; pagePath: string; text: string }): void
  onReachBottom?(): void
  onPageScroll?(position: { scrollTop: number }): void
}

export interface LaunchOptions {
  /** 'pages/index/index' */
  path: string
  query: Record<string, string>
}

type HookName = keyof LifeCycle

declare module 'vue' {
  interface ComponentCustomOptions extends LifeCycle {
    /** Listeners on the global bus, removed when the page closes. */
    events?: GlobalListeners
    /**
     * Handles events from the pages that this one opens, by name. Unlike the `events` of `go`, this also works for a
     * page that was open during a reload, once `onReady` has run.
     */
    answers?: PageListeners
  }

  interface ComponentCustomProperties {
    /** The page's own record, whose `title` can be set. Pages only. */
    $page: PageRecord
    /** The connection to the page that opened this one. Pages only. */
    eventChannel: PageChannel
    /** Starts a timer that ends with the component. Returns the function that cancels it. */
    $later(fn: () => void, ms: number): () => void
    $every(fn: () => void, ms: number): () => void
  }
}

const HOOKS: HookName[] = [
  'onLaunch',
  'onLoad',
  'onShow',
  'onReady',
  'onHide',
  'onUnload',
  'onPullDownRefresh',
  'onBackPress',
  'onNavigationBarButtonTap',
  'onTabItemTap',
  'onReachBottom',
  'onPageScroll',
]

type Some<T> = T | T[] | undefined

function listOf<T>(value: Some<T>): T[] {
  if (value === undefined) return []
  return Array.isArray(value) ? value : [value]
}

/** Makes Vue combine these options of a page and its mixins. By default, the last one would replace the others. */
export function installHooks(app: App): void {
  const strategies = app.config.optionMergeStrategies
  for (const hook of HOOKS) strategies[hook] = allOf
  strategies.events = (...sources: unknown[]) => {
    const merged: Record<string, unknown[]> = {}
    for (const [name, fn] of sources.flatMap((source) => Object.entries(source ?? {}))) {
      merged[name] = allOf(merged[name], fn)
    }
    return merged
  }
  Object.assign(app.config.globalProperties, { $later: later, $every: every })
}

function allOf(...functions: unknown[]): unknown[] {
  return functions.flat().filter(Boolean)
}

export function hasHook(vm: ComponentPublicInstance | undefined, name: HookName): boolean {
  return listOf(vm?.$options[name]).length > 0
}

/** Calls a hook and returns the results. Errors are only logged, so that a faulty page can't block the stack. */
export function callHook(
  vm: ComponentPublicInstance | undefined,
  name: HookName,
  ...values: unknown[]
): unknown[] {
  if (!vm) return []
  return listOf(vm.$options[name] as Some<Listener>).map((hook) => {
    try {
      return hook.apply(vm, values)
    } catch (error) {
      console.error(`${name} failed`, error)
    }
  })
}

/** Passes events from a page that this component has opened to its `answers`. */
export function hearAnswers(vm: ComponentPublicInstance | undefined, line: EventChannel | undefined): void {
  for (const [name, fn] of Object.entries(vm?.$options.answers ?? {})) line?.on(name, fn.bind(vm))
}

/** Adds the component's listeners to the global bus. Returns the function that removes them. */
export function listenFor(vm: ComponentPublicInstance): () => void {
  const lists: Record<string, Some<Listener>> = vm.$options.events ?? {}
  const ends = Object.entries(lists).flatMap(([name, list]) =>
    listOf(list).map((fn) => untypedEvents.on(name, fn.bind(vm))),
  )
  return () => ends.forEach((end) => end())
}

const timers = new WeakMap<ComponentPublicInstance, Set<() => void>>()

// Timers that a page starts after it was closed, as after a late reply, never run.
function later(this: ComponentPublicInstance, fn: () => void, ms: number): () => void {
  if (this.$.isUnmounted) return () => {}
  const timer = clock.setTimeout(() => {
    forget()
    fn()
  }, ms)
  const forget = endWith(this, () => clock.clearTimeout(timer))
  return forget
}

function every(this: ComponentPublicInstance, fn: () => void, ms: number): () => void {
  if (this.$.isUnmounted) return () => {}
  const timer = clock.setInterval(fn, ms)
  return endWith(this, () => clock.clearInterval(timer))
}

/** Calls `stop` once: either by the returned function, or when the component is unmounted. */
function endWith(vm: ComponentPublicInstance, stop: () => void): () => void {
  const running = timers.get(vm) ?? watchOver(vm)
  const end = () => {
    if (running.delete(end)) stop()
  }
  running.add(end)
  return end
}

function watchOver(vm: ComponentPublicInstance): Set<() => void> {
  const running = new Set<() => void>()
  timers.set(vm, running)
  onUnmounted(() => running.forEach((end) => end()), vm.$)
  return running
}
