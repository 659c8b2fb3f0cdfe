import { chromium, type Page } from 'playwright-core'
import { createServer } from 'vite'
import { findChromium } from '../../scripts/chromium.mjs'
import type { Figure } from './figure.ts'

/** Measures on a phone's page, which is still empty; the development server serves the app at `address`. */
export async function onPhone(
  measure: (page: Page, address: string) => Promise<Figure[]>,
): Promise<Figure[]> {
  const server = await createServer({ logLevel: 'silent', server: { host: '127.0.0.1', port: 0 } })
  await server.listen()
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const page = await browser.newPage({
      viewport: { width: 390, height: 844 },
      deviceScaleFactor: 2,
      permissions: ['notifications'],
    })
    return await measure(page, server.resolvedUrls?.local[0] ?? '')
  } finally {
    await browser.close()
    await server.close()
  }
}
