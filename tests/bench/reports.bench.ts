import { setTimeout as wait } from 'node:timers/promises'
import type { Route } from 'playwright-core'
import { comeBackAs, onPhone } from './app.ts'
import type { Figure } from './figure.ts'

const REPORTS = 500
/** In ms: by then, any screenshot in view would have been requested. */
const QUIET_TIME = 1000

/** Answers with 500 reports on one page, each with its own screenshot. */
function answerReports(route: Route) {
  const rows = Array.from({ length: REPORTS }, (_, id) => ({
    id,
    os: '1',
    softtype: '2',
    note: `课表打不开<img src='/uploads/image/screen/clock.svg?report=${id}'></img>`,
  }))
  return route.fulfill({ json: { status: 200, data: { rows, total: REPORTS } } })
}

/** What a list of 500 problem reports costs, from its top to its end. */
export default function reports(): Promise<Figure[]> {
  return onPhone(async (page, address) => {
    let [cards, screenshots] = [0, 0]
    page.on('request', (request) => request.url().includes('/image/screen/') && screenshots++)
    await page.route(/Soft\.Bug\/index/, answerReports)
    await comeBackAs(page, address, 'teacher')
    await page.goto(`${address}#/pages_mine/bug/bug`)
    const list = page.locator('.paging .scroller', { has: page.getByText('问题描述:') })
    for (const share of [0, 0.5, 0.9]) {
      await list.evaluate((scroller, share) => scroller.scrollTo(0, scroller.scrollHeight * share), share)
      await wait(QUIET_TIME)
      cards = Math.max(cards, await list.locator('.qor-card').count())
    }
    return [
      { what: `Cards in the document, of ${REPORTS} problem reports`, value: cards, unit: '', budget: 99 },
      { what: '… screenshots asked for while no card is open', value: screenshots, unit: '', budget: 0 },
    ]
  })
}
