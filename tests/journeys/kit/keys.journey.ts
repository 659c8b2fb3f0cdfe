import { expect } from 'vitest'
import { galleryJourney } from '../journey.ts'

galleryJourney("a plate is typed on the app's own keyboard", async ({ phone }) => {
  const { page } = phone
  await phone.open('/gallery?show=keyboard')
  await phone.tap('支付')
  await phone.tap('请输入车牌号')
  const plate = page.getByRole('group', { name: '车牌号键盘' })
  const type = async (keys: string) => {
    for (const name of keys) await plate.getByRole('button', { name, exact: true }).tap()
  }
  await type('京1')
  await phone.sees('不合法车牌号')
  await type('AD12345')
  await phone.sees('已经输完')

  // With the keys for number plates open, a tap on another field must not open the phone's own keyboard, and the back
  // key closes them.
  await page.getByPlaceholder('备注').tap()
  expect(await page.evaluate(() => document.activeElement?.tagName)).not.toBe('INPUT')
  await page.goBack()
  await plate.waitFor({ state: 'detached' })
  await phone.tap('京AD12345')
  await phone.tap('清空')
  await type('沪')
  await phone.tap('取消')
  await phone.sees('京AD12345 cancel')
})

galleryJourney(
  "a row's hidden actions are there for a keyboard, and no tap meets them",
  async ({ phone, anotherPhone }) => {
    const desk = await anotherPhone({ atDesk: true })
    await desk.open('/gallery?show=swipe-row')
    await desk.sees('期末考试')
    const { keyboard } = desk.page
    const focused = (name: string) =>
      desk.page.locator(':focus').and(desk.page.getByRole('button', { name })).waitFor()
    await desk.page.getByRole('button', { name: '更多' }).first().focus()
    await keyboard.press('Enter')
    await focused('编辑')
    await keyboard.press('Escape')
    await focused('更多')
    await keyboard.press('Enter')
    await keyboard.press('Tab')
    await keyboard.press('Enter')
    await desk.sees('Last: top 期末考试')
    await focused('更多')

    await phone.open('/gallery?show=swipe-row')
    await phone.sees('期末考试')
    const { x, y, width, height } = (await phone.page.getByLabel('更多').first().boundingBox())!
    await phone.page.touchscreen.tap(x + width / 2, y + height / 2)
    expect(await phone.page.locator('[aria-expanded=true]').count()).toBe(0)
  },
)

galleryJourney('items to be paid are added and priced', async ({ phone }) => {
  const { page } = phone
  await phone.open('/gallery?show=keyvalue')
  await phone.type('标题', '校历')
  await phone.type('网址', 'https://school.example/calendar')
  await phone.sees('"校历": "https://school.example/calendar"')

  const goods = page.getByRole('list').filter({ hasText: '物品名称' })
  await goods.getByLabel('添加一行').last().tap()
  await goods.getByLabel('物品名称').last().fill('饭卡')
  await goods.getByLabel('单价(元)').last().fill('20')
  await goods.getByLabel('删除这行').first().tap()
  await phone.sees('{ "校服": "180", "饭卡": "20" }')
})
