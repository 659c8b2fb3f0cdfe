import type { Page } from 'playwright-core'
import { createServer } from 'vite'
import { launchBrowser, phonePage } from '../browser.ts'
import { PASSWORD } from '../../service/seed/index.ts'
import type { Figure } from './figure.ts'

/** Measures on a phone's page, which is still empty; the development server serves the app at `address`. */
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

/** The user record that the app stores for a staff member. */
export async function signIn(address: string, nick: string) {
  const query = new URLSearchParams({ nick, pwd: PASSWORD, port: 'school' })
  const { token, data } = await (await fetch(`${address}api/Unit.Member/pwdLogin?${query}`)).json()
  return { token, userInfo: data, port: 'school', role: 'teach', username: nick }
}

/** The app's next start on that page finds this staff member signed in. */
export async function comeBackAs(page: Page, address: string, nick: string) {
  const user = JSON.stringify(await signIn(address, nick))
  await page.addInitScript((user) => localStorage.setItem('lifeData.vuex_user', user), user)
}
