/*
 * Checks the calculations in `./look` and then the text and widths that the mounted component
 * shows. The ring cases start from `look` and override single properties, so each expectation
 * depends on few values. The component cases cover limits on the value, its format and the second
 * bar.
 */
import { describe, expect, it } from 'vitest'
import { show } from '../testing'
import { colorOf, ringOf } from './look'
import QorProgress from './qor-progress.vue'

const look = {
  type: 'circle',
  status: 'normal',
  strokeWidth: 8,
  strokeColor: 'blue',
  strokeErrorColor: 'red',
  strokeSuccessColor: 'green',
  gapDegree: 0,
  gapPosition: 'top',
}

// A value of 100 counts as a success even if the status is "exception", so the third case is
// green, not red.
it.each([
  [{}, 50, 'blue'],
  [{ status: 'exception' }, 50, 'red'],
  [{ status: 'exception' }, 100, 'green'],
  [{ status: 'success' }, 50, 'green'],
])('%o at %i is %s', (changes, value, color) => expect(colorOf({ ...look, ...changes }, value)).toBe(color))

describe('a ring', () => {
  // Half the stroke lies outside the path: 50 - 8 / 2 = 46 keeps a stroke of 8 within the
  // `viewBox`.
  const radius = 46
  const length = 2 * Math.PI * radius

  it('begins at the top, goes round clockwise and is closed', () => {
    const { path, track, done, offset } = ringOf(look, 25)
    expect(path).toBe(`M 50 50 m 0 -46 a 46 46 0 1 1 0 92 a 46 46 0 1 1 0 -92`)
    // Without a gap the offset is `-0 / 2`, and `toEqual` tells -0 from 0.
    expect([track, done, offset]).toEqual([`${length} ${length}`, `${length / 4} ${length}`, -0])
  })

  it('is open at the bottom as a dashboard, and where asked for otherwise', () => {
    const dashboard = ringOf({ ...look, type: 'dashboard', gapPosition: 'left' }, 100)
    // A `gapDegree` of 0 falls back to 75 for a dashboard, and half of that centres the opening.
    // The `gapPosition` "left" is ignored: the path starts at the bottom.
    expect(dashboard).toMatchObject({ track: `${length - 75} ${length}`, offset: -37.5 })
    expect(dashboard.path).toContain('m 0 46 a')
    expect(ringOf({ ...look, gapDegree: '20', gapPosition: 'right' }, 0)).toMatchObject({
      path: `M 50 50 m 46 0 a 46 46 0 1 1 -92 0 a 46 46 0 1 1 92 0`,
      done: `0 ${length}`,
    })
  })
})

// The first "percent" in the format is replaced, the second stays. 130 is limited to 100 and thus
// shown as a success, while -3 becomes 0 but keeps its error text.
it.each([
  [{ percent: '45', format: 'percent分 percent' }, '45分 percent', '45%'],
  [{ percent: null }, '0%', '0%'],
  [{ percent: 130 }, '成功', '100%'],
  [{ percent: -3, status: 'exception' }, '错误', '0%'],
])('a bar with %o says %s', (props, text, width) => {
  const shown = show(QorProgress, props)
  expect(shown.host.textContent).toBe(text)
  expect(shown.find('.bar').style.width).toBe(width)
  shown.close()
})

it('a second bar shows once the first has reached it, and the text may stand behind', async () => {
  const shown = show(QorProgress, { percent: 20, successPercent: 30, showInner: false, strokeWidth: '1em' })
  const width = () => shown.find('.success').style.width
  expect([width(), shown.find('.bar').style.height, shown.find('.info').textContent]).toEqual([
    '0%',
    '1em',
    '20%',
  ])
  // 50 has passed the `successPercent` of 30, so the second bar gets its width; at 20 it was 0%.
  await shown.set({ percent: 50 })
  expect(width()).toBe('30%')
  await shown.set({ percent: 100 })
  expect(shown.host.textContent).toBe('')
  expect(shown.find('.info .qor-icons')).toBeTruthy()
  shown.close()
})
