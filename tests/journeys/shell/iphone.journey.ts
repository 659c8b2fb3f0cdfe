import { expect, vi } from 'vitest'
import { named } from '../../../service/core/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { PATIENCE } from '../phone.ts'
import { becomeShell, bringNotifications, bringPlugin } from '../plugin.ts'
import { fillSignIn } from '../sign-in.ts'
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
  // Nothing may be requested until the user has agreed to the app's own dialog.
  expect([...allowed]).toEqual([])
  await answerDialog(phone, '通知权限开启提醒')
  await vi.waitFor(() => expect([...allowed]).toEqual(['badge', 'alert', 'sound']), PATIENCE)
})

journey('an iPhone that allowed the number alone is asked once more', async ({ phone }) => {
  const allowed = await bringNotifications(phone)
  // With one of the three allowed, the other two have to follow without an answer to a dialog. A
  // set keeps its order, so “badge” stays first.
  allowed.add('badge')
  await becomeShell(phone, 'ios')
  await comeBackAs(phone, 'teacher', '/pages/index/index')
  await vi.waitFor(() => expect([...allowed]).toEqual(['badge', 'alert', 'sound']), PATIENCE)
})

journey('a parent comes from the sign-in page to the App Store', async ({ phone }) => {
  const opened: string[] = []
  await bringPlugin(phone, 'AppLauncher', {
    canOpenUrl: { value: false },
    // `push` returns the new length. The first call gives 1 and counts as completed; the second
    // gives 2 and counts as failed.
    openUrl: ({ url }: { url: string }) => ({ completed: opened.push(url) === 1 }),
  })
  await becomeShell(phone, 'ios')
  // The `package` from this answer becomes the number at the end of the store's address.
  const data = [{ platform: 'ios', package: '1234567890' }]
  await phone.page.route('**/Base/getMarket?*', (route) => route.fulfill({ json: { status: 200, data } }))
  await phone.open('/pages/login/login')
  await fillSignIn(phone, 'parent')
  await answerDialog(phone, '请跳转应用商店安装Dorrimel登录')
  await vi.waitFor(() => expect(opened).toEqual(['https://apps.apple.com/app/id1234567890']), PATIENCE)
  // This second attempt fails, so the app has to name what to search for instead.
  await phone.tap('下载Dorrimel')
  await phone.sees('请在手机的应用市场中搜索“Dorrimel”')
})

journey('an iPhone stays awake during a sports test, and no longer', async ({ phone }) => {
  // Follows the last call of the plugin: true during the test, and false again after leaving it.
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
  // Links the id to the teacher's account, so the app could sign in with it if it trusted what was
  // left over.
  school.school.weixin.set('wx-9', named(school.school, 'teacher').uniquecode)
  secrets.set('capacitor-storage_openid', 'wx-9')
  await phone.open('/pages/mine/mine')
  await phone.sees('登录')
  // The app also has to delete the leftover entry, beyond showing the button to sign in.
  await vi.waitFor(() => expect([...secrets]).toEqual([]), PATIENCE)
  await phone.tap('登录')
  await phone.sees('我已阅读并同意')
})
