import type { Component } from 'vue'
import App from './App.vue'
import { appConfig, pagesConfig, routeTable } from './config/routes'
import { longpress } from './kit/longpress'
import { installLibrary, pageMixin } from './lib/install'
import { createApp } from './libraries'
import HomePage from './pages/index/index.vue'
import { clock } from './runtime/clock'
import { device } from './runtime/device'
import { files } from './runtime/files'
import { ahead, fetchAhead } from './runtime/late'
import { installPages, pages } from './runtime/pages'
import { permissions } from './runtime/permissions'
import { restore, restorePeople } from './store'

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

/** Behind the tiles of the home page, which are tapped first: they don't wait for the table. */
const nearest = import.meta.glob<{ default: Component }>([
  '/src/pages_index/{classroom,leave}/index.vue',
  '/src/pages_index/homework/homework.vue',
  '/src/pages_index/smartCampus/smartCampus.vue',
])

async function loadScreen(route: string) {
  const near = nearest[`/src/${route}.vue`]
  const [screen] = await Promise.all([
    near ? near() : loadTable().then((table) => table.loadScreen(route)),
    loadLibrary(),
  ])
  return screen
}

async function load(route: string) {
  if (route === appConfig.entryPagePath) return { default: HomePage }
  const [screen] = await Promise.all([loadScreen(route), restorePeople()])
  return screen
}

/** What was tapped in `index.html` so far: a tile of the home page or another tab. */
function fetchTapped(): HTMLButtonElement | null {
  const tapped =
    document.querySelector<HTMLButtonElement>('.launch-home .tapped') ??
    document.querySelector<HTMLButtonElement>('.launch-tabs .chosen:not(:first-child)')
  // Its files come while the app is being made.
  if (tapped) void loadScreen(tapped.value.replace(/^\//, '')).catch(() => undefined)
  return tapped
}

/** The home page comes first: it is here, and the others have to be fetched. */
function openTapped({ value, textContent: name, parentElement }: HTMLButtonElement): void {
  if (parentElement?.matches('.launch-tabs'))
    return void pages.switchTab({ url: `/${value}` }).catch(() => undefined)
  const tiles = document.querySelectorAll<HTMLButtonElement>('.home-tiles button')
  Array.from(tiles)
    .find(({ textContent }) => textContent === name)
    ?.click()
}

async function start(): Promise<void> {
  fetchTapped()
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
  const tapped = fetchTapped()
  app.mount('#app')
  if (tapped) clock.setTimeout(() => openTapped(tapped), 0)
  ahead(loadShared)
  clock.setTimeout(() => void loadShared().catch(() => undefined), LIBRARY_TIME)
  // Fetch the parts that the first screen did without, in case the network is lost later.
  clock.setTimeout(() => void fetchAhead(), FIRST_SCREEN_TIME)
}

// Not awaited here: a part that start-up loads on demand may itself need this file to be through.
void start()
