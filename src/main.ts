import { createApp } from 'vue'
import App from './App.vue'
import { appConfig, routeTable } from './config/routes'
import { loadScreen, loadUnwritten, preload } from './config/screens'
import { installLibrary, pageMixin } from './lib/install'
import { installPages } from './runtime/pages'
import { restore } from './store'
import './theme.css'

async function start(): Promise<void> {
  await restore()
  const app = createApp(App)
  installLibrary(app)
  installPages(app, {
    routes: routeTable,
    tabs: appConfig.tabBar.list,
    title: appConfig.navigationBar.titleText,
    load: loadScreen,
    fallback: loadUnwritten,
    pageMixins: [pageMixin],
    preload,
  })
  app.mount('#app')
}

// Not awaited here: a part that start-up loads on demand may itself need this file to be through.
void start()
