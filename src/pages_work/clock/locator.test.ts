import { afterEach, expect, test, vi } from 'vitest'
import { api } from '@/lib/api'
import { place } from '@/runtime/place'
import { Locator } from './locator'

const mayLocate = vi.hoisted(() => vi.fn(async () => true))
vi.mock(import('@/common/location'), async (load) => ({ ...(await load()), mayLocate }))
const phone = { checkLocation: () => true, openLocation() {}, getAccurace() {} }
afterEach(() => vi.useRealTimers())

test('places are asked for again after ten metres, and no fix is taken after the end', async () => {
  vi.useFakeTimers()
  let north = 0
  const fix = vi
    .spyOn(place, 'fix')
    .mockImplementation(async () => ({ latitude: north / 111195, longitude: 118, accuracy: 5 }))
  const query = vi
    .spyOn(api, 'clockinGetLocation')
    .mockResolvedValue({ status: 200, data: [{ title: '南门' }] })
  const locator = new Locator()
  locator.reset(1)
  await locator.getLocation(phone)
  for (const [metres, queries] of [
    [9.4, 1],
    [9.6, 2],
  ]) {
    north = metres
    await vi.advanceTimersByTimeAsync(60000)
    expect(query).toHaveBeenCalledTimes(queries)
  }
  locator.reset()
  await vi.advanceTimersByTimeAsync(60000)
  expect(fix).toHaveBeenCalledTimes(3)
})

test('a punch waits for a slow first fix, but not after it has failed', async () => {
  let fail = () => {}
  vi.spyOn(place, 'fix').mockReturnValue(new Promise((_resolve, reject) => (fail = reject)))
  const locator = new Locator()
  locator.reset(1)
  const locating = locator.getLocation(phone)
  expect(locator.isBusy).toBe(true)
  fail()
  await locating
  expect(locator.isBusy).toBe(false)
})

test('a refused permission is told apart from a search that goes on, until it is given', async () => {
  mayLocate.mockResolvedValueOnce(false)
  vi.spyOn(place, 'fix').mockResolvedValue({ latitude: 31, longitude: 118, accuracy: 5 } as never)
  vi.spyOn(api, 'clockinGetLocation').mockResolvedValue({ status: 200, data: [{ title: '南门' }] })
  const locator = new Locator()
  locator.reset(1)
  await locator.getLocation(phone)
  expect([locator.isRefused, locator.isRunning]).toEqual([true, false])
  await locator.getLocation(phone)
  expect([locator.isRefused, locator.chosen?.title]).toEqual([false, '南门'])
  locator.reset()
})
