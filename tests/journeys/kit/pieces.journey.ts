/*
 * Checks that form fields keep or drop a choice depending on how their sheet is closed, and that a
 * list page's bars stay where they are during a search.
 */
import { expect } from 'vitest'
import { galleryJourney } from '../journey.ts'

galleryJourney(
  'fields take a choice on "确定" only, and a 3em label stays on one line',
  async ({ phone }) => {
    const { page } = phone
    const sheet = page.getByRole('dialog')
    const pick = async (option: string, ending: string) => {
      await sheet.getByText(option, { exact: true }).click()
      await phone.tap(ending)
      // The sheet must be gone before the next step, or that step would meet the old one.
      await sheet.waitFor({ state: 'hidden' })
    }
    await phone.open('/gallery?show=fields')
    expect((await page.getByText('标题:').boundingBox())?.height).toBeLessThan(30)

    await phone.tap('2年级 1班')
    await pick('3年级', '取消')
    await phone.tap('2年级 1班')
    // Only the class was changed this time. If the cancelled "3年级" had been kept, the field would
    // read "3年级 2班".
    await pick('2班', '确定')
    await phone.sees('2年级 2班')

    // Confirming without turning the wheels selects what they show.
    await phone.tap('请选择时长')
    await phone.tap('确定')
    await phone.sees('0天 0小时')
    await sheet.waitFor({ state: 'hidden' })

    await phone.tap('请选择开始时间')
    await phone.tap('确定')
    await phone.sees(/\d{4}-\d\d-\d\d \d\d:\d\d/)
    await phone.tap('清除')
    await phone.sees('请选择开始时间')
  },
)

galleryJourney('a list page keeps its bars in place while one searches and scrolls', async ({ phone }) => {
  const { page } = phone
  const bars = () =>
    Promise.all(
      [page.getByRole('search'), page.getByRole('button', { name: '我要报修' })].map((bar) =>
        bar.boundingBox(),
      ),
    )
  await phone.open('/gallery?show=page')
  await phone.sees('水电维修')
  const before = await bars()
  await phone.type('手机号', '三楼')
  await phone.sees('取消')
  await page.getByText('教学楼4层').scrollIntoViewIfNeeded()
  // Only the vertical place and the height are compared, as the search bar may change sideways
  // when "取消" appears.
  expect((await bars()).map((box) => [box?.y, box?.height])).toEqual(
    before.map((box) => [box?.y, box?.height]),
  )
})
