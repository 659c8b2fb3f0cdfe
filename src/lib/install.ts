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
    /** Everywhere but on the home page, which is there before it. */
    readonly $fn: typeof globalThis.$fn
    readonly $base: typeof $base
    readonly $native: typeof $native
    readonly $socket: SocketClient
    /** Caption of a form's submit button. Pages only. */
    btnText: string
    /** A form's request is running, or has succeeded and the page is closing. Pages only. */
    isSending: boolean
    /** Style of a form's inputs. Pages only. */
    inputstyle: string
    /** Of an editor whose stored record isn't there yet; empty when it is. Pages only. */
    recordState: '' | 'loading' | 'failed'
    /** Set once the first data came: tells a page that loads from an empty one. Pages only. */
    inited: boolean
  }
}

/**
 * Getters on the global properties and no global mixin: a list of thousands of cells must not carry forty
 * computed values in each of them. They stay reactive, and a component's own member wins.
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

/** The only framework warning that points to a fault in a screen's code. */
function warnOfKeyLists(text: string, component: { $options: { __file?: string } } | null): void {
  if (!text.includes('enumerating keys on a component instance')) return
  console.warn(`警告源文件：${component?.$options.__file || 'unknown'}`)
}

/** What pages have besides: a field of the same name in the page wins. */
export const pageMixin = defineComponent({
  data: () => ({
    btnText: '提交',
    isSending: false,
    inputstyle: 'border-bottom: 1px solid;padding-bottom:5px;',
    inited: false,
    recordState: '' as const,
  }),

  /** Bound to the page, so that a template can name them as listeners: `@search="reloadList"`. */
  methods: { completeData, refreshList, reloadList, validateForm },

  events: {
    /** A list that follows the service's notices may be outdated. */
    'notices-missed'() {
      if (this.$options.events?.['server-message']) this.refreshList()
    },
  },

  onShow() {
    $uStore('vuex_device.lastroute', state.vuex_device.route)
    $uStore('vuex_device.route', this.$page.fullPath)
  },
})
