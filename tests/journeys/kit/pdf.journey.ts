/*
 * Opens a twelve-page document in a real browser, checks the pixels that were drawn, enlarges it,
 * and scrolls to its end before trying an address that can't be loaded.
 */
import { expect, vi } from 'vitest'
import { galleryJourney } from '../journey.ts'
import { PATIENCE } from '../phone.ts'

/** Runs in the page. How many pixels of the first page are printed on. */
function inkOf(): number {
  const canvas = document.querySelector<HTMLCanvasElement>('.sheet canvas')!
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height / 4)
  // The data holds four bytes per pixel, so only its red value is looked at and each dark pixel
  // counts once.
  return data.filter((value, index) => index % 4 === 0 && value < 128).length
}

galleryJourney('a Chinese document opens, draws what is looked at and can be enlarged', async ({ phone }) => {
  phone.expectTrouble(/nowhere/)
  await phone.open('/gallery?show=pdf')
  await phone.sees('1 / 12')
  const canvases = phone.page.locator('.sheet canvas')
  await canvases.first().waitFor()
  // Without the character tables of pdf.js, the page would stay white.
  expect(await phone.page.evaluate(inkOf)).toBeGreaterThan(1000)
  const width = () => canvases.first().evaluate((canvas: HTMLCanvasElement) => canvas.width)
  const before = await width()
  await phone.page.locator('.view').dblclick()
  // This is the canvas's own resolution, so the page must be drawn anew, not just stretched.
  await vi.waitFor(async () => expect(await width()).toBeGreaterThan(before * 2), PATIENCE)
  await phone.page.locator('.view').evaluate((view) => view.scrollTo(0, view.scrollHeight))
  await phone.sees('12 / 12')
  // Pages far from the view must not keep a canvas.
  expect(await canvases.count()).toBeLessThan(6)
  await phone.tap('An address that fails')
  await phone.sees('打开失败，点击重试')
})
