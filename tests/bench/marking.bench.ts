/*
 * Measures how many canvas calls one move of a finger costs when much has been drawn already, on a
 * marking board and on a picture. Two scripts run in each new document before the app's own: one
 * wraps the canvas methods with a counter, the other stores a full board for the app to load. The
 * same test line is then drawn on each surface, and its costliest step becomes the figure.
 */
import type { Page } from 'playwright-core'
import { onPhone } from './app.ts'
import type { Figure } from './figure.ts'

const STROKES = 200
const SHEET_STROKES = 300
const POINTS = 150
const MOVES = 60
const MOST_CALLS = 10

declare global {
  interface Window {
    canvasCalls: number
  }
}

/** Runs in the page. Stores a full marking board, as the app keeps it between two visits. */
function fillBoard([strokes, points]: number[]) {
  const wave = (row: number) =>
    Array.from({ length: points }, (_, i) => ({ x: 20 + i * 2, y: 20 + row * 3 + 10 * Math.sin(i / 8) }))
  const board = Array.from({ length: strokes }, (_, row) => ({
    shape: 'curve',
    lineColor: '#0000ff',
    lineWidth: 2,
    points: wave(row),
  }))
  localStorage.setItem('QOR-MARK', JSON.stringify(board))
}

/**
 * Runs in the page, before the app draws. It patches the shared prototype, so calls on every 2D
 * context of the document are counted.
 */
function countCalls() {
  window.canvasCalls = 0
  const canvas = CanvasRenderingContext2D.prototype
  // Descriptors are read instead of the properties themselves, because a getter such as that of
  // fillStyle throws when it is called on the prototype. Such accessors have no value and are
  // skipped, so setting a colour isn't counted.
  for (const [name, { value }] of Object.entries(Object.getOwnPropertyDescriptors(canvas))) {
    if (typeof value !== 'function' || name === 'constructor') continue
    Reflect.set(canvas, name, function (this: CanvasRenderingContext2D, ...values: unknown[]) {
      window.canvasCalls++
      return value.apply(this, values)
    })
  }
}

/** Draws a line, and returns the canvas calls of the most expensive step. */
async function drawLine(page: Page): Promise<number> {
  const calls = () => page.evaluate(() => window.canvasCalls)
  await page.mouse.move(30, 300)
  await page.mouse.down()
  let most = 0
  for (let move = 1; move <= MOVES; move++) {
    const before = await calls()
    await page.mouse.move(30 + move * 5, 300 + move * 4)
    // The maximum is kept, not the sum, so that a single full redraw shows up among 60 cheap
    // moves.
    most = Math.max(most, (await calls()) - before)
  }
  await page.mouse.up()
  return most
}

/** Opens the sheet on which homework is marked, with that many strokes on it, and measures one more. */
async function markedSheet(page: Page, address: string): Promise<Figure> {
  // Going from one hash to another would keep the document. The detour by a blank page forces a
  // new one, with a fresh app and counter.
  await page.goto('about:blank')
  await page.goto(`${address}#/gallery?show=canvas`)
  await page.getByText('Draw with a finger').waitFor()
  await page.locator('.qor-canvas_canvas').evaluate((target, strokes) => {
    const { left, top } = target.getBoundingClientRect()
    for (let stroke = 0; stroke < strokes; stroke++)
      ['touchstart', 'touchmove', 'touchmove', 'touchend'].forEach((type, step) => {
        const finger = new Touch({
          identifier: 0,
          target,
          clientX: left + 20 + step * 80,
          clientY: top + 20 + stroke,
        })
        target.dispatchEvent(new TouchEvent(type, { touches: [finger] }))
      })
  }, SHEET_STROKES)
  const value = await drawLine(page)
  // Without this check, a line that missed the canvas would count 0 calls and pass as a perfect
  // result.
  if (!value) throw new Error('The line missed the sheet')
  return {
    what: `Canvas calls for a move of a finger on a picture with ${SHEET_STROKES} strokes`,
    value,
    unit: '',
    budget: MOST_CALLS,
  }
}

/** However much has been drawn on a marking board, a new stroke only draws itself. */
export default function marking(): Promise<Figure[]> {
  return onPhone(async (page, address) => {
    await page.addInitScript(countCalls)
    await page.addInitScript(fillBoard, [STROKES, POINTS])
    await page.goto(`${address}#/gallery?show=mark`)
    const figures: Figure[] = []
    for (const shape of ['curve', 'hollow-circle']) {
      await page.getByRole('button', { name: shape, exact: true }).click()
      await page.getByRole('button', { name: 'Whiteboard' }).click()
      // Steps count from 0, so the last of 200 is step 199. Once it is attached, the stored board
      // has been loaded.
      await page.getByText(`step ${STROKES - 1}`).waitFor({ state: 'attached' })
      figures.push({
        what: `Canvas calls for a move of a finger that draws a ${shape} over ${STROKES} strokes`,
        value: await drawLine(page),
        unit: '',
        budget: MOST_CALLS,
      })
      // The reload runs both scripts again, so the next shape also starts from 200 strokes and not
      // from 201.
      await page.reload()
    }
    return [...figures, await markedSheet(page, address)]
  })
}
