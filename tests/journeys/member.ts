import { PASSWORD } from '../../service/seed/index.ts'
import type { Phone } from './phone.ts'

/** Opens the app at a route for somebody who signed in on this phone yesterday. */
export async function comeBackAs(phone: Phone, account: string, route: string) {
  await phone.open()
  const user = await phone.page.evaluate(
    async ([nick, pwd]) => {
      const port = nick.startsWith('bureau') ? 'bureau' : 'school'
      const reply = await fetch(`/api/Unit.Member/pwdLogin?${new URLSearchParams({ nick, pwd, port })}`)
      const { token, data: userInfo } = await reply.json()
      return JSON.stringify({ token, userInfo, port, username: nick, tabshow: 1 })
    },
    [account, PASSWORD],
  )
  // Just before the next start, once: a running app would write over it.
  await phone.page.addInitScript((kept) => {
    if (location.protocol === 'about:' || sessionStorage.getItem('came-back')) return
    sessionStorage.setItem('came-back', 'yes')
    localStorage.setItem('lifeData.vuex_user', kept)
  }, user)
  // Another address first, since a new route alone doesn't load the page anew.
  await phone.page.goto('about:blank')
  await phone.open(route)
}
