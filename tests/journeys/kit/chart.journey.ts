import { expect } from 'vitest'
import { galleryJourney } from '../journey.ts'
import type { Phone } from '../phone.ts'

/** In ms: the opening animation of a ring chart. */
const OPENING = 700

/** Taps a chart at a share of its width and height, and returns the event that the chart emits. */
async function tap({ page }: Phone, chart: number, across: number, down: number): Promise<unknown> {
  const canvas = page.locator('.canvas').nth(chart)
  const { width, height } = (await canvas.boundingBox())!
  await canvas.tap({ position: { x: width * across, y: height * down } })
  return JSON.parse((await page.locator('output').textContent()) ?? '')
}

galleryJourney('charts tell which part or place was tapped', async ({ phone }) => {
  await phone.open('/gallery?show=chart')
  await phone.page.locator('canvas').first().waitFor()
  await phone.page.waitForTimeout(OPENING)
  const none = { currentIndex: -1, legendIndex: -1 }
  expect(await tap(phone, 0, 0.65, 0.4)).toEqual({ ...none, currentIndex: 0 })
  expect(await tap(phone, 0, 0.5, 0.5)).toEqual(none)
  expect(await tap(phone, 0, 0.35, 0.5)).toEqual({ ...none, currentIndex: 3 })
  expect(await tap(phone, 0, 0.02, 0.02)).toEqual(none)
  await phone.tap('二年级')
  await phone.sees('{"currentIndex":-1,"legendIndex":1}')

  const second = { ...none, currentIndex: 1, text: '2023-11-10' }
  expect(await tap(phone, 2, 0.3, 0.1)).toEqual(second)
  // The slanted label of the second date reaches below the first one.
  expect(await tap(phone, 2, 0.21, 0.93)).toEqual(second)
})
