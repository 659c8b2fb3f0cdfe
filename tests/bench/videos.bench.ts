import { chromium } from 'playwright-core'
import { createServer } from 'vite'
import { findChromium } from '../../scripts/chromium.mjs'
import type { Figure } from './figure.ts'

/** The gallery's film that has a poster. */
const FILM = 'sun.mp4?v=1'

/** A video that has a poster is loaded by nothing but its playing. */
export default async function videos(): Promise<Figure[]> {
  const server = await createServer({ logLevel: 'silent', server: { host: '127.0.0.1', port: 0 } })
  await server.listen()
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const page = await browser.newPage({ viewport: { width: 390, height: 844 } })
    let asked = 0
    page.on('request', (request) => {
      if (request.url().endsWith(FILM)) asked++
    })
    await page.goto(`${server.resolvedUrls?.local[0]}#/gallery?show=video`)
    // The others have loaded their beginnings by then.
    await page.locator('video[poster^="data:"]').first().waitFor()
    const before = asked
    await page
      .locator('video')
      .first()
      .evaluate((video: HTMLVideoElement) => video.play())
    if (asked === before) throw new Error('The film was never asked for')
    return [
      { what: 'Requests for a video with a poster that nobody plays', value: before, unit: '', budget: 0 },
    ]
  } finally {
    await browser.close()
    await server.close()
  }
}
