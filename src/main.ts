import { createApp } from 'vue'
import App from './App.vue'
import { appConfig, routeTable } from './config/routes'
import { loadScreen, loadUnwritten, preload } from './config/screens'
import { installLibrary, pageMixin } from './lib/install'
import { installPages } from './runtime/pages'
import { restore } from './store'
import './theme.css'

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
