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

/** What the host shows of a page. */
export interface Page extends PageRecord {
  readonly definition: PageRoute
  query: string
  /** The page's end of the line to its opener. */
  readonly channel: EventChannel
  /** The last that the opener sent under each name, for a reload. */
  readonly handed: Map<string, Message>
  openedAt: number
  /** Absent for a page from before a reload that nobody has gone back to yet. */
  component?: Component
  buttons: BarButton[]
  refreshing: boolean
  /** To the page above it, from before a reload: what that one answers waits here for the component. */
  lineAbove?: EventChannel
  /** Its component is made and `onLoad` has run. */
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
  /** The opener sent something that a reload should find again. */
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

/** A function or a component can't lie in the browser's history, and would spoil the rest. */
function canKeep(message: Message): boolean {
  try {
    structuredClone(message)
    return true
  } catch {
    return false
  }
}

export const pageKey: InjectionKey<Page> = Symbol('page')

/** Makes a screen's component a page: the life cycle, the shared page mixins, then its own options. */
export function asPage(
  screen: Component,
  pageMixins: ComponentOptionsMixin[],
  onLoaded: (page: Page) => void,
): Component {
  let own: ComponentOptionsMixin[] = 'mixins' in screen ? (screen.mixins ?? []) : []
  const shared = [lifeCycle(onLoaded), ...pageMixins]
  // An accessor, since a hot update copies the new options over these and would drop what is shared.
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
    // After every mixin's `created`, so that onLoad finds the page complete; before the first rendering.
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
