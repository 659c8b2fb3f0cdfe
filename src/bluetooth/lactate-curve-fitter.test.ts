/*
 * Checks the threshold times from fitted curves, with rows for straight, level and falling shapes
 * and for input that can't be fitted.
 */
import { expect, test, vi } from 'vitest'
import { getZonePosition } from './lactate-curve-fitter'

// In the curve above the low thresholds the minimum is 3, so 1 and 2 give 0, while 4 is reached
// again at 300.
test.each([
  ['a rising curve', [300, 600, 900], [1, 2, 4], [300, 600, 900, 1282]],
  ['a straight line', [300, 600, 900], [1, 2, 3], [300, 600, 1200, 2400]],
  ['a line with rounding noise', [3000, 3010, 3030, 3070], [1.1, 1.2, 1.4, 1.8], [2990, 3090, 3290, 3690]],
  ['a level line', [100, 200, 700], [1.1, 1.1, 1.1], [0, 0, 0, 0]],
  ['a curve that opens downwards', [300, 600, 900], [1, 3, 4], [0, 0, 0, 0]],
  ['a curve above the low thresholds', [100, 200, 300], [4, 3, 4], [0, 0, 300, 424]],
  ['two samples', [300, 600], [1, 2], null],
  ['lists of unequal length', [300, 600, 900], [1, 2], null],
  ['equal times', [300, 300, 300], [1, 2, 3], null],
])('%s', (_, seconds, lactate, positions) => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'debug').mockReturnValue()
  expect(getZonePosition(seconds, lactate)).toEqual(positions)
})
