import { expect } from 'vitest'
import { bringAndroid } from '../android.ts'
import { enterClass, filterClass, openMenu } from '../chat/steps.ts'
import { journey } from '../journey.ts'

journey(
  'a picture saved from a chat stays on the phone when the app is deleted',
  async ({ phone, school }) => {
    const android = await bringAndroid(phone, { level: 29 })
    await phone.open()
    await phone.tap('同意')
    await enterClass(phone, school, 'teacher')
    await filterClass(phone, school, '图片')
    await openMenu(phone, phone.page.getByLabel('查看图片').last())
    await phone.tap('保存')
    await phone.sees('保存图片到相册')
    expect(android.afterUninstall()).toContainEqual(
      expect.stringMatching(/^\/storage\/emulated\/0\/Pictures\/Torvane\/IMG_\d+\.\w+$/),
    )
  },
)
