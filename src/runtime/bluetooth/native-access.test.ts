/*
 * Checks how the Bluetooth permission and the adapter's state are told on Android and on iOS, with
 * one hoisted object standing in for the plugin and the shell alike. Each test sets the platform
 * first and then imports the module.
 */
import { beforeEach, expect, test, vi } from 'vitest'

const phone = vi.hoisted(() => ({
  platform: 'android',
  initialize: vi.fn(),
  isEnabled: async () => true,
  checkPermissions: vi.fn(),
  requestPermissions: vi.fn(),
}))
vi.mock('@capacitor-community/bluetooth-le', () => ({ BleClient: phone, BluetoothLe: phone }))
vi.mock('../shell', () => ({ shell: phone }))
vi.mock('../device', () => ({ device: { facts: () => ({ osAndroidAPILevel: 33 }) } }))

beforeEach(() => {
  // The module remembers its initialisation, so without a fresh copy the iOS test would start out
  // as granted.
  vi.resetModules()
  phone.initialize.mockReset().mockResolvedValue(undefined)
})

test('Android tells the permission, and the switch once that is granted', async () => {
  phone.platform = 'android'
  const { bluetoothPermission, isBluetoothOn, requestAndroidPermissions } = await import('./native-access')
  phone.checkPermissions.mockResolvedValue({ BLUETOOTH_CONNECT: 'granted', BLUETOOTH_SCAN: 'prompt' })
  // One state that is neither granted nor denied makes the whole answer 'prompt', and
  // isBluetoothOn then returns before it initialises anything.
  expect([await bluetoothPermission.read(), await isBluetoothOn()]).toEqual(['prompt', false])
  expect(phone.initialize).not.toHaveBeenCalled()
  phone.checkPermissions.mockResolvedValue({ BLUETOOTH_CONNECT: 'granted', BLUETOOTH_SCAN: 'granted' })
  expect(await isBluetoothOn()).toBe(true)

  phone.requestPermissions.mockResolvedValue({
    BLUETOOTH_CONNECT: 'prompt-with-rationale',
    BLUETOOTH_SCAN: 'denied',
  })
  // Answers are sorted by how they begin, so 'prompt-with-rationale' counts as a prompt.
  expect(await requestAndroidPermissions(['android.permission.BLUETOOTH_SCAN'])).toEqual({
    granted: [],
    deniedPresent: ['android.permission.BLUETOOTH_CONNECT'],
    deniedAlways: ['android.permission.BLUETOOTH_SCAN'],
  })
  expect(phone.requestPermissions).toHaveBeenCalledWith({ permissions: ['BLUETOOTH_SCAN'] })
})

test('iOS is initialised only when asked, and only until it succeeds', async () => {
  phone.platform = 'ios'
  const { bluetoothPermission, isBluetoothOn } = await import('./native-access')
  expect([await bluetoothPermission.read(), await isBluetoothOn()]).toEqual([undefined, false])
  phone.initialize.mockRejectedValueOnce(new Error('BLE permission denied'))
  // A failure clears the remembered promise, so the second ask tries again. isBluetoothOn then
  // reuses that success, which leaves two calls.
  expect([await bluetoothPermission.ask(), await bluetoothPermission.ask()]).toEqual(['denied', 'granted'])
  expect(await isBluetoothOn()).toBe(true)
  expect(phone.initialize).toHaveBeenCalledTimes(2)
})
