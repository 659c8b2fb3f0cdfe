/*
 * Plays films in a real browser and watches the video elements themselves, as only their clock and
 * their paused state tell whether something really runs. The first test follows one film through
 * loading, seeking, full screen and leaving the page. The second swipes through a round of
 * pictures and films in both directions.
 */
import { expect } from 'vitest'
import type { Page } from 'playwright-core'
import { galleryJourney } from '../journey.ts'

const film = (page: Page, title: string) => page.getByLabel(title, { exact: true })

/** Waits until the film is playing and has passed that second. */
async function playsFrom(page: Page, title: string, second: number) {
  const video = await film(page, title).elementHandle()
  await page.waitForFunction(
    ([video, second]) =>
      video instanceof HTMLVideoElement && !video.paused && video.currentTime > Number(second),
    [video, second],
  )
}
/**
 * A film that has never played counts as paused too, so this only proves something after
 * playsFrom.
 */
async function rests(page: Page, title: string) {
  const video = await film(page, title).elementHandle()
  await page.waitForFunction((video) => video instanceof HTMLVideoElement && video.paused, video)
}

galleryJourney(
  'a film loads when it plays, goes where it is sent, and stops out of sight',
  async ({ phone }) => {
    const { page } = phone
    const loaded: string[] = []
    // Listens before the page opens, so that a request made too early would be noticed.
    page.on('request', (request) => {
      if (request.url().endsWith('sun.mp4?v=1')) loaded.push(request.url())
    })
    phone.expectTrouble(/nowhere|404/)
    await phone.open('/gallery?show=video')
    // Videos without a poster load their beginning to show a picture. Waits until one has done so.
    await page.locator('video[poster^="data:image/png"]').first().waitFor()
    expect(loaded).toEqual([])

    await phone.tap('play')
    await playsFrom(page, '影子的一天', 0.2)
    expect(loaded).not.toEqual([])
    await phone.tap('seek 6')
    await playsFrom(page, '影子的一天', 6)

    // Playing another film with a double tap stops the first.
    const other = film(page, '三角形')
    await other.scrollIntoViewIfNeeded()
    await other.dblclick()
    await playsFrom(page, '三角形', 0.2)
    await rests(page, '影子的一天')

    await phone.tap('full screen')
    await phone.sees(/"fullScreen":true/)
    // Leaves full screen without the player's own controls, and the page must still learn of it.
    await page.evaluate(() => document.exitFullscreen())
    await phone.sees(/"fullScreen":false/)

    await phone.tap('play')
    // Playing goes on behind the sixth second, where the film was stopped, and not from the
    // beginning.
    await playsFrom(page, '影子的一天', 6)
    await phone.tap('another page')
    await rests(page, '影子的一天')
  },
)

galleryJourney('pictures and films go round, and a film starts again on the way back', async ({ phone }) => {
  const { page } = phone
  const filmPlays = () =>
    page.waitForFunction(() => {
      // Gives null while there is no video, so the wait simply goes on.
      const video = document.querySelector<HTMLVideoElement>('.whole video')
      return video && !video.paused && video.currentTime > 0.2
    })
  const shows = async (name: string, place: string) => {
    await page.locator('.whole').getByRole('img', { name: place }).waitFor()
    // The slide may rest for some frames before it moves into the middle.
    const title = await page.getByText(`放大：${name}`).elementHandle()
    await page.waitForFunction((element) => {
      const { left, right } = element!.getBoundingClientRect()
      // The title is in the middle when its two margins are equal: on a screen of 390 px, from 150
      // to 240, as 150 + 240 = 390. The place alone, such as "3/4", could change before the slide
      // has arrived.
      return Math.abs(left + right - innerWidth) < 2
    }, title)
  }
  await phone.open('/gallery?show=video-swiper')
  await phone.tap('Open')
  await shows('单摆', '3/4')
  await phone.drag('放大：单摆', { x: -150 })
  await shows('校园秋景', '4/4')
  // From the last slide, another swipe to the left leads to the first, and the next one to the
  // right leads back.
  await phone.drag('放大：校园秋景', { x: -150 })
  await shows('校园春景', '1/4')
  await phone.drag('放大：校园春景', { x: 150 })
  await shows('校园秋景', '4/4')
  await phone.drag('放大：校园秋景', { x: 150 })
  await filmPlays()
  await phone.drag('放大：单摆', { x: -150 })
  await shows('校园秋景', '4/4')
  // The film was left while it played. It has to start without a tap each time it returns.
  await phone.drag('放大：校园秋景', { x: 150 })
  await filmPlays()
  // A mouse drags the video itself, too.
  await page.mouse.move(300, 300)
  await page.mouse.down()
  await page.mouse.move(100, 300, { steps: 5 })
  await page.mouse.up()
  await shows('校园秋景', '4/4')
})
