/*
 * Checks single fixes, watches and distances with fake positioning services. The fakes either
 * report at once or hand their callback to the test, which then decides when a position or an
 * error arrives. The Android case loads the module anew, after the platform and the plugin have
 * been replaced.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { place } from './place'

/**
 * The null altitude must not appear in a fix: `toEqual` would fail on a null that isn't expected.
 */
const position = { coords: { latitude: 32.05, longitude: 118.79, accuracy: 12, altitude: null } }

afterEach(() => vi.unstubAllGlobals())

test('a fix is a plain record, and a device without positioning rejects readably', async () => {
  vi.stubGlobal('navigator', {
    geolocation: { getCurrentPosition: (found: (at: object) => void) => found(position) },
  })
  expect(await place.fix()).toEqual({ latitude: 32.05, longitude: 118.79, accuracy: 12 })
  vi.stubGlobal('navigator', {})
  await expect(place.fix()).rejects.toEqual({ errMsg: expect.stringContaining('getLocation:fail') })
})

test('a watch reports until it is stopped', async () => {
  const geolocation = { watchPosition: vi.fn().mockReturnValue(7), clearWatch: vi.fn() }
  vi.stubGlobal('navigator', { geolocation })
  const onFix = vi.fn()
  const stop = place.watch(onFix)
  const [report] = geolocation.watchPosition.mock.calls[0]
  report(position)
  stop()
  // A late report after `stop` must be dropped, so `onFix` stays at one call.
  report(position)
  expect(onFix).toHaveBeenCalledOnce()
  await vi.waitFor(() => expect(geolocation.clearWatch).toHaveBeenCalledWith(7))
})

test('on Android the web view takes over a watch that finds nothing, unless positions are refused', async () => {
  vi.stubGlobal('Capacitor', { getPlatform: () => 'android' })
  let answer = (_position: unknown, _error?: object) => {}
  const clearWatch = vi.fn()
  // Keeps the callback for the test and resolves to the watch's id, 'plugin'.
  const watchPosition = async (_options: object, callback: typeof answer) => ((answer = callback), 'plugin')
  const checkPermissions = async () => ({ location: 'granted', coarseLocation: 'granted' })
  // Unlike `vi.mock`, `doMock` isn't moved to the top, so it can use the local fakes, but it
  // affects later imports only.
  vi.doMock('@capacitor/geolocation', () => ({
    Geolocation: { checkPermissions, watchPosition, clearWatch },
  }))
  const geolocation = { watchPosition: vi.fn().mockReturnValue(7), clearWatch: vi.fn() }
  vi.stubGlobal('navigator', { geolocation })
  vi.resetModules()
  const [onFix, onError] = [vi.fn(), vi.fn()]
  const stop = (await import('./place')).place.watch(onFix, onError)
  // Until the plugin's watch has begun, `answer` does nothing, so the error is sent again at each
  // try.
  await vi.waitFor(() => {
    answer(null, { code: 'OS-PLUG-GLOC-0003' })
    expect(onError).toHaveBeenCalled()
  })
  expect(geolocation.watchPosition).not.toHaveBeenCalled()
  // This code starts the web view's watch at once, whereas the one before only reached `onError`.
  answer(null, { code: 'OS-PLUG-GLOC-0010' })
  geolocation.watchPosition.mock.calls[0][0](position)
  expect(onFix).toHaveBeenCalledOnce()
  stop()
  await vi.waitFor(() => expect(clearWatch).toHaveBeenCalledWith({ id: 'plugin' }))
  // Stopping has to end both watches, each by its own id.
  expect(geolocation.clearWatch).toHaveBeenCalledWith(7)
})

test('distances shrink eastwards with the latitude, and texts count as numbers', () => {
  expect(place.getDistance(0, 0, 1, 0)).toBeCloseTo(111195, 0)
  // A degree is about 111195 m along a meridian. At latitude 60 the cosine halves that eastwards:
  // 0.001 × 111195 × 0.5 ≈ 55.6 m.
  expect(place.getDistance('60', '10', '60', '10.001')).toBeCloseTo(55.6, 1)
})
