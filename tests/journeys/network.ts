import type { Page, Route } from 'playwright-core'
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
