import { PASSWORD } from '../../service/seed/index.ts'
import type { Phone } from './phone.ts'

const ROLES: Record<string, string | undefined> = { par: 'parent', stu: 'stu' }
const DICTIONARIES = ['leave', 'grade', 'subject', 'datatype', 'dictionary', 'version']

/** The unit and its dictionaries, as the app would have stored them. */
async function unitRecord(phone: Phone, token: string, unit = '') {
  const address = `${await phone.address()}api/Unit.Member/getSchool?unit_id=${unit}`
  const { data } = await (await fetch(address, { headers: { Authorization: token } })).json()
  const background = Object.values<{ url: string }>(JSON.parse(data.unit.background)).map(({ url }) => url)
  const dictionaries = Object.fromEntries(DICTIONARIES.map((name) => [name, data[name] ?? []]))
  return { school: { ...data.unit, background }, bureau: data.bureau, ...dictionaries }
}

/** Signs in at the service, and returns the user record as the app would have stored it. */
async function userRecord(phone: Phone, nick: string) {
  const port = nick.startsWith('bureau') ? 'bureau' : 'school'
  const query = new URLSearchParams({ nick, pwd: PASSWORD, port })
  const reply = await fetch(`${await phone.address()}api/Unit.Member/pwdLogin?${query}`)
  const { token, msg, data } = await reply.json()
  if (!token) throw new Error(`"${nick}" can't sign in: ${msg}`)
  const { nodes = [], dutyes: duty = [], sender = [], unitconfig = [], ...userInfo } = data
  const stored = {
    nodes,
    duty,
    sender,
    unitconfig,
    ...(await unitRecord(phone, token, userInfo.school_id)),
  }
  const role = ROLES[userInfo.uniquecode.slice(0, 3)] ?? 'teach'
  return { token, userInfo, port, role, username: nick, tabshow: 1, ...stored }
}

/** Opens the app at a route, as somebody who signed in on this phone before. Parents get the parents' edition. */
export async function comeBackAs(phone: Phone, account: string, route: string) {
  const user = await userRecord(phone, account)
  if (user.role === 'parent') phone.edition = 'parents'
  // Stored right before the app starts, as a running app would overwrite it, and only once.
  await phone.page.addInitScript((user) => {
    if (window !== top || location.protocol === 'about:' || sessionStorage.getItem(user.token)) return
    sessionStorage.setItem(user.token, 'stored')
    localStorage.setItem('lifeData.vuex_user', JSON.stringify(user))
  }, user)
  // Opens an empty page first, as changing only the route wouldn't reload the app.
  await phone.page.goto('about:blank')
  await phone.open(route)
}
