import { gzipSync } from 'node:zlib'
import type { Browser } from 'playwright-core'
import { phonePage } from '../browser.ts'
import { EMPTY_PAGE, KILOBYTE, onBuiltApp } from './built.ts'
import { median, type Figure } from './figure.ts'

const ROUNDS = 15
const SLOWDOWN = 4

/** Runs in the page. Notes which files have been loaded when the first tile of the home page can be tapped. */
function watchFirstScreen() {
  new MutationObserver((_, observer) => {
    if (!document.querySelector('[aria-label="常用功能"] button')) return
    observer.disconnect()
    const files = performance.getEntriesByType('resource').map(({ name }) => name)
    Object.assign(window, { needed: files.filter((name) => /\.(js|css)$/.test(name)) })
  }).observe(document, { childList: true, subtree: true })
}

interface Times {
  /** the first frame with text: the tabs, which are part of index.html */
  firstText: number
  /** the first frame in which the home page can be used */
  homePage: number
}

/** Runs in the page. Notes when these frames have been drawn. */
function watchFrames() {
  const watch = (name: keyof Times, hasCome: () => boolean) => {
    new MutationObserver((_, observer) => {
      if (!hasCome()) return
      observer.disconnect()
      requestAnimationFrame(() => setTimeout(() => Object.assign(window, { [name]: performance.now() })))
    }).observe(document, { childList: true, subtree: true })
  }
  watch('firstText', () => Boolean(document.querySelector('p, .launch-tabs button, [role=tab]')))
  watch('homePage', () => Boolean(document.querySelector('p, [aria-label="常用功能"] button')))
}

async function sizes(browser: Browser, address: string): Promise<Figure[]> {
  const page = await browser.newPage()
  await page.addInitScript(watchFirstScreen)
  await page.goto(address)
  const needed = await page.waitForFunction(() => (window as { needed?: string[] }).needed)
  const files = (await needed.jsonValue()) ?? []
  await page.close()
  const sizeOf = async (name: string) => gzipSync(await (await fetch(name)).arrayBuffer()).length / KILOBYTE
  const sizes = await Promise.all(files.map(sizeOf))
  return [
    {
      what: 'Script and style of the first screen, compressed',
      value: sizes.reduce((sum, size) => sum + size, 0),
      unit: 'KB',
      budget: 117,
    },
    {
      what: '… and the page itself, with the styles of what it shows at once',
      value: await sizeOf(address),
      unit: 'KB',
    },
    { what: '… in how many files', value: files.length, unit: '' },
  ]
}

/** Measures a start on a slow phone with an empty cache. */
async function startTimes(browser: Browser, address: string): Promise<Times> {
  const page = await phonePage(browser)
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })
  await page.addInitScript(watchFrames)
  await page.goto(address, { waitUntil: 'commit' })
  const seen = await page.waitForFunction(() => {
    const { firstText, homePage } = window as Partial<Times>
    return firstText && homePage ? { firstText, homePage } : undefined
  })
  const times = (await seen.jsonValue()) as Times
  await page.context().close()
  return times
}

/** Compares the app's start with that of an empty page. They take turns, so that a busy machine slows both equally. */
async function times(browser: Browser, address: string): Promise<Figure[]> {
  const empty: Times[] = []
  const app: Times[] = []
  for (let round = 0; round < ROUNDS; round += 1) {
    empty.push(await startTimes(browser, address + EMPTY_PAGE))
    app.push(await startTimes(browser, address))
  }
  const against = (name: keyof Times) => median(app.map((times, round) => times[name] / empty[round][name]))
  return [
    {
      what: `An empty page, with the CPU ${SLOWDOWN} times slower`,
      value: median(empty.map(({ firstText }) => firstText)),
      unit: 'ms',
    },
    { what: '… the first text against it', value: against('firstText'), unit: 'times', budget: 2.5 },
    { what: '… the home page against it', value: against('homePage'), unit: 'times', budget: 4.5 },
  ]
}

/** What a phone loads before the home page can be used, and how long that takes. */
export default function firstScreen(): Promise<Figure[]> {
  return onBuiltApp(async (browser, address) => [
    ...(await sizes(browser, address)),
    ...(await times(browser, address)),
  ])
}
