import { expect } from 'vitest'
import { galleryJourney } from '../journey.ts'
import type { Phone } from '../phone.ts'

/** In ms: the time that a slide or row needs to reach its place. */
const MOVE = 700

/** The text of the item that the first carousel shows. */
const shownItem = ({ page }: Phone) =>
  page.locator('.carousel').evaluateAll(([carousel]) => {
    const { left, top, width, height } = carousel.getBoundingClientRect()
    return document.elementFromPoint(left + width / 2, top + height / 4)?.textContent
  })

galleryJourney('a carousel shows the picture that has the focus', async ({ anotherPhone }) => {
  const desk = await anotherPhone({ atDesk: true })
  await desk.open('/gallery?show=carousel')
  const pictures = desk.page.locator('.carousel').first().getByRole('button')
  for (const place of [0, 1, 2, 1]) {
    await pictures.nth(place).focus()
    await desk.page.waitForTimeout(MOVE)
    expect(await shownItem(desk)).toBe(await pictures.nth(place).innerText())
  }
})

galleryJourney('a carousel that went round stays where it is when the keyboard opens', async ({ phone }) => {
  const { page } = phone
  await phone.open('/gallery?show=carousel')
  const shown = () => shownItem(phone)
  await phone.sees('#7AA2F7')
  const first = await shown()
  do {
    await phone.drag((await shown())!, { x: -190 })
    await page.waitForTimeout(MOVE)
  } while ((await shown()) !== first)
  await page.setViewportSize({ width: 390, height: 500 })
  await page.waitForTimeout(MOVE)
  // The carousel may have moved on by itself, but it must not have jumped back to the first item.
  expect(await shown()).not.toBe('#E0AF68')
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
  await phone.page.waitForTimeout(MOVE)
  expect(await distance()).toBeLessThan(1)
})

galleryJourney('a swiped row closes at a tap and opens nothing', async ({ phone }) => {
  const { page } = phone
  await phone.open('/gallery?show=paging')
  await phone.drag('第2条通知', { x: -150, y: 4 })
  await page.waitForTimeout(MOVE)
  const { y, height } = (await page.getByText('第2条通知').boundingBox())!
  await page.touchscreen.tap(60, y + height / 2)
  await page.locator('.actions:not([inert])').waitFor({ state: 'detached' })
  expect(await page.locator('.note .open').count()).toBe(0)
})
