import { expect, vi } from 'vitest'
import { galleryJourney } from '../journey.ts'
import { PATIENCE, type Phone } from '../phone.ts'

/** In ms. Within this time, the app has reacted to another size of its window. */
const RESIZE_TIME = 700

/** The text of the item that the first carousel shows. */
const shownItem = ({ page }: Phone) =>
  page.locator('.carousel').evaluateAll(([carousel]) => {
    const { left, top, width, height } = carousel.getBoundingClientRect()
    return document.elementFromPoint(left + width / 2, top + height / 4)?.textContent
  })

/** Waits until nothing slides any more. */
const rests = ({ page }: Phone) =>
  page.evaluate(() => Promise.allSettled(document.getAnimations().map(({ finished }) => finished)))

/** Opens the carousel without its own changes, which could come between the steps. */
async function openCarousel(phone: Phone) {
  await phone.page.emulateMedia({ reducedMotion: 'reduce' })
  await phone.open('/gallery?show=carousel')
  const pictures = phone.page.locator('.carousel').first().getByRole('button')
  await pictures.first().waitFor()
  return pictures
}

galleryJourney('a carousel shows the picture that has the focus', async ({ anotherPhone }) => {
  const desk = await anotherPhone({ atDesk: true })
  const pictures = await openCarousel(desk)
  for (const place of [0, 1, 2, 1]) {
    await pictures.nth(place).focus()
    const name = await pictures.nth(place).innerText()
    await vi.waitFor(async () => expect(await shownItem(desk)).toBe(name), PATIENCE)
  }
})

galleryJourney('a carousel that went round stays where it is when the keyboard opens', async ({ phone }) => {
  const pictures = await openCarousel(phone)
  for (const next of [1, 2, 0]) {
    await phone.drag((await shownItem(phone))!, { x: -190 })
    await rests(phone)
    expect(await shownItem(phone)).toBe(await pictures.nth(next).innerText())
  }
  await phone.page.setViewportSize({ width: 390, height: 500 })
  await phone.outlast(RESIZE_TIME)
  expect(await shownItem(phone)).toBe(await pictures.first().innerText())
})

galleryJourney('the line stays under its tab when another one comes', async ({ phone }) => {
  await phone.open('/gallery?show=tabs')
  const distance = () =>
    phone.page.locator('.tabs').evaluateAll(([tabs]) => {
      const middle = (selector: string) => {
        const { left, width } = tabs.querySelector(selector)!.getBoundingClientRect()
        return left + width / 2
      }
      return Math.abs(middle('.line') - middle('[aria-selected="true"]'))
    })
  await phone.page.locator('.tabs .line').first().waitFor()
  await phone.tap('Show or hide')
  await vi.waitFor(async () => expect(await distance()).toBeLessThan(1), PATIENCE)
})

galleryJourney('a swiped row closes at a tap and opens nothing', async ({ phone }) => {
  const { page } = phone
  await phone.open('/gallery?show=paging')
  await phone.drag('第2条通知', { x: -150, y: 4 })
  await page.locator('.actions:not([inert])').waitFor()
  const { y, height } = (await page.getByText('第2条通知').boundingBox())!
  await page.touchscreen.tap(60, y + height / 2)
  await page.locator('.actions:not([inert])').waitFor({ state: 'detached' })
  expect(await page.locator('.note .open').count()).toBe(0)
})
