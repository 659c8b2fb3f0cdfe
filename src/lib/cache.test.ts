/*
 * Moves a fake clock to either side of an entry's end to check when values written with
 * `cache.add` expire. Storage is emptied before each test, so none sees another's entries.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cache } from './cache'

beforeEach(() => {
  localStorage.clear()
  vi.useFakeTimers()
})
afterEach(() => vi.useRealTimers())

test('a count of the day ends within the first hour after midnight, however often it was written', () => {
  vi.setSystemTime(new Date(2025, 4, 12, 13, 45))
  expect(Number(cache.get('holdnum'))).toBe(0)
  // 11 hours from 13:45 end at 00:45, and the later writes keep that end.
  cache.add('holdnum', 1, 3600 * (24 - 13))
  cache.add('holdnum', 2)
  vi.setSystemTime(new Date(2025, 4, 13, 0, 44))
  cache.add('holdnum', 3)
  expect(cache.get('holdnum')).toBe(3)
  vi.setSystemTime(new Date(2025, 4, 13, 0, 45))
  expect(cache.get('holdnum')).toBeNull()
})

test('what is written after the time is over lasts as long as the first did', () => {
  cache.add('holdnum', 1, 10)
  cache.add('note', 'stays')
  vi.advanceTimersByTime(10_000)
  // An entry is over at exactly `until`, so this write starts 10 new seconds.
  cache.add('holdnum', 2)
  vi.advanceTimersByTime(9_999)
  expect(cache.get('holdnum')).toBe(2)
  vi.advanceTimersByTime(1)
  expect([cache.get('holdnum'), cache.get('note')]).toEqual([null, 'stays'])
})
