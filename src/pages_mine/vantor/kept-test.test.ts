import { beforeEach, expect, test, vi } from 'vitest'
import { forgetTyped, typedItems } from '@/common/forms/typed-items'
import { clock } from '@/runtime/clock'
import { storage } from '@/runtime/storage'
import { $uStore } from '@/store'
import { findKeptTest, keepTest, type TimedRate } from './kept-test'

const TEST = { targets: { targetDuration: 10 }, devices: ['CL831-1'], time: 0, isPaused: false }
const rates = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, index): TimedRate => [from + index, 120])

const signIn = (uniquecode: string) => $uStore('vuex_user.userInfo', { uniquecode })

beforeEach(() => {
  localStorage.clear()
  signIn('stu1')
})

test('a test goes on after two reloads, and its thousandth sample costs no more than its first ones', () => {
  const set = vi.spyOn(storage, 'set')
  const first = keepTest(TEST)
  rates(0, 1000).forEach(first.add)
  const longest = Math.max(...set.mock.calls.map(([, value]) => JSON.stringify(value).length))
  expect(longest).toBeLessThan(1000)

  const second = keepTest(findKeptTest() ?? TEST)
  rates(1000, 1100).forEach(second.add)
  second.update({ time: 1101, isPaused: true })
  expect(findKeptTest()).toMatchObject({ ...TEST, time: 1101, isPaused: true, rates: rates(0, 1100) })
  second.end()
  second.add([1100, 120])
  expect(typedItems()).toEqual([])
})

test('a test that was left for long waits for a tap, even before its first heart rate', () => {
  keepTest(TEST).update({ time: 3, devices: ['renamed'] })
  expect(findKeptTest()).toMatchObject({ time: 3, devices: ['renamed'], isPaused: false })
  const nextDay = clock.now() + 86_400_000
  vi.spyOn(clock, 'now').mockReturnValue(nextDay)
  expect(findKeptTest()?.isPaused).toBe(true)
})

test('a new test takes the place of an older and longer one', () => {
  rates(0, 200).forEach(keepTest(TEST).add)
  rates(0, 70).forEach(keepTest(TEST).add)
  expect(findKeptTest()?.rates).toEqual(rates(0, 70))
})

test('a test is its member’s, and goes for good when they sign out', () => {
  const kept = keepTest(TEST)
  rates(0, 5).forEach(kept.add)
  signIn('stu2')
  expect(findKeptTest()).toBeUndefined()
  signIn('stu1')
  expect(findKeptTest()?.rates).toHaveLength(5)
  forgetTyped('stu1')
  kept.add([5, 120])
  expect(findKeptTest()).toBeUndefined()
})
