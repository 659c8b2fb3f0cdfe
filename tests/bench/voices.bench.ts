import { onPhone } from './app.ts'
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

/** Runs in the page. Taps a voice message, and returns the time until its sound plays. */
function tapBubble(index: number): Promise<number> {
  const start = performance.now()
  document.querySelectorAll<HTMLElement>('.chat > *')[index].click()
  return new Promise((resolve) => {
    const look = () => {
      const isHeard = window.players.some(({ paused, currentTime }) => !paused && currentTime > 0)
      if (isHeard) resolve(performance.now() - start)
      else setTimeout(look)
    }
    // Looks a moment later, when the previous sound has been stopped.
    setTimeout(look)
  })
}

/** Voice messages in a chat don't each create an audio player, and still start at a tap. */
export default function voices(): Promise<Figure[]> {
  return onPhone(async (page, address) => {
    await page.addInitScript(countPlayers)
    await page.goto(`${address}#/gallery`)
    const entry = page.getByRole('button', { name: 'voices' })
    await entry.waitFor()
    // The app itself has one player for its own sounds, which doesn't count.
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
  })
}
