import { onPhone } from './app.ts'
import type { Figure } from './figure.ts'

const FAR_DOWN = 6000

/** Runs in the page. How many pictures of the gallery's long list have been requested, and how many are in view. */
function countPictures(): { asked: number; seen: number } {
  const boxes = [...document.querySelectorAll('.list > *')]
  const { top, bottom } = document.querySelector('.scroller')!.getBoundingClientRect()
  const isSeen = (box: Element) => {
    const place = box.getBoundingClientRect()
    return place.bottom > top && place.top < bottom
  }
  return { asked: boxes.filter((box) => box.querySelector('img')).length, seen: boxes.filter(isSeen).length }
}

/** A list of 500 pictures requests those in view and at most one more, even after scrolling a long way. */
export default function pictures(): Promise<Figure[]> {
  return onPhone(async (page, address) => {
    await page.goto(`${address}#/gallery?show=image`)
    await page.locator('.list').waitFor()
    await page.locator('.scroller').evaluate((scroller, top) => scroller.scrollTo(0, top), FAR_DOWN)
    await page.locator('.list img').first().waitFor()
    const { asked, seen } = await page.evaluate(countPictures)
    return [
      { what: `Pictures asked for, of 500 with ${seen} in sight`, value: asked, unit: '', budget: seen + 1 },
    ]
  })
}
