/*
 * Checks the helpers behind the canvas with numbers that can be worked out by hand. Nothing is
 * really drawn: strokes go to a pen made of mocks, and images are plain arrays of bytes. The
 * fitting cases share one table and compare only the `middle` result.
 */
import { expect, it, vi } from 'vitest'
import { fitsOf } from './fit'
import { checkEmptyImage, checkEqualImage, pack, unpack } from './pixels'
import { checkPointInPolyline, traceCross, traceTick, type Context } from './shapes'

function traced(trace: typeof traceTick, deg: number) {
  // `beginPath` and `stroke` can be left out here, as the trace functions only add to a path.
  const pen = { moveTo: vi.fn(), lineTo: vi.fn(), bezierCurveTo: vi.fn() }
  trace(pen as unknown as Context, { x: 100, y: 100 }, 10, deg)
  return [...pen.lineTo.mock.calls[0], ...pen.bezierCurveTo.mock.calls[0]]
}

it('ticks and crosses turn with the picture', () => {
  expect(traced(traceTick, 0)).toEqual([110, 110, 110, 110, 120, 94, 130, 90])
  // The tick ends three sizes to the right and one up. Turned by 90 degrees, that is 10 to the
  // right of and 30 below (100, 100).
  expect(traced(traceTick, 90).slice(-2)).toEqual([110, 130])
  expect(traced(traceTick, -90).slice(-2)).toEqual([90, 70])
  expect(traced(traceCross, 0)).toEqual([93, 107, 92, 92, 100, 96, 108, 108])
})

it.each([
  ['a tall picture is centred', [100, 400], [300, 600], { width: 150, height: 600, x: 75 }],
  [
    'a wide one is turned and centred',
    [400, 100],
    [300, 600],
    { width: 150, height: 600, deg: 90, x: 0, y: -225 },
  ],
  [
    'a square one counts as wide',
    [100, 100],
    [300, 600],
    { width: 300, height: 300, deg: 90, x: 0, y: -300 },
  ],
  [
    'a tall one in a wide room stays left',
    [100, 200],
    [800, 300],
    { width: 600, height: 300, deg: -90, x: -300, y: 0 },
  ],
])('%s', (_name, [width, height], room, middle) => {
  expect(fitsOf({ width, height }, { width: room[0], height: room[1] }).middle).toEqual(middle)
})

it('a snapshot keeps only what is painted, and gives the same pixels back', () => {
  // Pixels 1 and 3 are painted, 0 and 2 stay transparent, hence two runs.
  const image = { width: 2, height: 2, data: new Uint8ClampedArray(16).fill(9, 4, 8).fill(7, 12) }
  expect(pack(image).runs).toHaveLength(2)
  expect(checkEqualImage(unpack(pack(image)), image)).toBe(true)
  expect(checkEqualImage({ ...image, width: 4, height: 1 }, image)).toBe(false)
  expect([checkEmptyImage(image), checkEmptyImage({})]).toEqual([false, true])
})

it('tells inside from outside', () => {
  const square: [number, number][] = [
    [0, 0],
    [4, 0],
    [4, 4],
    [0, 4],
  ]
  expect([2, 5, -1].map((x) => checkPointInPolyline({ x, y: 2 }, square))).toEqual([true, false, false])
})
