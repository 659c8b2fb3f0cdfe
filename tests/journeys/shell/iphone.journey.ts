import { expect, vi } from 'vitest'
import { named } from '../../../service/core/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { PATIENCE } from '../phone.ts'
import { becomeShell, bringNotifications, bringPlugin } from '../plugin.ts'
import { answerDialog, picture } from '../steps.ts'

journey('an iPhone opens its camera for a repair', async ({ phone }) => {
  await becomeShell(phone, 'ios')
  await comeBackAs(phone, 'teacher', '/pages_work/repair/add')
  await phone.tap('上传')
  await phone.pickFile('拍摄', picture('插座.svg'))
  await phone.page.getByRole('button', { name: '删除插座.svg' }).waitFor()
})

journey('an iPhone is asked for banner, sound and number together', async ({ phone }) => {
  const allowed = await bringNotifications(phone)
  await becomeShell(phone, 'ios')
  await comeBackAs(phone, 'teacher', '/pages/index/index')
  await phone.sees('通知权限开启提醒')
  expect([...allowed]).toEqual([])
  await answerDialog(phone, '通知权限开启提醒')
  await vi.waitFor(() => expect([...allowed]).toEqual(['badge', 'alert', 'sound']), PATIENCE)
})

journey('an iPhone that allowed the number alone is asked once more', async ({ phone }) => {
  const allowed = await bringNotifications(phone)
  allowed.add('badge')
  await becomeShell(phone, 'ios')
  await comeBackAs(phone, 'teacher', '/pages/index/index')
  await vi.waitFor(() => expect([...allowed]).toEqual(['badge', 'alert', 'sound']), PATIENCE)
})

journey('an iPhone stays awake during a sports test, and no longer', async ({ phone }) => {
  let isAwake = false
  await bringPlugin(phone, 'KeepAwake', {
    keepAwake: () => void (isAwake = true),
    allowSleep: () => void (isAwake = false),
  })
  await becomeShell(phone, 'ios')
  await comeBackAs(phone, 'student', '/pages_mine/vantor/test2')
  await vi.waitUntil(() => isAwake, PATIENCE)
  await phone.back()
  await vi.waitUntil(() => !isAwake, PATIENCE)
})

journey('installed again after its deletion, the app signs nobody in', async ({ phone, school }) => {
  const secrets = await becomeShell(phone, 'ios')
  school.school.weixin.set('wx-9', named(school.school, 'teacher').uniquecode)
  secrets.set('capacitor-storage_openid', 'wx-9')
  await phone.open('/pages/mine/mine')
  await phone.sees('登录')
  await vi.waitFor(() => expect([...secrets]).toEqual([]), PATIENCE)
  await phone.tap('登录')
  await phone.sees('我已阅读并同意')
})
