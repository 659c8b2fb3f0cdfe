import { expect, it } from 'vitest'
import { coverOf, searchFields } from './article'

it('a date lists its year, unless "#" makes it a text', () => {
  expect(searchFields('2025-03-01')).toEqual({ date: '2025' })
  expect(searchFields('#2025-03-01').search).toBe('2025-03-01')
})

it('the cover is the first jpg or png', () => {
  expect(coverOf({ content: '<img src="/a.gif"><img src="/b.JPG"><img src="/c.png">' })).toBe('/c.png')
})
