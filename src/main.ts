import type { Component } from 'vue'
import App from './App.vue'
import { $base } from './config/base'
import { appConfig, pagesConfig, routeTable } from './config/routes'
import { longpress } from './kit/longpress'
import { needsSignIn } from './lib/uniapi/navigation'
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

/** In ms. On a slow network, let the home page load its news before the library. */
const LIBRARY_TIME = 500
const FIRST_SCREEN_TIME = 5000

const routes = import.meta.env.DEV ? [...routeTable, { path: 'gallery', titleText: 'Gallery' }] : routeTable

/** The other tabs are loaded in advance, but not in development, where the server would have to compile them first. */
const preload: Record<string, string[]> = import.meta.env.PROD
  ? Object.fromEntries(
      Object.entries(pagesConfig.preloadRule).map(([path, rule]) => [path, ['pages', ...rule.packages]]),
    )
  : {}

/** Loads the helpers and the index of files for all screens. The home page doesn't need them, as it imports its own. */
function loadLibrary() {
  void files.ready().catch(() => undefined)
  return import('./lib')
}
/** Loads the table of all screens. It isn't part of the first screen, since it grows with each new one. */
const loadTable = () => import('./screens')
const loadShared = () => Promise.all([loadLibrary(), loadTable()])

/** The pages behind the home page's tiles. They are tapped first, so they don't wait for the table. */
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

/** The tile or tab that was tapped in `index.html`, before the app was ready. */
function fetchTapped(): HTMLButtonElement | null {
  const tapped =
    document.querySelector<HTMLButtonElement>('.launch-home .tapped') ??
    document.querySelector<HTMLButtonElement>('.launch-tabs .chosen:not(:first-child)')
  // Load the page while the app is being created.
  if (tapped) void loadScreen(tapped.value.replace(/^\//, '')).catch(() => undefined)
  return tapped
}

/** Opens the tapped page, after the home page, which is already loaded. */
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
  // The first screen needs these immediately.
  await Promise.all([restore(), device.ready(), permissions.refresh()])
  const app = createApp(App)
  installLibrary(app)
  installPages(app, {
    routes,
    tabs: appConfig.tabBar.list,
    title: appConfig.navigationBar.titleText,
    signInFor: (route) => (needsSignIn(route) ? $base.login.slice(1) : ''),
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
  // Load the parts that the first screen didn't need, in case the network is lost later.
  clock.setTimeout(() => void fetchAhead(), FIRST_SCREEN_TIME)
}

// Don't wait for it: parts that are loaded on demand may import this file, which then has to be finished.
void start()
