import { createApp, type ComponentOptions } from 'vue'
import AppComponent from '@/App.vue'
import { appConfig, routeTable } from '@/config/routes'
import '@/lib'
import { installLibrary } from '@/lib/install'
import { installPages } from '@/runtime/pages'
import { callHook, listenFor } from '@/runtime/pages/hooks'
import { $uStore, defaults, storeKeys } from '@/store'
import type { App } from './app'

/**
 * The whole App without its screens. Operations given here take the place of the real ones; it hears the global
 * events as after a launch.
 */
export function openApp(methods: ComponentOptions['methods'] = {}) {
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
