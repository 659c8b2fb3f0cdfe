import { gzipSync } from 'node:zlib'
import { preview } from 'vite'
import { launchBrowser } from '../browser.ts'
import { schoolService } from '../../service/index.ts'
import type { Figure } from './figure.ts'

const KILOBYTE = 1024

/** Runs in the page: notes what has been loaded when the first module can be tapped. */
function watchFirstScreen() {
  new MutationObserver((_, observer) => {
    if (!document.querySelector('[aria-label="常用功能"] button')) return
    observer.disconnect()
    const files = performance.getEntriesByType('resource').map(({ name }) => name)
    Object.assign(window, { needed: files.filter((name) => /\.(js|css)$/.test(name)) })
  }).observe(document, { childList: true, subtree: true })
}

/** What a phone loads before the home page can be used. */
export default async function firstScreen(): Promise<Figure[]> {
  const app = await preview({
    configFile: false,
    base: './',
    logLevel: 'silent',
    plugins: [schoolService()],
    preview: { host: '127.0.0.1', port: 0 },
  })
  const browser = await launchBrowser()
  try {
    const page = await browser.newPage()
    await page.addInitScript(watchFirstScreen)
    await page.goto(app.resolvedUrls?.local[0] ?? '')
    const needed = await page.waitForFunction(() => (window as { needed?: string[] }).needed)
    const files = (await needed.jsonValue()) ?? []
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
  } finally {
    await browser.close()
    await app.close()
  }
}
