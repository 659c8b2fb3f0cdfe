import { expect, vi } from 'vitest'
import { galleryJourney } from '../journey.ts'
import { PATIENCE, type Phone } from '../phone.ts'

type Spot = [x: number, y: number]

async function openCanvas(phone: Phone) {
  await phone.open('/gallery?show=canvas')
  await phone.sees('Draw with a finger')
  const canvas = phone.page.locator('canvas')
  const session = await phone.page.context().newCDPSession(phone.page)

  /** Moves fingers over the canvas. Each step lists the position of every finger. */
  async function gesture(...steps: Spot[][]) {
    const box = (await canvas.boundingBox())!
    for (const [index, fingers] of steps.entries()) {
      const touchPoints = fingers.map(([x, y], id) => ({ x: box.x + x, y: box.y + y, id }))
      const isLanding = fingers.length > (steps[index - 1]?.length ?? 0)
      await session.send('Input.dispatchTouchEvent', {
        type: isLanding ? 'touchStart' : 'touchMove',
        touchPoints,
      })
    }
    await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  }

  /** For each spot, whether anything is drawn in a square of that size. */
  const painted = (spots: Spot[], side = 1) =>
    canvas.evaluate(
      (element: HTMLCanvasElement, { spots, side }) => {
        const [context, px] = [element.getContext('2d')!, element.width / element.offsetWidth]
        return spots.map(([x, y]) =>
          context.getImageData(x * px, y * px, side * px, side * px).data.some(Boolean),
        )
      },
      { spots, side },
    )
  return { gesture, painted, stroke: (...spots: Spot[]) => gesture(...spots.map((spot) => [spot])) }
}

galleryJourney('shapes are drawn, taken back and put back', async ({ phone }) => {
  const { stroke, painted } = await openCanvas(phone)
  const probes: Spot[] = [
    [50, 50],
    [50, 20],
    [150, 50],
    [150, 8],
    [50, 200],
  ]
  await phone.tap('line')
  await stroke([100, 100])
  expect(await painted([[0, 0]], 200)).toEqual([false])
  await stroke([20, 200], [80, 200])
  await phone.tap('hollow-rect')
  await stroke([20, 20], [80, 80])
  await phone.tap('circle')
  await stroke([120, 20], [180, 80])
  const all = [false, true, true, true, true]
  expect(await painted(probes)).toEqual(all)

  await phone.tap('eraser')
  await stroke([150, 50])
  expect(await painted(probes)).toEqual([false, true, false, true, true])
  await phone.tap('undo')
  expect(await painted(probes)).toEqual(all)
  await phone.tap('undo')
  expect(await painted(probes)).toEqual([false, true, false, false, true])
  await phone.tap('redo')
  expect(await painted(probes)).toEqual(all)

  await phone.tap('keep as renderable')
  await phone.sees('put back')
  await phone.tap('clear')
  expect(await painted([[0, 0]], 300)).toEqual([false])
  await phone.tap('put back')
  await vi.waitUntil(async () => String(await painted(probes)) === String(all), PATIENCE)
})

galleryJourney('two fingers are refused, or zoom what is drawn next', async ({ phone }) => {
  const { gesture, painted, stroke } = await openCanvas(phone)
  const spread = Array.from({ length: 20 }, (_, step): Spot[] => [
    [40, 190 - 8 * step],
    [40, 210 + 8 * step],
  ])
  await gesture(spread[0])
  await phone.sees('不支持多指操作')
  // Of two fingers, one always touches the screen first. What it has drawn is removed, unless it is a longer stroke.
  const landing: Spot[][] = [[[40, 190]], spread[0], spread[1]]
  await gesture(...landing)
  await phone.tap('duihao')
  await gesture(...landing)
  expect(await painted([[0, 0]], 300)).toEqual([false])
  await phone.tap('curve')
  await gesture([[40, 20]], [[40, 190]], spread[0])
  expect(await painted([[40, 100]])).toEqual([true])
  await phone.tap('clear')
  await phone.tap('text')
  expect(await painted([[25, 30]], 30)).toEqual([true])

  // Zooms with two fingers: the point between them stays in its place.
  await phone.tap('two fingers')
  await gesture(...spread)
  await phone.tap('clear')
  await stroke([40, 200])
  await stroke([140, 200])
  expect(
    await painted([
      [40, 200],
      [140, 200],
    ]),
  ).toEqual([true, false])
  expect(await painted([[150, 175]], 55)).toEqual([true])
})
