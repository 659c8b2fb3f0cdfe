/*
 * Runs the permission store against a fake navigator and mocked phone plugins. Each test loads its
 * own copy of the modules through `fresh`, so the snapshot, the switches and the queue of
 * questions start anew, while what was stored lasts for the whole test and can stand for an
 * earlier run. Tests of the native shell must set `isNative` on the device module imported after
 * `fresh`, before the first call that picks the sources. The fake permission query reads `browser`
 * live, so changing that record changes what the next check finds.
 */
import { Filesystem } from '@capacitor/filesystem'
import { LocalNotifications } from '@capacitor/local-notifications'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

vi.mock('@capacitor/local-notifications', () => ({
  LocalNotifications: { checkPermissions: vi.fn(), requestPermissions: vi.fn() },
}))
vi.mock('@capacitor/filesystem', () => ({
  Filesystem: { checkPermissions: async () => ({ publicStorage: 'prompt' }), requestPermissions: vi.fn() },
}))
// `isLocationOn` takes this rejection for a location service that is switched off.
vi.mock('@capacitor/geolocation', () => ({
  Geolocation: { checkPermissions: () => Promise.reject(new Error('location services are off')) },
}))

/** The browser's permission states, by its own names. */
let browser: Record<string, string>
const getUserMedia = vi.fn()
const stop = vi.fn()

async function fresh() {
  // Dropping the module cache also renews './device' and the native sources, whose constants are
  // worked out on loading. An import of './device' after this call gets the same copy that the
  // permissions use.
  vi.resetModules()
  return (await import('./permissions')).permissions
}

beforeEach(() => {
  browser = { camera: 'prompt', microphone: 'denied', geolocation: 'prompt' }
  stop.mockClear()
  // The reset drops a rejection set by an earlier test. Granting the camera here as well lets the
  // next query report the new state, as a real browser would.
  getUserMedia.mockReset().mockImplementation(async () => {
    browser.camera = 'granted'
    return { getTracks: () => [{ stop }] }
  })
  vi.stubGlobal('navigator', {
    userAgent: navigator.userAgent,
    permissions: { query: async ({ name }: { name: string }) => ({ state: browser[name] }) },
    mediaDevices: { getUserMedia },
    geolocation: {
      // Code 3 is a timeout. Only code 1 means a refusal, so `request` must answer 'granted'.
      getCurrentPosition: (_: unknown, fail: (error: { code: number }) => void) => fail({ code: 3 }),
    },
  })
})

afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

it('answers at once from the last look, and looks again on the return to the app', async () => {
  const permissions = await fresh()
  // Nothing has been read or stored yet, so the fallback is 'prompt', although the browser would
  // say 'denied'.
  expect(permissions.state('microphone')).toBe('prompt')
  await permissions.refresh()
  expect(permissions.state('microphone')).toBe('denied')
  expect(permissions.state('files')).toBe('granted')
  expect(permissions.state('contacts')).toBe('unsupported')

  browser.microphone = 'granted'
  // The first `refresh` registered the listener for this. The new look runs in the background,
  // hence the wait below.
  document.dispatchEvent(new Event('visibilitychange'))
  await vi.waitFor(() => expect(permissions.state('microphone')).toBe('granted'))
})

it('asks once, lets go of the camera and remembers the answer', async () => {
  const permissions = await fresh()
  expect(await permissions.request('camera')).toBe('granted')
  expect(stop).toHaveBeenCalledOnce()
  expect(permissions.state('camera')).toBe('granted')
  // The check before the question now reads 'granted', so the camera isn't opened again.
  expect(await permissions.request('camera')).toBe('granted')
  expect(getUserMedia).toHaveBeenCalledOnce()
})

it('tells a no for now from a no for good, and both from a missing device', async () => {
  const permissions = await fresh()
  const refuse = (name: string) => getUserMedia.mockRejectedValue(new DOMException('', name))
  refuse('NotAllowedError')
  expect(await permissions.request('camera')).toBe('prompt')
  // A 'denied' state doesn't stop `request` from asking. The answer after the refusal comes from
  // the browser's state: 'prompt' for the camera, 'denied' here.
  expect(await permissions.request('microphone')).toBe('denied')
  refuse('NotFoundError')
  expect(await permissions.request('camera')).toBe('unsupported')
  // The check reads 'prompt' again and replaces the 'unsupported' kept from the last answer, so
  // the question is put once more. A device in use by another app counts as granted.
  refuse('NotReadableError')
  expect(await permissions.request('camera')).toBe('granted')
})

