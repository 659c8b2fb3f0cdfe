import { expect } from 'vitest'
import { named } from '../../../service/core/index.ts'
import { PASSWORD } from '../../../service/seed/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests } from '../network.ts'
import type { Phone } from '../phone.ts'
import { becomeShell, bringPlugin, reportEvent } from '../plugin.ts'
import { confirmed, CONTACTS, homeClass, nameOf, say } from './steps.ts'

/** Opens the app on a phone that shows notifications, and signs in again by itself at each start. */
async function comeBackWithPassword(phone: Phone, account: string, route: string) {
  const display = { display: 'granted' }
  await bringPlugin(phone, 'LocalNotifications', { checkPermissions: display, createChannel: {} })
  const secrets = await becomeShell(phone, 'ios')
  secrets.set('capacitor-storage_pwd', PASSWORD)
  await comeBackAs(phone, account, route)
}

/** Taps a notification about a new message. */
const tapNotice = (phone: Phone, id: string, username: string) =>
  reportEvent(phone, 'LocalNotifications.localNotificationActionPerformed', {
    notification: { title: username, extra: { page: '/pages_index/message/chat', id, username } },
  })

journey(
  'on a slow line, a father writes to the class and opens a notification before he is signed in again',
  async ({ phone, school }) => {
    const { fromid, username } = homeClass(school)
    const [father, teacher] = ['parent', 'teacher'].map((nick) => named(school.school, nick))
    await comeBackWithPassword(phone, 'parent', CONTACTS)
    await phone.sees(username)
    const signIn = await holdRequests(phone.page, '/Unit.Member/pwdLogin')
    const names: string[] = []
    phone.page.on('websocket', (socket) =>
      socket.on('framesent', ({ payload }) => {
        const { type, data } = JSON.parse(String(payload))
        if (type === 'chat') names.push(data.mine.username)
      }),
    )
    await phone.page.reload()
    await phone.tap(`进入${username}`)
    await say(phone, '今天我来接孩子')
    await phone.page.getByLabel('发送中').waitFor()
    await tapNotice(phone, teacher.uniquecode, teacher.name)
    await phone.sees('谢谢老师，今天好多了。')
    signIn()
    await phone.back()
    await confirmed(phone)
    const sent = school.school.chat.messages.filter(({ content }) => content === '今天我来接孩子')
    expect(sent).toMatchObject([{ toId: fromid, send: father.uniquecode }])
    expect(names[0]).toBe(`${father.name}(${nameOf(school, 'student')}爸爸)`)
  },
)
