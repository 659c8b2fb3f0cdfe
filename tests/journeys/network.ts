import type { Page, Response, Route } from 'playwright-core'
import type { Phone } from './phone.ts'

/** Delays requests to a path, as on a slow network, until the returned function is called. */
export async function holdRequests(page: Page, path: string) {
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  await page.route(`**/api${path}*`, (route) => released.then(() => route.continue()))
  return release
}

/** Lets the service carry out the next request to a path, but loses its reply. `then` is called in between. */
export async function loseReply(phone: Phone, path: string, then = () => {}) {
  phone.expectTrouble(new RegExp(path))
  const lose = async (route: Route) => {
    await route.fetch()
    then()
    await route.abort()
  }
  await phone.page.route(`**/api${path}*`, lose, { times: 1 })
}

/** Waits until a request to that path has failed. Others may fail as well on a busy machine. */
export function requestFails({ page }: Phone, path: string) {
  return page.waitForEvent('requestfailed', (request) => request.url().includes(path))
}

/**
 * Sends a request again and returns the reply, as the browser doesn't always keep the first one. Only for requests that
 * change nothing.
 */
export async function askAgain({ page }: Phone, response: Response) {
  return (await page.request.fetch(response.request())).json()
}

/** Whether a reply contains nothing: an empty list, or a record that nobody has stored yet. */
function isNothing(data: unknown): boolean {
  if (typeof data !== 'object' || data === null) return data === ''
  return 'rows' in data ? isNothing(data.rows) : Object.values(data).every(isNothing)
}

/** Refuses every read that finds nothing, as some schools' services do; the demo school sends an empty list. */
export async function refuseEmptyLists({ page }: Phone) {
  await page.route('**/api/**', async (route) => {
    if (route.request().method() !== 'GET') return route.fallback()
    try {
      const response = await route.fetch()
      const { status, data } = await response.json()
      const isEmpty = status === 200 && isNothing(data)
      await route.fulfill(isEmpty ? { json: { status: 400, msg: '没有数据' } } : { response })
    } catch {
      // The page was closed meanwhile.
      await route.abort().catch(() => undefined)
    }
  })
}

/** Gets at most ten rows on a page, whatever the app asks for, as some schools' services send no more. */
export async function limitPages({ page }: Phone) {
  await page.route(/\/api\/.*[?&]limit=\d{2}/, (route) => {
    const url = new URL(route.request().url())
    url.searchParams.set('limit', '10')
    return route.fallback({ url: url.href })
  })
}
