import { expect, vi } from 'vitest'
import { named } from '../../../service/core/index.ts'
import { PASSWORD } from '../../../service/seed/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { PATIENCE } from '../phone.ts'
import { signIn } from '../sign-in.ts'
import { answerDialog, isOnTab } from '../steps.ts'

journey('a sign-out holds for every tab of the browser', async ({ phone }) => {
  await signIn(phone, 'teacher')
  await phone.sees('通知公告')
  const second = await phone.anotherTab()
  await second.open('/pages/mine/mine')
  await second.tap('林晓琳')
  await second.sees('退出当前账号')

  await phone.tap('我的')
  await phone.tap('林晓琳')
  await phone.tap('退出当前账号')
  await phone.tap('确定')
  await isOnTab(second, '主页')
  await second.tap('我的')
  await second.sees('未登录')

  await second.page.reload()
  await second.sees('未登录')
  const stored = await second.page.evaluate(() => localStorage.getItem('lifeData.vuex_user'))
  expect(JSON.parse(stored ?? '')).toMatchObject({ token: '', username: 'teacher' })
  expect(second.unexpectedTroubles()).toEqual([])
})

journey('whoever only looks at the sign-in page stays signed in, in every tab', async ({ phone, school }) => {
  await signIn(phone, 'teacher')
  const second = await phone.anotherTab()
  await second.open('/pages/login/login')
  await second.sees('忘记密码')
  await second.back()
  await isOnTab(second, '主页')
  const news = '今天下午大扫除'
  const { uniquecode } = named(school.school, 'teacher')
  // The message only arrives at devices that are still logged in.
  await vi.waitUntil(async () => {
    school.live.tell([uniquecode], 'server', { toast: news })
    return phone.page.getByText(news).isVisible()
  }, PATIENCE)
  expect(school.school.sessions.size).toBe(1)

  await second.open('/pages/login/login')
  await second.type('账号或手机号', 'office')
  await second.type('请输入密码', PASSWORD)
  await second.tap('登录')
  await isOnTab(second, '主页')
  const signedIn = () => [...school.school.sessions.values()].map(({ member }) => member.nick)
  await vi.waitFor(() => expect(signedIn()).toEqual(['office']), PATIENCE)
})

journey('the next morning, a form in one tab outlives the renewal in another', async ({ phone, school }) => {
  await comeBackAs(phone, 'teacher', '/pages_mine/nickname')
  await phone.type('请输入昵称', '林老师')
  const { sessions } = school.school
  const [[yesterday, session]] = sessions
  session.since -= 24 * 3600 * 1000
  const second = await phone.anotherTab()
  await second.open('/pages_work/repair/repair')
  await vi.waitFor(() => expect(session.token).not.toBe(yesterday), 20_000)
  await second.page.waitForFunction(
    (token) => localStorage.getItem('lifeData.vuex_user')?.includes(token),
    session.token,
  )

  // The old token was valid for a while after its renewal. That time is over now.
  sessions.delete(yesterday)
  await phone.tap('保存')
  await answerDialog(phone, '确定要修改呢称吗')
  await phone.sees('修改成功')
})