it('takes a position that could not be found for a yes', async () => {
  expect(await (await fresh()).request('location')).toBe('granted')
})

it('opens no settings from a browser', async () => {
  await expect((await fresh()).openSettings()).rejects.toEqual({ errMsg: expect.any(String) })
})

it('asks the phone inside the native shell', async () => {
  vi.mocked(LocalNotifications.checkPermissions).mockResolvedValue({ display: 'prompt-with-rationale' })
  vi.mocked(LocalNotifications.requestPermissions).mockResolvedValue({ display: 'denied' })
  const permissions = await fresh()
  const { device } = await import('./device')
  device.isNative = true
  await permissions.refresh()
  expect(permissions.state('notifications')).toBe('refused')
  expect(permissions.state('files')).toBe('prompt')
  expect(await permissions.request('notifications')).toBe('denied')
  // The switch starts as true, so false proves that `refresh` has looked.
  expect(permissions.isSwitchedOn('location')).toBe(false)
})

it('keeps a yes to camera and microphone, which a shell’s web view calls open questions for ever', async () => {
  const permissions = await fresh()
  const { device } = await import('./device')
  device.isNative = true
  getUserMedia.mockResolvedValue({ getTracks: () => [] })
  for (const kind of ['camera', 'microphone'] as const) {
    // The native sources don't read this state for the two kinds, so it must not replace the yes.
    browser[kind] = 'prompt'
    expect(await permissions.request(kind)).toBe('granted')
    expect(await permissions.check(kind)).toBe('granted')
  }
  // A second copy of the modules has an empty snapshot and knows the yes only from storage.
  const nextRun = await fresh()
  ;(await import('./device')).device.isNative = true
  expect(await nextRun.check('camera')).toBe('granted')
  // The user may have withdrawn the permission in the phone's settings.
  getUserMedia.mockRejectedValue(new DOMException('', 'NotAllowedError'))
  // A stored yes is good enough for `check`, but `request` looks at the snapshot only and
  // therefore asks again.
  expect(await nextRun.request('camera')).toBe('prompt')
  expect(await (await fresh()).check('camera')).toBe('prompt')
})

it('puts no question between a tap and the camera on iOS 15, which would then stay closed', async () => {
  vi.stubGlobal('Capacitor', { getPlatform: () => 'ios' })
  const askCamera = async () => {
    // Whether asking would use up the tap is decided once, when the native sources load, so each
    // round needs a new copy.
    const permissions = await fresh()
    const { device } = await import('./device')
    device.isNative = true
    return permissions.request('camera')
  }
  expect(await askCamera()).toBe('granted')
  expect(getUserMedia).not.toHaveBeenCalled()
  // With `showPicker` present, the system counts as newer than iOS 15, and the question is put
  // through `getUserMedia`.
  Object.assign(HTMLInputElement.prototype, { showPicker: vi.fn() })
  await askCamera()
  expect(getUserMedia).toHaveBeenCalledOnce()
  Reflect.deleteProperty(HTMLInputElement.prototype, 'showPicker')
})

it('puts one question after the other to a phone', async () => {
  vi.mocked(LocalNotifications.checkPermissions).mockResolvedValue({ display: 'prompt' })
  // Replaced by the resolver of the promise below, which keeps the first question open until the
  // test answers it.
  let answer = (_: { display: 'granted' }) => {}
  vi.mocked(LocalNotifications.requestPermissions).mockReturnValue(
    new Promise((resolve) => (answer = resolve)),
  )
  const storage = vi.mocked(Filesystem.requestPermissions).mockResolvedValue({ publicStorage: 'granted' })
  const permissions = await fresh()
  const { device } = await import('./device')
  device.isNative = true
  const first = permissions.request('notifications')
  await vi.waitFor(() => expect(LocalNotifications.requestPermissions).toHaveBeenCalled())
  const second = permissions.request('files')
  // Leaves the second request time to reach the plugin if it weren't held back by the first.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(storage).not.toHaveBeenCalled()
  answer({ display: 'granted' })
  expect(await Promise.all([first, second])).toEqual(['granted', 'granted'])
})
