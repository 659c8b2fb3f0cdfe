/*
 * Pins how a search text becomes query fields, and which picture of a text serves as its cover.
 */
import { expect, it } from 'vitest'
import { coverOf, searchFields } from './article'

it('a date lists its year, in which texts are searched until the search is emptied', () => {
  expect(searchFields('2025-03-01', '2026')).toEqual({ date: '2025' })
  expect(searchFields('#2025-03-01', '2025')).toEqual({ date: '2025', search: '2025-03-01' })
  expect(searchFields('', '2025')).toEqual({ date: String(new Date().getFullYear()) })
})

// The case-sensitive pattern passes over "/b.JPG", so the third picture is the first match.
it('the cover is the first jpg or png', () => {
  expect(coverOf({ content: '<img src="/a.gif"><img src="/b.JPG"><img src="/c.png">' })).toBe('/c.png')
})
