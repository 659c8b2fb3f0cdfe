import { chromium, type Browser, type BrowserContextOptions } from 'playwright-core'
import { findChromium } from '../scripts/chromium.mjs'

export const PHONE = {
  viewport: { width: 390, height: 844 },
  deviceScaleFactor: 2,
  // Without them the app's first words would be a reminder.
  permissions: ['notifications'],
}
/** A microphone that beeps, and nobody to ask for it: the headless shell has no prompt. */
const MICROPHONE = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream']

/** The browser of the journeys and the benchmarks. */
export function launchBrowser() {
  return chromium.launch({ executablePath: findChromium(), args: MICROPHONE })
}

/** An empty page of a phone's size, with a storage of its own. */
export async function phonePage(browser: Browser, options: BrowserContextOptions = {}) {
  const context = await browser.newContext({ ...PHONE, ...options })
  await context.addInitScript(allowNotifications)
  return context.newPage()
}

/** Runs in the page. The headless shell says "denied" here even where the permission is granted. */
export function allowNotifications() {
  if ('Notification' in window) Object.defineProperty(Notification, 'permission', { value: 'granted' })
}
