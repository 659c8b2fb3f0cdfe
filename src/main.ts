import { createApp } from 'vue'
import App from './App.vue'
import { appConfig, routeTable } from './config/routes'
import { longpress } from './kit/longpress'
import { installLibrary, pageMixin } from './lib/install'
import HomePage from './pages/index/index.vue'
import { clock } from './runtime/clock'
import { device } from './runtime/device'
import { files } from './runtime/files'
import { ahead, fetchAhead } from './runtime/late'
import { installPages } from './runtime/pages'
import { permissions } from './runtime/permissions'
import { loadScreen, loadUnwritten, preload } from './screens'
import { restore } from './store'
import './theme.css'

/** On a slow network the home page gets its news first. */
const LIBRARY_TIME = 500
const FIRST_SCREEN_TIME = 5000

const routes = import.meta.env.DEV ? [...routeTable, { path: 'gallery', titleText: 'Gallery' }] : routeTable

/** The helpers of all screens; the home page brings along those that it names. */
const loadLibrary = () => import('./lib')

function load(route: string): ReturnType<typeof loadScreen> {
  if (route === appConfig.entryPagePath) return Promise.resolve({ default: HomePage })
  const screen = loadScreen(route)
  return screen && Promise.all([screen, loadLibrary()]).then(([module]) => module)
}

async function start(): Promise<void> {
  void files.ready().catch(() => undefined)
  // What is asked at once, from the first screen on, has to be known by then.
  await Promise.all([restore(), device.ready(), permissions.refresh()])
  const app = createApp(App)
  installLibrary(app)
  installPages(app, {
    routes,
    tabs: appConfig.tabBar.list,
    title: appConfig.navigationBar.titleText,
    load,
    fallback: loadUnwritten,
    pageMixins: [pageMixin],
    preload,
  })
  app.directive('longpress', longpress)
  app.mount('#app')
  ahead(loadLibrary)
  clock.setTimeout(() => void loadLibrary().catch(() => undefined), LIBRARY_TIME)
  // The parts that the first screen did without come before a dead spot does.
  clock.setTimeout(() => void fetchAhead(), FIRST_SCREEN_TIME)
}

// Not awaited here: a part that start-up loads on demand may itself need this file to be through.
void start()
