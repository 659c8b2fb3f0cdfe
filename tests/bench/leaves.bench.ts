import { setTimeout as wait } from 'node:timers/promises'
import type { Page, Route } from 'playwright-core'
import { comeBackAs, onPhone } from './app.ts'
import type { Figure } from './figure.ts'

const LEAVES = 500
const PHOTO = '<svg xmlns="http://www.w3.org/2000/svg" width="2" height="3"/>'
/** In ms: by then, all photos in view have been requested. */
const QUIET_TIME = 1000

/** Answers with 500 copies of the first leave on one page, each with its own photo. */
async function multiply(route: Route) {
  const reply = await (await route.fetch()).json()
  const rows = Array.from({ length: LEAVES }, (_, index) => ({
    ...reply.data.rows[0],
    id: index + 1,
    background: `/uploads/applicant-${index}.svg`,
  }))
  await route.fulfill({ json: { ...reply, data: { rows, total: LEAVES } } })
}

/** How many cards are in the document, and the addresses of the photos in view. */
function survey(list: Element): { rows: number; seen: string[] } {
  const { top, bottom } = list.getBoundingClientRect()
  const seen = [...list.querySelectorAll<HTMLImageElement>('.photo img')].filter((photo) => {
    const place = photo.getBoundingClientRect()
    return place.bottom > top && place.top < bottom
  })
  return { rows: list.querySelectorAll('.qor-card').length, seen: seen.map(({ src }) => src) }
}

async function surveyAt(page: Page, share: number) {
  const list = page.locator('.paging .scroller', { has: page.getByText('请假时长:') })
  await list.evaluate((scroller, share) => scroller.scrollTo(0, scroller.scrollHeight * share), share)
  await list.locator('.photo img').first().waitFor()
  await wait(QUIET_TIME)
  return list.evaluate(survey)
}

/** What an approver's list of 500 leaves costs, at its top and halfway down. */
export default function leaves(): Promise<Figure[]> {
  return onPhone(async (page, address) => {
    const asked = new Set<string>()
    await page.route(/Leave\/index/, multiply)
    await page.route(/applicant-\d+\.svg/, (route) => {
      asked.add(route.request().url())
      return route.fulfill({ contentType: 'image/svg+xml', body: PHOTO })
    })
    await comeBackAs(page, address, 'leader')
    await page.goto(`${address}#/pages_index/leave/approval`)
    const stops = [await surveyAt(page, 0), await surveyAt(page, 0.5)]
    const seen = stops.flatMap((stop) => stop.seen)
    const rows = Math.max(...stops.map((stop) => stop.rows))
    const unseen = [...asked].filter((url) => !seen.includes(url))
    return [
      { what: `Rows in the document, of ${LEAVES} leaves`, value: rows, unit: '', budget: 99 },
      {
        what: `… photos asked for beside the ${seen.length} in sight`,
        value: unseen.length,
        unit: '',
        budget: 0,
      },
    ]
  })
}
