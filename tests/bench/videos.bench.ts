import { onPhone } from './app.ts'
import type { Figure } from './figure.ts'

/** The film in the gallery that has a poster. */
const FILM = 'sun.mp4?v=1'

/** A video with a poster isn't loaded before it is played. */
export default function videos(): Promise<Figure[]> {
  return onPhone(async (page, address) => {
    let asked = 0
    page.on('request', (request) => {
      if (request.url().endsWith(FILM)) asked++
    })
    await page.goto(`${address}#/gallery?show=video`)
    // Videos without a poster load their beginning to show a picture: waits until the first one does.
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
  })
}
