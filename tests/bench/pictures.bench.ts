import { chromium } from 'playwright-core'
import { createServer } from 'vite'
import { findChromium } from '../../scripts/chromium.mjs'
import type { Figure } from './figure.ts'

const FAR_DOWN = 6000

/** How many pictures of the gallery's long list are asked for, and how many of them can be seen. */
function countPictures(): { asked: number; seen: number } {
  const boxes = [...document.querySelectorAll('.list > *')]
  const { top, bottom } = document.querySelector('.scroller')!.getBoundingClientRect()
  const isSeen = (box: Element) => {
    const place = box.getBoundingClientRect()
    return place.bottom > top && place.top < bottom
  }
  return { asked: boxes.filter((box) => box.querySelector('img')).length, seen: boxes.filter(isSeen).length }
}

/** A list of 500 pictures asks for those in sight and at most one more, also after a long way down. */
export default async function pictures(): Promise<Figure[]> {
  const server = await createServer({ logLevel: 'silent', server: { host: '127.0.0.1', port: 0 } })
  await server.listen()
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const page = await browser.newPage({ viewport: { width: 390, height: 844 } })
    await page.goto(`${server.resolvedUrls?.local[0]}#/gallery?show=image`)
    await page.locator('.list').waitFor()
    await page.locator('.scroller').evaluate((scroller, top) => scroller.scrollTo(0, top), FAR_DOWN)
    await page.locator('.list img').first().waitFor()
    const { asked, seen } = await page.evaluate(countPictures)
    return [
      { what: `Pictures asked for, of 500 with ${seen} in sight`, value: asked, unit: '', budget: seen + 1 },
    ]
  } finally {
    await browser.close()
    await server.close()
  }
}
