import type { Page } from 'playwright-core'

/** Holds requests back, as a slow network does, until the returned function is called. */
export async function holdRequests(page: Page, path: string) {
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  await page.route(`**/api${path}*`, (route) => released.then(() => route.continue()))
  return release
}

