/*
 * Checks how chart data becomes parts, arcs, tables, chart options and tooltips. The tests call
 * these functions directly, without drawing a chart. Those for lines and columns share one data
 * set with a gap and a series that is too short.
 */
import { describe, expect, it } from 'vitest'
import { entriesOf, partsOf, shareOf, tableOf, type ChartData } from './data'
import { axisOption, valuesAt } from './option'
import { tipOf } from './tip'

it('reads the parts of a whole, whose colours repeat', () => {
  const data = {
    series: [
      {
        data: [
          { name: 'a', value: '3' },
          { name: 'b', value: null, color: 'red' },
          { name: 'c', value: 2 },
        ],
      },
    ],
  }
  // Colours go by position: 'c' has index 2, and 2 % 2 leads back to 'blue'. The part with its own
  // red still uses up a position.
  expect(partsOf(data, ['blue', 'green'])).toEqual([
    { name: 'a', value: 3, color: 'blue' },
    { name: 'b', value: 0, color: 'red' },
    { name: 'c', value: 2, color: 'blue' },
  ])
  expect(partsOf({})).toEqual([])
})

it.each([
  ['0.29', 0.29],
  [1.4, 1],
  [-1, 0],
  ['-', 0],
])('an arc of %s is drawn as %s', (data, share) => expect(shareOf({ series: [{ data }] })).toBe(share))

describe('lines and columns', () => {
  it('are a table for those who listen', () => {
    expect(tableOf(data)).toEqual([
      ['', '分数', '平均'],
      ['9月', '80', '70'],
      ['10月', '', ''],
    ])
    // 1000 positions exceed the limit of 100 rows, so there is no table at all.
    expect(tableOf({ ...data, categories: Array(1000).fill('1s') })).toEqual([])
  })

  // The test above may use this, since test bodies run after the whole `describe` callback.
  const data: ChartData = {
    categories: ['9月', '10月'],
    series: [
      { name: '分数', data: [80, null] },
      { name: '平均', type: 'column', stack: true, data: [70] },
    ],
  }
  const entries = entriesOf(data)
  const look = { type: 'line' as const, axisName: '', inverted: true }

  it('tells of a position what is known, a gap as a dash and a hidden series not at all', () => {
    const texts = (hidden: number[]) => valuesAt(1, data, entries, hidden).map(({ text }) => text)
    // `null` is a known gap and shows as a dash. The second series has no entry at index 1, so its
    // value defaults to 0.
    expect(texts([])).toEqual(['10月', '分数：–', '平均：0'])
    expect(texts([0])).toEqual(['10月', '平均：0'])
  })

  it('keeps the colours of what stays, and puts the first rank on top', () => {
    const { series, yAxis } = axisOption(data, entries, look, [0])
    // Hiding series 0 must not hand its colour to the one that moves up.
    expect(series).toMatchObject([{ type: 'bar', stack: 'all', itemStyle: { color: entries[1].color } }])
    expect(yAxis).toMatchObject({ inverse: true, min: 1 })
  })
})

it('shows names as text', () => {
  const tip = tipOf([{ text: '<img src=x onerror=alert(1)>：3', color: ['red', 'blue'] }])
  expect(tip.querySelector('img')).toBeNull()
  expect(tip.textContent).toBe('<img src=x onerror=alert(1)>：3')
})
