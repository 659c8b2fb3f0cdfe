import { expect } from 'vitest'
import { journey } from '../journey.ts'
import { signIn } from '../sign-in.ts'
import { isOnTab } from '../steps.ts'

journey('a sign-out holds for every tab of the browser', async ({ phone }) => {
  await signIn(phone, 'teacher')
  await phone.sees('通知公告')
  const second = await phone.anotherTab()
  await second.open('/pages/mine/mine')
  await second.tap('林晓琳')
  await second.sees('退出当前账号')

  await phone.tap('我的')
  // The home page shows the name too, until the tab has changed.
  await phone.seesNo('通知公告')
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
