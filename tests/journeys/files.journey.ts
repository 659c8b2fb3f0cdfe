import { expect } from 'vitest'
import { galleryJourney } from './journey.ts'
import type { Phone } from './phone.ts'

const ready = (phone: Phone, selector: string) => phone.page.locator(selector).first().waitFor()

/** Draws with one finger through those places. */
async function draw(phone: Phone, ...places: [number, number][]) {
  const finger = await phone.page.context().newCDPSession(phone.page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', place?: [number, number]) =>
    finger.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: place ? [{ x: place[0], y: place[1] }] : [],
    })
  await touch('touchStart', places[0])
  for (const place of places.slice(1)) await touch('touchMove', place)
  await touch('touchEnd')
}

/** Dots of the first canvas that are drawn on. */
const inkOf = (phone: Phone) =>
  phone.page
    .locator('canvas')
    .first()
    .evaluate((canvas: HTMLCanvasElement) => {
      const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
      return data.filter((value, index) => index % 4 === 3 && value > 0).length
    })

galleryJourney('a tap opens files of every kind, and the back key closes them', async ({ phone }) => {
  const { page } = phone
  await phone.open('/gallery?show=file-open')
  await phone.tap('image')
  await ready(phone, '.van-image-preview img')
  await page.goBack()
  await phone.seesNo('批注')

  await phone.tap('audio')
  await phone.tap('播放')
  await phone.tap('关闭')
  await phone.tap('video')
  await page.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 0)
  await page.goBack()
  await page.locator('video').waitFor({ state: 'detached' })
  await phone.tap('document')
  await phone.sees('1 / 5')
  await phone.tap('关闭')

  await phone.tap('pictures and films')
  await ready(phone, '.panel video')
  await phone.tap('关闭')
  await phone.tap('sounds')
  await phone.sees('第一课')
  await phone.tap('关闭')
  await phone.sees(/close {"flag":"audios".*"current":0}/)
})

galleryJourney('what the app cannot show is saved, and no page runs in its name', async ({ phone }) => {
  const { page } = phone
  phone.expectTrouble(/nowhere/)
  await phone.open('/gallery?show=file-open')
  const names = []
  for (const kind of ['compress', 'office', 'page']) {
    const saved = page.waitForEvent('download')
    await phone.tap(kind)
    names.push((await saved).suggestedFilename())
  }
  expect(names).toEqual(['照片.zip', '花名册.xlsx', '课件.html'])
  const tab = page.context().waitForEvent('page')
  await phone.tap('text')
  expect(await (await tab).locator('body').innerText()).toBe('一、二、三')
  await page.bringToFront()
  await phone.tap('a missing file')
  await phone.sees(/open {"flag":"document"/)
  await phone.tap('nothing')
  await phone.sees('文件路径不能为空')
})

galleryJourney('a photo of an iPhone can be seen, and marked', async ({ phone }) => {
  await phone.open('/gallery?show=file-open')
  await phone.tap('heic')
  const photo = phone.page.locator('.van-image-preview img')
  await photo.first().waitFor()
  const before = await photo.first().getAttribute('src')
  await phone.tap('批注')
  await phone.page.locator('canvas').first().waitFor()
  await draw(phone, [100, 380], [200, 420], [280, 400])
  await phone.tap('退出画布')
  await phone.page.locator('canvas').first().waitFor({ state: 'detached' })
  expect(await photo.first().getAttribute('src')).not.toBe(before)
  expect(await photo.first().evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(780)
})

galleryJourney(
  'strokes appear under the finger, go and return, and are there the next time',
  async ({ phone }) => {
    await phone.open('/gallery?show=mark')
    await phone.tap('Whiteboard')
    await draw(phone, [60, 200], [200, 260], [300, 200])
    const one = await inkOf(phone)
    await draw(phone, [60, 400], [200, 460], [300, 400])
    const two = await inkOf(phone)
    expect(one).toBeGreaterThan(1000)
    expect(two).toBeGreaterThan(one * 1.5)
    // The first tap after a quick stroke counts.
    await phone.tap('撤销')
    expect(await inkOf(phone)).toBe(one)
    await phone.tap('重做')
    expect(await inkOf(phone)).toBe(two)
    await phone.tap('退出画布')
    await phone.tap('确定')
    await phone.sees('2 strokes')
    await phone.page.reload()
    await phone.tap('Whiteboard')
    await phone.sees('step 1 of 2')
    expect(await inkOf(phone)).toBe(two)
  },
)
