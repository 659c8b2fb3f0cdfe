import type { Page } from 'playwright-core'
import { createServer } from 'vite'
import { launchBrowser, phonePage } from '../browser.ts'
import { PASSWORD } from '../../service/seed/index.ts'
import type { Figure } from './figure.ts'

/**
 * Opens an empty page of a phone's size and runs `measure` with it. The development server serves the app at `address`.
 */
export async function onPhone(
  measure: (page: Page, address: string) => Promise<Figure[]>,
): Promise<Figure[]> {
  const server = await createServer({ logLevel: 'silent', server: { host: '127.0.0.1', port: 0 } })
  await server.listen()
  const browser = await launchBrowser()
  try {
    const page = await phonePage(browser)
    return await measure(page, server.resolvedUrls?.local[0] ?? '')
  } finally {
    await browser.close()
    await server.close()
  }
}

/** Signs a staff member in at the service, and returns the user record as the app stores it. */
export async function signIn(address: string, nick: string) {
  const query = new URLSearchParams({ nick, pwd: PASSWORD, port: 'school' })
  const { token, data } = await (await fetch(`${address}api/Unit.Member/pwdLogin?${query}`)).json()
  return { token, userInfo: data, port: 'school', role: 'teach', username: nick }
}

/** Stores the user record in the page, so that the next start of the app finds this staff member signed in. */
export async function comeBackAs(page: Page, address: string, nick: string) {
  const user = JSON.stringify(await signIn(address, nick))
  await page.addInitScript((user) => localStorage.setItem('lifeData.vuex_user', user), user)
}
