/*
 * Gives tests a running App on a detached element, with the app's own route table and library but
 * with empty pages. The store is reset before the App is created, and the returned object drives
 * the launch hooks and later ends the listening and unmounts.
 */
import { createApp, type ComponentOptions } from 'vue'
import AppComponent from '@/App.vue'
import { appConfig, routeTable } from '@/config/routes'
import '@/lib'
import { installLibrary } from '@/lib/install'
import { installPages } from '@/runtime/pages'
import { callHook, listenFor } from '@/runtime/pages/hooks'
import { $uStore, defaults, storeKeys } from '@/store'
import type { App } from './app'

/** Creates the whole App without its screens, listening to global events. `methods` replace the App's own. */
export function openApp(methods: ComponentOptions['methods'] = {}) {
  // Without this, values left in the store by an earlier App would carry over into the next.
  const fresh = defaults()
  for (const key of storeKeys) $uStore(key, fresh[key])
  const host = createApp({ extends: AppComponent, methods, render: () => null })
  installLibrary(host)
  installPages(host, {
    routes: routeTable,
    tabs: appConfig.tabBar.list,
    title: '',
    load: async () => ({ default: { render: () => null } }),
  })
  const app = host.mount(document.createElement('div')) as App
  const stopListening = listenFor(app)
  return {
    app,
    hook: (name: 'onLaunch' | 'onShow' | 'onHide') =>
      callHook(app, name, { path: 'pages/index/index', query: {} }),
    close() {
      stopListening()
      host.unmount()
    },
  }
}
