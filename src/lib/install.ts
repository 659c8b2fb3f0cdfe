import { defineComponent, type App } from 'vue'
import { $base } from '@/config/base'
import { $uStore, state, storeKeys, type StoreState } from '@/store'
import { $native } from './native'
import { shared } from './shared'
import { SocketClient } from './socket'

type Shared = typeof shared

const { completeData, refreshList, reloadList, validateForm } = shared

declare module 'vue' {
  interface ComponentCustomProperties extends Readonly<StoreState>, Readonly<Shared> {
    /** Available everywhere except on the home page, which is loaded earlier. */
    readonly $fn: typeof globalThis.$fn
    readonly $base: typeof $base
    readonly $native: typeof $native
    readonly $socket: SocketClient
    /** Caption of a form's submit button. Pages only. */
    btnText: string
    /** Whether a form's request is running, or has succeeded and the page is about to close. Pages only. */
    isSending: boolean
    /** Style of a form's inputs. Pages only. */
    inputstyle: string
    /** The state of a page's record; empty once it is loaded. Pages only. */
    recordState: '' | 'loading' | 'failed' | 'missing'
    /** Whether the first data has arrived, to tell loading from empty. Pages only. */
    inited: boolean
  }
}

/**
 * Adds the shared properties as getters on `globalProperties`, not as a mixin: in a list with thousands of cells, each
 * would have forty computed values. They are still reactive, and a component's own member takes precedence.
 */
export function installLibrary(app: App): void {
  const properties = app.config.globalProperties
  for (const key of storeKeys) {
    Object.defineProperty(properties, key, { get: () => state[key], enumerable: true })
  }
  Object.defineProperties(properties, Object.getOwnPropertyDescriptors(shared))
  Object.defineProperty(properties, '$fn', { get: () => globalThis.$fn, enumerable: true })
  Object.assign(properties, { $base, $native, $socket: new SocketClient($base.socketUrl) })
  app.config.warnHandler = warnOfKeyLists
}

/** Shows this one warning of Vue, which points to a mistake in a screen's code. */
function warnOfKeyLists(text: string, component: { $options: { __file?: string } } | null): void {
  if (!text.includes('enumerating keys on a component instance')) return
  console.warn(`警告源文件：${component?.$options.__file || 'unknown'}`)
}

/** The properties that all pages have. A page's own member takes precedence. */
export const pageMixin = defineComponent({
  data: () => ({
    btnText: '提交',
    isSending: false,
    inputstyle: 'border-bottom: 1px solid;padding-bottom:5px;',
    inited: false,
    recordState: '' as const,
  }),

  /** Methods bound to the page, so that templates can use them as listeners: `@search="reloadList"`. */
  methods: { completeData, refreshList, reloadList, validateForm },

  events: {
    /** After an outage, refresh lists that depend on the service's notices. */
    'notices-missed'() {
      if (this.$options.events?.['server-message']) this.refreshList()
    },
  },

  onShow() {
    $uStore('vuex_device.lastroute', state.vuex_device.route)
    $uStore('vuex_device.route', this.$page.fullPath)
  },
})
