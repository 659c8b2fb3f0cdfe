import { chromium } from 'playwright-core'
import { createServer } from 'vite'
import { findChromium } from '../../scripts/chromium.mjs'
import { median, type Figure } from './figure.ts'

const TAPS = 9
const AT_ONCE = 100

declare global {
  interface Window {
    players: HTMLAudioElement[]
  }
}

function countPlayers() {
  window.players = []
  window.Audio = class extends Audio {
    constructor(src?: string) {
      super(src)
      window.players.push(this)
    }
  }
}

/** The time from the tap on a bubble until its sound is heard. */
function tapBubble(index: number): Promise<number> {
  const start = performance.now()
  document.querySelectorAll<HTMLElement>('.chat > *')[index].click()
  return new Promise((resolve) => {
    const look = () => {
      const isHeard = window.players.some(({ paused, currentTime }) => !paused && currentTime > 0)
      if (isHeard) resolve(performance.now() - start)
      else setTimeout(look)
    }
    // The sound before is silenced by then.
    setTimeout(look)
  })
}

/** Voice messages in a chat cost no player each, and one still starts at a tap. */
export default async function voices(): Promise<Figure[]> {
  const server = await createServer({ logLevel: 'silent', server: { host: '127.0.0.1', port: 0 } })
  await server.listen()
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const page = await browser.newPage({ viewport: { width: 390, height: 844 } })
    await page.addInitScript(countPlayers)
    await page.goto(`${server.resolvedUrls?.local[0]}#/gallery`)
    const entry = page.getByRole('button', { name: 'voices' })
    await entry.waitFor()
    // The app keeps one for its own sounds.
    const before = await page.evaluate(() => window.players.length)
    await entry.dispatchEvent('click')
    await page.locator('.chat').waitFor()
    const bubbles = await page.locator('.chat > *').count()
    const made = (await page.evaluate(() => window.players.length)) - before
    const times: number[] = []
    for (let tap = 0; tap < TAPS; tap++) times.push(await page.evaluate(tapBubble, tap))
    return [
      { what: `Players made for ${bubbles} voice messages`, value: made, unit: '', budget: 0 },
      {
        what: 'From a tap on a voice message to its sound',
        value: median(times),
        unit: 'ms',
        budget: AT_ONCE,
      },
    ]
  } finally {
    await browser.close()
    await server.close()
  }
}
