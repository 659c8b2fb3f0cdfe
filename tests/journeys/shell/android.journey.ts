/*
 * Runs the app as if in its Android shell and checks how it deals with permissions, positions,
 * saved pictures and updates. `bringAndroid` comes first in each journey and returns the state of
 * the simulated phone. A journey sets refusals, positions or missing apps there before the app
 * needs them, and later reads what was asked for or opened.
 */
import { expect, vi } from 'vitest'
import { named } from '../../../service/core/index.ts'
import { CAMPUS, INSTITUTE } from '../../../service/clockin/places.ts'
import { bringAndroid } from '../android.ts'
import { CONTACTS, enterClass, filterClass, openMenu } from '../chat/steps.ts'
import { arrive, beforeWork } from '../clockin/steps.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { PATIENCE } from '../phone.ts'
import { comeBack, shareIntoApp } from '../plugin.ts'
import { answerDialog, picture } from '../steps.ts'

const STORAGE = ['READ_EXTERNAL_STORAGE', 'WRITE_EXTERNAL_STORAGE']

journey(
  'a picture saved from a chat stays on the phone when the app is deleted',
  async ({ phone, school }) => {
    const android = await bringAndroid(phone, { level: 29 })
    await enterClass(phone, school, 'teacher')
    await filterClass(phone, school, '图片')
    await openMenu(phone, phone.page.getByLabel('查看图片').last())
    await phone.tap('保存')
    await phone.sees('保存图片到相册')
    // The picture has to lie in the shared Pictures folder, as Android deletes an app's private
    // folders together with the app.
    expect(android.afterUninstall()).toContainEqual(
      expect.stringMatching(/^\/storage\/emulated\/0\/Pictures\/Torvane\/IMG_\d+\.\w+$/),
    )
  },
)

journey(
  'whoever refused the storage is not asked again with every chat, shared file and picture',
  async ({ phone, school }) => {
    const android = await bringAndroid(phone, { level: 29 })
    // Both refusals have to be in place before the chat opens, as that is where the app first
    // asks.
    for (const name of STORAGE) android.refused.add(name)
    await enterClass(phone, school, 'teacher')
    await phone.sees(/权限已被拒绝/)
    await phone.tap('取消')
    await enterClass(phone, school, 'teacher')
    await phone.type('输入消息', '早上好')
    await phone.tap('发送')
    await comeBackAs(phone, 'teacher', CONTACTS)
    await shareIntoApp(phone, '提示音.mp3', 'ID3')
    await phone.sees('最近聊天')
    await comeBackAs(phone, 'teacher', '/pages_work/repair/add')
    await phone.tap('上传')
    await phone.pickFile('相册中选择', picture('插座.svg'))
    await phone.page.getByRole('button', { name: '删除插座.svg' }).click()
    // Compares order and number as well: despite the second visit, the shared file and the upload,
    // each permission was asked for once.
    expect(android.asked).toEqual(STORAGE)
  },
)

journey(
  'at school, a phone without Google’s services finds its place by the web view',
  async ({ phone, school }) => {
    const android = await bringAndroid(phone)
    // Takes an error code instead of coordinates, which makes the plugin fail.
    android.position = 'OS-PLUG-GLOC-0010'
    beforeWork(school)
    await arrive(phone, school, 'teacher', CAMPUS)
    await phone.sees('青禾实验学校(位置微调)')
  },
)

journey('an approximate position is explained, with the way to the setting', async ({ phone, school }) => {
  const android = await bringAndroid(phone)
  android.refused.add('ACCESS_FINE_LOCATION')
  // The accuracy is a radius in metres. With 2000 the app has to explain the problem instead of
  // settling on a place.
  android.position = { longitude: INSTITUTE.lng, latitude: INSTITUTE.lat, accuracy: 2000 }
  beforeWork(school)
  await arrive(phone, school, 'teacher', CAMPUS)
  await phone.sees('位置不精确')
  await phone.tap('去设置')
  // An empty list has length 0, which counts as false, so this waits until something has been
  // opened.
  await vi.waitUntil(() => android.opened.length, PATIENCE)
  expect(android.opened).toEqual(['application_details'])
  expect(android.asked).toEqual(['ACCESS_COARSE_LOCATION', 'ACCESS_FINE_LOCATION'])
  // Plays the user's part in the settings. It has to happen before `comeBack`, so that the app
  // finds the permission granted on its return.
  android.permissions.ACCESS_FINE_LOCATION = 'granted'
  // The plugin fails from here on, so the position comes from the web view.
  android.position = 'OS-PLUG-GLOC-0010'
  await comeBack(phone)
  await phone.sees('青禾实验学校(位置微调)')
})

journey('the camera stays allowed', async ({ phone }) => {
  await bringAndroid(phone)
  await phone.page.context().grantPermissions(['camera', 'notifications'])
  await comeBackAs(phone, 'teacher', '/pages/mine/mine')
  await phone.tap('设置')
  // The click lands on a switch that is already on, and it has to stay on: at once, after the page
  // is opened again and after a reload.
  await phone.page.getByRole('switch', { name: '相机' }).click()
  await phone.page.getByRole('switch', { name: '相机', checked: true }).waitFor()
  await phone.back()
  // Waits until the old page is gone, or the next search could find its switch.
  await phone.page.getByRole('switch', { name: '相机' }).waitFor({ state: 'hidden' })
  await phone.tap('设置')
  await phone.page.getByRole('switch', { name: '相机', checked: true }).waitFor()
  await phone.page.reload()
  await phone.page.getByRole('switch', { name: '相机', checked: true }).waitFor()
})

journey('an update that was put off comes again when the school calls for it', async ({ phone, school }) => {
  await bringAndroid(phone)
  const data = { versionName: '9.0.0', download: 'https://school.example.org/torvane.apk' }
  // Has to be set before the app opens, so that its first question about updates gets this answer.
  await phone.page.route('**/Base/getSoftUpdate*', (route) => route.fulfill({ json: { status: 200, data } }))
  await comeBackAs(phone, 'teacher', '')
  await answerDialog(phone, '发现新版本9.0.0', '以后再说')
  await phone.sees('通知公告')
  // Sends the call again with every check, as one that is sent before the app listens would be
  // lost.
  await vi.waitUntil(async () => {
    school.live.tell([named(school.school, 'teacher').uniquecode], 'cmdMessage', 'upgrade')
    return phone.page.getByRole('button', { name: '立即更新' }).isVisible()
  }, PATIENCE)
  // An update that the school calls for can't be put off. The dialog is already visible, so
  // counting without waiting is enough.
  expect(await phone.page.getByRole('button', { name: '以后再说' }).count()).toBe(0)
})

journey('the phone’s id waits for consent, and a missing app store is told', async ({ phone }) => {
  const android = await bringAndroid(phone, { consent: false })
  android.missing.add('market')
  // Unlike in the journey above, the answer holds no `download`, so the update leads to the app
  // store, which is missing here.
  await phone.page.route('**/Base/getSoftUpdate*', (route) =>
    route.fulfill({ json: { status: 200, data: { versionName: '9.0.0' } } }),
  )
  await phone.open()
  // The text has to say where the terms are, as somebody who isn't signed in can't find them elsewhere.
  await phone.sees(/登录页下方的《服务协议》和《隐私政策》/)
  await answerDialog(phone, '用户协议与隐私政策', '暂不同意')
  // Has to be checked after the refusal, when the app has started but may not yet read the id.
  expect(android.hasToldId).toBe(false)
  await answerDialog(phone, '发现新版本9.0.0', '立即更新')
  await phone.sees('请在手机的应用市场中搜索“Torvane”')
})
