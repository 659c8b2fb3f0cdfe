import { expect, vi } from 'vitest'
import { named } from '../../../service/core/index.ts'
import { PASSWORD } from '../../../service/seed/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests } from '../network.ts'
import { PATIENCE, type Phone } from '../phone.ts'
import { becomeShell, bringPlugin, reportEvent } from '../plugin.ts'
import { isOnTab } from '../steps.ts'
import { confirmed, CONTACTS, homeClass, nameOf, say } from './steps.ts'

const CHAT = '/pages_index/message/chat'

/** Opens the app on a phone that shows notifications, and signs in again by itself at each start. */
async function comeBackWithPassword(phone: Phone, account: string, route: string) {
  const display = { display: 'granted' }
  await bringPlugin(phone, 'LocalNotifications', { checkPermissions: display, createChannel: {} })
  const secrets = await becomeShell(phone, 'ios')
  secrets.set('capacitor-storage_pwd', PASSWORD)
  await comeBackAs(phone, account, route)
}

/** Taps a notification with these data. */
const tapNotice = (phone: Phone, extra: { page: string; id?: string; username?: string }) =>
  reportEvent(phone, 'LocalNotifications.localNotificationActionPerformed', { notification: { extra } })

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
    // Who opens the app again would otherwise write it a second time.
    await phone.page.reload()
    await phone.sees('今天我来接孩子')
    await phone.page.getByLabel('发送中').waitFor()
    await tapNotice(phone, { page: CHAT, id: teacher.uniquecode, username: teacher.name })
    await phone.sees('谢谢老师，今天好多了。')
    signIn()
    await phone.back()
    await confirmed(phone)
    const sent = school.school.chat.messages.filter(({ content }) => content === '今天我来接孩子')
    expect(sent).toMatchObject([{ toId: fromid, send: father.uniquecode }])
    expect(names[0]).toBe(`${father.name}(${nameOf(school, 'student')}爸爸)`)
  },
)

journey(
  'chats opened by notifications don’t pile up, and a text that was sent from one page is gone from the other',
  async ({ phone, school }) => {
    const [father, admin] = ['parent', 'admin'].map((nick) => named(school.school, nick))
    const holds = (text: string) =>
      vi.waitFor(
        async () => expect(await phone.page.getByLabel('输入消息').last().inputValue()).toBe(text),
        PATIENCE,
      )
    const openChat = async (partner: typeof admin) => {
      await tapNotice(phone, { page: CHAT, id: partner.uniquecode, username: partner.name })
      await phone.sees(partner.name)
    }
    await comeBackWithPassword(phone, 'teacher', '/pages/index/index')
    await phone.sees('主页')
    await openChat(father)
    await phone.type('输入消息', '明天见')
    await openChat(admin)
    await openChat(father)
    await holds('明天见')
    await tapNotice(phone, { page: '/pages_work/repair/add' })
    await phone.type('请输入报修地点', '报告厅')
    await openChat(father)
    await holds('明天见')
    await phone.tap('发送')
    await confirmed(phone)
    await phone.back()
    expect(await phone.page.getByPlaceholder('请输入报修地点').inputValue()).toBe('报告厅')
    await phone.back()
    await phone.sees(father.name)
    await holds('')
    await phone.back()
    await phone.sees(admin.name)
    await phone.back()
    await phone.page.getByRole('tab', { name: '主页', selected: true }).waitFor()
  },
)

journey(
  'whoever goes back quickly from chats is neither held up nor led there again',
  async ({ phone, school }) => {
    const [father, admin] = ['parent', 'admin'].map((nick) => named(school.school, nick))
    await comeBackWithPassword(phone, 'teacher', '/pages/index/index')
    await phone.sees('主页')
    for (const { uniquecode: id, name: username } of [father, admin]) {
      await tapNotice(phone, { page: CHAT, id, username })
      await phone.page.getByRole('button', { name: username, exact: true }).waitFor()
    }
    await holdRequests(phone.page, '/Chat/setChatRead')
    await say(phone, '明天见')
    await confirmed(phone)
    await phone.back()
    await phone.back()
    await isOnTab(phone, '主页')
    await phone.outlast(1500)
    await isOnTab(phone, '主页')
  },
)
