/*
 * Feeds points through `withPoint` and checks the filled series and visible window.
 */
import { expect, test } from 'vitest'
import { emptyChart, minutesAndSeconds, withPoint, type Point } from './evaluate-chart'

const drawn = (...points: Point[]) =>
  points.reduce((chart, point) => withPoint(chart, point, point[0], 0, 300), emptyChart(50))

test('gaps are filled, and a second takes one point', () => {
  // Second 0 is ignored; second 3 then climbs from 0 in steps of 30.
  expect(drawn([0, 70], [3, 90], [3, 99]).series).toEqual([[30, 60, 90]])
  // The step is ceil(-10 / 4) = -2, so the last stride is longer.
  expect(drawn([1, 60], [5, 50]).series).toEqual([[60, 58, 56, 54, 50]])
})

test('the window follows the last five minutes', () => {
  expect([0, 10, 400].map((second) => drawn([second, 90]).window)).toEqual([
    [0, 50],
    [0, 300],
    [100, 400],
  ])
  expect([0, 3700].map(minutesAndSeconds)).toEqual(['00:00', '61:40'])
})
