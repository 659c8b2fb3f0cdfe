import type { Page, Response, Route } from 'playwright-core'
import type { Phone } from './phone.ts'

/** Holds requests back, as a slow network does, until the returned function is called. */
export async function holdRequests(page: Page, path: string) {
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  await page.route(`**/api${path}*`, (route) => released.then(() => route.continue()))
  return release
}

/** The service does what the next request asks, but its answer gets lost. */
export async function loseReply(phone: Phone, path: string) {
  phone.expectTrouble(new RegExp(path))
  const lose = async (route: Route) => {
    await route.fetch()
    await route.abort()
  }
  await phone.page.route(`**/api${path}*`, lose, { times: 1 })
}

/** The phone notices that a request to that path failed; any other may fail on a busy machine. */
export function requestFails({ page }: Phone, path: string) {
  return page.waitForEvent('requestfailed', (request) => request.url().includes(path))
}

/**
 * What the service answers when it is asked the same once more: the browser doesn't always keep the body of the first
 * answer. Only for requests that change nothing.
 */
export async function askAgain({ page }: Phone, response: Response) {
  return (await page.request.fetch(response.request())).json()
}
