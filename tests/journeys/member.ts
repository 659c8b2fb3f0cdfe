import { PASSWORD } from '../../service/seed/index.ts'
import type { Phone } from './phone.ts'

/** Opens the app at a route for somebody who signed in on this phone yesterday. */
export async function comeBackAs(phone: Phone, account: string, route: string) {
  await phone.open()
  await phone.page.evaluate(
    async ([nick, pwd]) => {
      const port = nick.startsWith('bureau') ? 'bureau' : 'school'
      const reply = await fetch(`/api/Unit.Member/pwdLogin?${new URLSearchParams({ nick, pwd, port })}`)
      const { token, data: userInfo } = await reply.json()
      const user = { token, userInfo, port, username: nick, tabshow: 1 }
      localStorage.setItem('lifeData.vuex_user', JSON.stringify(user))
    },
    [account, PASSWORD],
  )
  // Another address first, since a new route alone doesn't load the page anew.
  await phone.page.goto('about:blank')
  await phone.open(route)
}
