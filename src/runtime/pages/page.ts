import {
  inject,
  shallowReactive,
  type Component,
  type ComponentOptions,
  type ComponentOptionsMixin,
  type InjectionKey,
} from 'vue'
import { parseQuery } from './address'
import { copyOf, EventChannel, type Message } from './channel'
import type { SavedPage } from './history'
import { callHook, hearAnswers, listenFor } from './hooks'
import type { BarButton, PageListeners, PageRecord, PageRoute } from './types'

/** A page as the host component shows it. */
export interface Page extends PageRecord {
  readonly definition: PageRoute
  query: string
  /** The page's end of the connection to its opener. */
  readonly channel: EventChannel
  /** The last event of each name that the opener has sent, to be restored after a reload. */
  readonly handed: Map<string, Message>
  openedAt: number
  /** Missing for pages from before a reload, until the user goes back to them. */
  component?: Component
  buttons: BarButton[]
  refreshing: boolean
  /**
   * The connection to the page above, if that was open during a reload. Its events wait here for this page's component.
   */
  lineAbove?: EventChannel
  /** Whether the component exists and `onLoad` has run. */
  isLoaded: boolean
  stopListening?(): void
}

interface PageParts {
  id: number
  definition: PageRoute
  title: string
  query: string
  events?: PageListeners
  handed?: Message[]
  isTyped?: boolean
  /** Called when the opener has sent something that must survive a reload. */
  onHanded(): void
}

export function makePage(parts: PageParts): { page: Page; opener: EventChannel } {
  const { definition, query } = parts
  const handed = new Map<string, Message>()
  const [opener, channel] = EventChannel.pair((message) => {
    if (!canKeep(message)) return
    handed.set(message[0], message)
    parts.onHanded()
  })
  for (const [name, fn] of Object.entries(parts.events ?? {})) opener.on(name, fn)
  for (const message of parts.handed ?? []) {
    handed.set(message[0], message)
    channel.receive([message[0], copyOf(message[1])])
  }
  const page = shallowReactive<Page>({
    id: parts.id,
    route: definition.path,
    fullPath: fullPathOf(definition.path, query),
    options: parseQuery(query),
    title: definition.titleText ?? parts.title,
    isTyped: parts.isTyped,
    definition,
    query,
    channel,
    handed,
    openedAt: 0,
    buttons: definition.buttons ?? [],
    refreshing: false,
    isLoaded: false,
  })
  return { page, opener }
}

export function fullPathOf(route: string, query: string): string {
  return `/${route}${query && `?${query}`}`
}

export function savedFrom(page: Page): SavedPage {
  const { id, route, query, isTyped } = page
  return { id, route, query, handed: [...page.handed.values()], isTyped }
}

/** Whether the browser's history can store the data. Functions and components would make the whole entry fail. */
function canKeep(message: Message): boolean {
  try {
    structuredClone(message)
    return true
  } catch {
    return false
  }
}

export const pageKey: InjectionKey<Page> = Symbol('page')

/** Turns a screen's component into a page, with the life-cycle hooks and the mixins that all pages share. */
export function asPage(
  screen: Component,
  pageMixins: ComponentOptionsMixin[],
  onLoaded: (page: Page) => void,
): Component {
  let own: ComponentOptionsMixin[] = 'mixins' in screen ? (screen.mixins ?? []) : []
  const shared = [lifeCycle(onLoaded), ...pageMixins]
  // Defined as an accessor, since hot reloading copies the screen's new options over these and would remove the mixins.
  return Object.defineProperty({ ...screen }, 'mixins', {
    enumerable: false,
    configurable: true,
    get: () => [...shared, ...own],
    set: (mixins?: ComponentOptionsMixin[]) => (own = mixins ?? []),
  })
}

function lifeCycle(onLoaded: (page: Page) => void): ComponentOptions {
  return {
    beforeCreate() {
      const page = inject(pageKey)
      if (!page) return
      page.$vm = this
      this.$page = page
      this.eventChannel = page.channel
    },
    // Runs after every mixin's `created`, so that `onLoad` finds the page complete, but before the first rendering.
    beforeMount() {
      this.$page.stopListening?.()
      this.$page.stopListening = listenFor(this)
      callHook(this, 'onLoad', this.$page.options)
      onLoaded(this.$page)
    },
    mounted() {
      callHook(this, 'onReady')
      hearAnswers(this, this.$page.lineAbove)
    },
  }
}
