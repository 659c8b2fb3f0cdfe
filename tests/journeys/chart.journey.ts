import { expect, test } from 'vitest'
import { stage } from './stage.ts'

/** A ring opens like a fan at first. */
const OPENING = 700

const page = stage('src/kit/chart/stage.fixture.ts')

/** Taps on a chart at a share of its width and height; what it told since the last tap. */
async function tap(chart: number, across: number, down: number): Promise<unknown> {
  const canvas = page().locator('.canvas').nth(chart)
  await canvas.locator('canvas').waitFor()
  const { width, height } = (await canvas.boundingBox())!
  await canvas.click({ position: { x: width * across, y: height * down } })
  return page().evaluate(() => Reflect.get(window, 'told').splice(0))
}

test.sequential('a ring tells which part was tapped, and that none was', async () => {
  await page().waitForTimeout(OPENING)
  expect(await tap(0, 0.6, 0.7)).toEqual([{ currentIndex: 0, legendIndex: -1 }])
  expect(await tap(0, 0.4, 0.3)).toEqual([{ currentIndex: 1, legendIndex: -1 }])
  expect(await tap(0, 0.5, 0.5)).toEqual([{ currentIndex: -1, legendIndex: -1 }])
  expect(await tap(0, 0.02, 0.02)).toEqual([{ currentIndex: -1, legendIndex: -1 }])
  await page().getByRole('button', { name: '左' }).click()
  expect(await page().evaluate(() => Reflect.get(window, 'told').splice(0))).toEqual([
    { currentIndex: -1, legendIndex: 1 },
  ])
})

test.sequential('columns tell the place along the axis, also where nothing stands', async () => {
  const second = { currentIndex: 1, legendIndex: -1, text: '第二次考试' }
  expect(await tap(1, 0.55, 0.2)).toEqual([second])
  // The slanting text of the second place reaches below the first.
  expect(await tap(1, 0.5, 0.86)).toEqual(['第二次考试', second])
})
