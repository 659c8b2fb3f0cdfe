/*
 * Checks `storage` with a working, a full and a forbidden `localStorage`, and that `credentials`
 * leaves nothing in it. The broken ones are simulated by replacing the global getter, which works
 * because `storage` looks up `localStorage` anew on each access.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { credentials } from './credentials'
import { storage } from './storage'
import { withoutRoom } from './storage.fixture'

// This doesn't empty the map in which `storage` keeps refused values. A test that leaves a key
// there would pass it on to the next one.
beforeEach(() => localStorage.clear())

test('values come back as they were written; what is no JSON reads as missing', () => {
  expect(storage.set('list', [1, { a: '中' }])).toBe(true)
  expect(storage.get('list')).toEqual([1, { a: '中' }])
  // `setText` stores the text as it is, whereas `set` would turn it into valid JSON.
  storage.setText('text', '{broken')
  expect(storage.get('text')).toBeUndefined()
  expect(storage.keys().sort()).toEqual(['list', 'text'])
  storage.remove('list')
  expect(storage.get('list')).toBeUndefined()
})

test('a full storage keeps the newest value in memory until there is room again', () => {
  storage.set('a', 'old')
  const full = vi.spyOn(globalThis, 'localStorage', 'get').mockReturnValue(withoutRoom(localStorage))
  expect(storage.set('a', 'new')).toBe(false)
  // The stored text is still `"old"`, but the value in memory takes precedence.
  expect(storage.get('a')).toBe('new')
  full.mockRestore()
  expect(storage.set('a', 'newer')).toBe(true)
  expect(localStorage.getItem('a')).toBe('"newer"')
})

test('a forbidden storage behaves like an empty one that forgets at the end', () => {
  vi.spyOn(globalThis, 'localStorage', 'get').mockImplementation(() => {
    throw new DOMException('denied', 'SecurityError')
  })
  expect(storage.get('a')).toBeUndefined()
  expect(storage.set('a', 1)).toBe(false)
  expect([storage.get('a'), storage.keys()]).toEqual([1, ['a']])
  storage.remove('a')
  expect(storage.get('a')).toBeUndefined()
})

test('secrets are written in order, an empty one is gone, and none reaches the storage', async () => {
  void credentials.write('pwd', 'first')
  void credentials.write('pwd', 'second')
  void credentials.write('openid', 'wx')
  void credentials.write('openid', '')
  // The writes weren't awaited, so this result needs the read to come after all four.
  expect(await credentials.read(['pwd', 'openid', 'appleid'])).toEqual({ pwd: 'second' })
  expect(localStorage).toHaveLength(0)
})
