import { gzipSync } from 'node:zlib'
import { chromium } from 'playwright-core'
import { preview } from 'vite'
import { findChromium } from '../../scripts/chromium.mjs'
import { schoolService } from '../../service/index.ts'
import type { Figure } from './figure.ts'

const KILOBYTE = 1024

/** What a phone loads before the home page can be used. */
export default async function firstScreen(): Promise<Figure[]> {
  const app = await preview({
    configFile: false,
    base: './',
    logLevel: 'silent',
    plugins: [schoolService()],
    preview: { host: '127.0.0.1', port: 0 },
  })
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const page = await browser.newPage()
    const loaded: Promise<Buffer>[] = []
    page.on('response', (response) => {
      if (!/\.(js|css)$/.test(new URL(response.url()).pathname)) return
      // What is still on its way at the end goes with the browser.
      loaded.push(response.body().catch(() => Buffer.alloc(0)))
    })
    await page.goto(app.resolvedUrls?.local[0] ?? '')
    await page.getByRole('button', { name: '校务平台' }).waitFor()
    const bodies = await Promise.all([...loaded])
    const size = bodies.reduce((sum, body) => sum + gzipSync(body).length, 0)
    return [
      {
        what: 'Script and style of the first screen, compressed',
        value: size / KILOBYTE,
        unit: 'KB',
        budget: 120,
      },
      { what: '… in how many files', value: bodies.length, unit: '' },
    ]
  } finally {
    await browser.close()
    await app.close()
  }
}
