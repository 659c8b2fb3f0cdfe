import { chromium, type Browser, type BrowserContextOptions } from 'playwright-core'
import { findChromium } from '../scripts/chromium.mjs'

export const PHONE = {
  viewport: { width: 390, height: 844 },
  deviceScaleFactor: 2,
  // Without this permission, the app would first show a reminder to allow notifications.
  permissions: ['notifications'],
}
/** A simulated microphone that beeps. The browser allows it without asking, as the headless one can't ask. */
const MICROPHONE = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream']

/** Starts the browser for the journeys and the benchmarks. */
export function launchBrowser() {
  return chromium.launch({ executablePath: findChromium(), args: MICROPHONE })
}

/** An empty page of a phone's size, with its own storage. */
export async function phonePage(browser: Browser, options: BrowserContextOptions = {}) {
  const context = await browser.newContext({ ...PHONE, ...options })
  await context.addInitScript(allowNotifications)
  await context.addInitScript(markMoves)
  await context.addInitScript(tapElsewhere)
  return context.newPage()
}

/** Runs in the page. Marks the browser's history as long as the app is going back in it. */
function markMoves() {
  const go = history.go.bind(history)
  history.go = (delta) => {
    Object.assign(history, { isMoving: true })
    go(delta)
  }
  addEventListener('popstate', () => Object.assign(history, { isMoving: false }))
}

/**
 * Runs in the page. Playwright clicks on what has just appeared before anybody could read it, which the app ignores as a
 * double tap. So a tap elsewhere precedes each of its clicks. `locator.tap()` isn't changed.
 */
function tapElsewhere() {
  const elsewhere = { detail: 1, clientX: -100 }
  const precede = ({ pointerType }: PointerEvent) =>
    pointerType === 'mouse' &&
    ['pointerdown', 'click'].map((type) => document.body.dispatchEvent(new PointerEvent(type, elsewhere)))
  addEventListener('pointerdown', precede, true)
}

/**
 * Runs in the page. Makes the headless browser report that notifications are allowed: it says "denied" even if they
 * are.
 */
export function allowNotifications() {
  if ('Notification' in window) Object.defineProperty(Notification, 'permission', { value: 'granted' })
}
