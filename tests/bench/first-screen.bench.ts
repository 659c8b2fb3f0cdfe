import { gzipSync } from 'node:zlib'
import type { Browser } from 'playwright-core'
import { phonePage } from '../browser.ts'
import { EMPTY_PAGE, KILOBYTE, onBuiltApp } from './built.ts'
import { median, type Figure } from './figure.ts'

const ROUNDS = 15
const SLOWDOWN = 4

/** Runs in the page: notes what has been loaded when the first module can be tapped. */
function watchFirstScreen() {
  new MutationObserver((_, observer) => {
    if (!document.querySelector('[aria-label="常用功能"] button')) return
    observer.disconnect()
    const files = performance.getEntriesByType('resource').map(({ name }) => name)
    Object.assign(window, { needed: files.filter((name) => /\.(js|css)$/.test(name)) })
  }).observe(document, { childList: true, subtree: true })
}

/** Runs in the page: notes when the first frame with a text in it has been drawn. */
function watchFirstText() {
  new MutationObserver((_, observer) => {
    if (!document.body?.textContent?.trim()) return
    observer.disconnect()
    requestAnimationFrame(() => setTimeout(() => Object.assign(window, { firstText: performance.now() })))
  }).observe(document, { childList: true, subtree: true })
}

async function sizes(browser: Browser, address: string): Promise<Figure[]> {
  const page = await browser.newPage()
  await page.addInitScript(watchFirstScreen)
  await page.goto(address)
  const needed = await page.waitForFunction(() => (window as { needed?: string[] }).needed)
  const files = (await needed.jsonValue()) ?? []
  await page.close()
  const sizes = await Promise.all(
    files.map(async (name) => gzipSync(await (await fetch(name)).arrayBuffer()).length),
  )
  return [
    {
      what: 'Script and style of the first screen, compressed',
      value: sizes.reduce((sum, size) => sum + size, 0) / KILOBYTE,
      unit: 'KB',
      budget: 120,
    },
    { what: '… in how many files', value: files.length, unit: '' },
  ]
}

/** On a slow phone that has nothing in its cache. */
async function timeToText(browser: Browser, address: string): Promise<number> {
  const page = await phonePage(browser)
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })
  await page.addInitScript(watchFirstText)
  await page.goto(address, { waitUntil: 'commit' })
  const seen = await page.waitForFunction(() => (window as { firstText?: number }).firstText)
  const time = await seen.jsonValue()
  await page.context().close()
  return time ?? NaN
}

/** The two pages take turns, so that a busy machine slows both alike. */
async function times(browser: Browser, address: string): Promise<Figure[]> {
  const empty: number[] = []
  const app: number[] = []
  for (let round = 0; round < ROUNDS; round += 1) {
    empty.push(await timeToText(browser, address + EMPTY_PAGE))
    app.push(await timeToText(browser, address))
  }
  const ratio = median(app.map((time, round) => time / empty[round]))
  return [
    { what: `First text, with the CPU ${SLOWDOWN} times slower`, value: median(app), unit: 'ms' },
    { what: '… of an empty page', value: median(empty), unit: 'ms' },
    { what: '… the one against the other', value: ratio, unit: 'times', budget: 2.5 },
  ]
}

/** What a phone loads before the home page can be used, and how long that takes. */
export default function firstScreen(): Promise<Figure[]> {
  return onBuiltApp(async (browser, address) => [
    ...(await sizes(browser, address)),
    ...(await times(browser, address)),
  ])
}
