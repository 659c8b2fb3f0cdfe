/*
 * Drags a slider to its end, and tries to leave a page that has something unsaved.
 */
import { expect } from 'vitest'
import { galleryJourney } from '../journey.ts'

galleryJourney('a finger sets the size of the pen', async ({ phone }) => {
  await phone.open('/gallery?show=sliders')
  const pen = phone.page.getByRole('slider').nth(2)
  const { x, y, width, height } = (await pen.boundingBox())!
  const { mouse } = phone.page
  await mouse.move(x + width / 2, y + height / 2)
  await mouse.down()
  // Goes far beyond the slider's right end, so the value must stop at 30.
  await mouse.move(x + 500, y, { steps: 5 })
  await mouse.up()
  expect(await pen.getAttribute('aria-valuenow')).toBe('30')
})

galleryJourney('a page with something unsaved asks before the person goes back', async ({ phone }) => {
  const { page } = phone
  const question = '批改还没有保存，确定返回吗？'
  await phone.open('/gallery?show=sliders')
  await phone.tap('离开前确认')
  await page.goBack()
  await phone.sees(question)
  await phone.tap('取消')
  await phone.sees('Going back asks first: 留下')
  // Having stayed once must not use up the question: going back a second time has to ask again.
  await page.goBack()
  await phone.sees(question)
  await phone.tap('确定')
  await phone.seesNo(/Going back asks first/)
})
