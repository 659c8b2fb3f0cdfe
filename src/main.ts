import { createApp } from 'vue'
import App from './App.vue'
import { appConfig, pagesConfig, routeTable } from './config/routes'
import { longpress } from './kit/longpress'
import { installLibrary, pageMixin } from './lib/install'
import HomePage from './pages/index/index.vue'
import { clock } from './runtime/clock'
import { device } from './runtime/device'
import { files } from './runtime/files'
import { ahead, fetchAhead } from './runtime/late'
import { installPages, pages } from './runtime/pages'
import { permissions } from './runtime/permissions'
import { restore, restorePeople } from './store'
import './theme.css'

/** On a slow network the home page gets its news first. */
const LIBRARY_TIME = 500
const FIRST_SCREEN_TIME = 5000

const routes = import.meta.env.DEV ? [...routeTable, { path: 'gallery', titleText: 'Gallery' }] : routeTable

/** The other tabs first. Not in development, where the server would have to compile each screen first. */
const preload: Record<string, string[]> = import.meta.env.PROD
  ? Object.fromEntries(
      Object.entries(pagesConfig.preloadRule).map(([path, rule]) => [path, ['pages', ...rule.packages]]),
    )
  : {}

/** The helpers of all screens; the home page brings along those that it names. */
const loadLibrary = () => import('./lib')
/** The table of screens grows with each one, so it stays out of the first screen. */
const loadTable = () => import('./screens')
const loadShared = () => Promise.all([loadLibrary(), loadTable()])

async function load(route: string) {
  if (route === appConfig.entryPagePath) return { default: HomePage }
  const [screen] = await Promise.all([
    loadTable().then(({ loadScreen }) => loadScreen(route)),
    loadLibrary(),
    restorePeople(),
  ])
  return screen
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
    pageMixins: [pageMixin],
    preload,
  })
  app.directive('longpress', longpress)
  const tapped = document.querySelector<HTMLButtonElement>('.launch-tabs .chosen')?.value
  app.mount('#app')
  // The home page comes first: it is here, and the others have to be fetched.
  if (tapped && tapped !== appConfig.entryPagePath)
    clock.setTimeout(() => void pages.switchTab({ url: `/${tapped}` }).catch(() => undefined), 0)
  // A module may be tapped at once.
  void loadTable().catch(() => undefined)
  ahead(loadShared)
  clock.setTimeout(() => void loadShared().catch(() => undefined), LIBRARY_TIME)
  // Fetch the parts that the first screen did without, in case the network is lost later.
  clock.setTimeout(() => void fetchAhead(), FIRST_SCREEN_TIME)
}

// Not awaited here: a part that start-up loads on demand may itself need this file to be through.
void start()
