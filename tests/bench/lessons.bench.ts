/*
 * Swipes through a long made-up feed of lessons, then measures how many video elements the
 * document holds and whether exactly one of them plays. The route handler builds each page of the
 * feed from one real lesson, and the number it writes into each description tells the loop which
 * slide to wait for. A swipe starts only once the next slide is there and the last move is over.
 */
import type { Route } from 'playwright-core'
import { comeBackAs, onPhone } from './app.ts'
import type { Figure } from './figure.ts'

const SWIPES = 100

/** Answers every request for a page of lessons with numbered copies of the first lesson. */
async function endlessFeed(route: Route) {
  const url = new URL(route.request().url())
  const [page, limit] = ['page', 'limit'].map((name) => Number(url.searchParams.get(name)))
  // The server is asked for its first page whatever the app wants, because a later page may have
  // no row to copy.
  url.searchParams.set('page', '1')
  const reply = await (await route.fetch({ url: url.href })).json()
  const rows = Array.from({ length: limit }, (_, index) => {
    // Numbers run on across pages: with a limit of 10, page 2 gets 11 to 20.
    const id = (page - 1) * limit + index + 1
    return { ...reply.data.rows[0], id, description: `第${id}课` }
  })
  await route.fulfill({ json: { ...reply, data: { ...reply.data, rows, total: 2 * SWIPES } } })
}

/** What the feed of lessons costs after a hundred swipes. */
export default function lessons(): Promise<Figure[]> {
  return onPhone(async (page, address) => {
    await page.route(/Course\.Lesson\/index/, endlessFeed)
    await comeBackAs(page, address, 'leader')
    await page.goto(`${address}#/pages/lesson/lesson`)
    for (let lesson = 1; lesson <= SWIPES; lesson++) {
      await page
        .locator('.swiper-slide-next')
        .getByText(`第${lesson + 1}课`)
        .waitFor()
      // Waits until the last move has ended: a swipe during it would only complete that move.
      await page.waitForFunction(() => !document.querySelector('.swiper-wrapper')?.getAnimations().length)
      await page.mouse.move(120, 500)
      await page.mouse.down()
      await page.mouse.move(120, 100, { steps: 4 })
      await page.mouse.up()
    }
    await page
      .locator('.swiper-slide-active')
      .getByText(`第${SWIPES + 1}课`)
      .waitFor()
    await page.waitForFunction(() =>
      [...document.querySelectorAll('video')].some((video) => video.currentTime > 0),
    )
    const paused = await page
      .locator('video')
      .evaluateAll((videos: HTMLVideoElement[]) => videos.map((video) => video.paused))
    // No video playing gives 1 below, and so do two, so only exactly one meets the budget of 0.
    const playing = paused.filter((isPaused) => !isPaused).length
    return [
      { what: `Video elements after ${SWIPES} swipes`, value: paused.length, unit: '', budget: 3 },
      { what: '… more or fewer than one of them playing', value: Math.abs(playing - 1), unit: '', budget: 0 },
    ]
  })
}
