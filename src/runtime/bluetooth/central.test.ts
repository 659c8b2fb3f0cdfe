/*
 * Runs the real `Central` and `Link` against a fake driver, so that a call passes through the
 * whole path of lookup, queue and error conversion. Each test builds its own set with `setUp`, and
 * nothing carries over between them. To play the part of the phone or the device, a test takes the
 * callback that was handed to a mock out of its recorded calls and invokes it.
 */
import type { BleCharacteristic } from '@capacitor-community/bluetooth-le'
import { expect, test, vi } from 'vitest'
import { Central } from './central'
import type { Driver, Gatt } from './driver'

function characteristic(uuid: string, able: Partial<BleCharacteristic['properties']>): BleCharacteristic {
  const none = { broadcast: false, read: false, write: false, writeWithoutResponse: false, notify: false }
  return {
    uuid,
    descriptors: [],
    properties: { ...none, indicate: false, authenticatedSignedWrites: false, ...able },
  }
}

/**
 * The ids are in upper case here but in lower case in the fake's list, so every lookup also has to
 * ignore case.
 */
const at = (characteristicId: string) => ({ deviceId: 'A', serviceId: 'FFF0', characteristicId })
/**
 * The view starts behind a stray byte of its buffer. Code that copied the whole buffer would turn
 * `view(86)` into 238, 86.
 */
const view = (...bytes: number[]) => new DataView(Uint8Array.of(0xee, ...bytes).buffer, 1)
const bytesIn = (buffer: ArrayBuffer) => [...new Uint8Array(buffer)]

/** A phone with one device in range. */
function setUp() {
  const characteristics = [
    characteristic('fff1', { read: true, notify: true }),
    characteristic('fff2', { writeWithoutResponse: true }),
    characteristic('fff3', { write: true, writeWithoutResponse: true }),
  ]
  // With `spy` the functions keep their behaviour and record their calls. A value set for one call
  // is used up, and then the default answers again.
  const gatt = vi.mockObject<Gatt>(
    {
      connect: async () => undefined,
      disconnect: async () => undefined,
      getDevices: async () => [],
      getConnectedDevices: async () => [],
      getServices: async () => [{ uuid: 'fff0', characteristics }],
      read: async () => view(86),
      readRssi: async () => -60,
      write: async () => undefined,
      writeWithoutResponse: async () => undefined,
      startNotifications: async () => undefined,
      stopNotifications: async () => undefined,
    },
    { spy: true },
  )
  const driver = {
    gatt,
    echoesReads: false,
    initialize: vi.fn<Driver['initialize']>(async () => undefined),
    isOn: vi.fn(async () => true),
    startScan: vi.fn<Driver['startScan']>(async () => undefined),
    stopScan: async () => undefined,
  }
  return { central: new Central(async () => driver), driver, gatt }
}

test('a refused permission and a radio that is off have their codes, and neither is final', async () => {
  const { central, driver } = setUp()
  await expect(central.adapterState()).rejects.toMatchObject({ code: 10000 })
  // The message is matched to 10002. `Central` then forgets the failed driver, so the next call
  // initializes again instead of repeating the old rejection.
  driver.initialize.mockRejectedValueOnce(new Error('BLE permission denied'))
  await expect(central.openAdapter()).rejects.toMatchObject({ code: 10002 })
  driver.isOn.mockResolvedValueOnce(false)
  await expect(central.openAdapter()).rejects.toMatchObject({ code: 10001 })
  await central.openAdapter()
  expect(await central.adapterState()).toEqual({ available: true, discovering: false })
})

test('advertising data begins with the company id, low byte first', async () => {
  const { central, driver } = setUp()
  const found = new Promise<ArrayBuffer | undefined>((resolve) =>
    central.onDeviceFound(({ devices }) => resolve(devices[0].advertisData)),
  )
  await central.startDiscovery()
  // 0x0db2 is split into 0xb2 and 0x0d, which are put before the payload 0xa1.
  driver.startScan.mock.calls[0][1]({ device: { deviceId: 'A' }, manufacturerData: { [0x0db2]: view(0xa1) } })
  expect(bytesIn((await found) ?? new ArrayBuffer(0))).toEqual([0xb2, 0x0d, 0xa1])
})

test('each characteristic gets the kind of write that it takes', async () => {
  const { central, gatt } = setUp()
  await central.connect('A')
  expect((await central.characteristics('A', 'FFF0')).map(({ properties }) => properties.write)).toEqual([
    false,
    true,
    true,
  ])
  // The four writes start at once and wait in the link's queue. Each failure is turned into its
  // code, so that one refusal doesn't end `Promise.all`.
  const results = await Promise.all(
    ['FFF1', 'FFF2', 'FFF3', 'FFF4'].map((id) =>
      central.write(at(id), new ArrayBuffer(1)).then(
        () => 0,
        ({ code }) => code,
      ),
    ),
  )
  // FFF1 exists but can't be written, hence 10007. FFF4 isn't in the service, hence 10005.
  expect(results).toEqual([10007, 0, 0, 10005])
  expect(
    [gatt.writeWithoutResponse, gatt.write].map(({ mock }) => mock.calls.map((call) => call[2])),
  ).toEqual([['FFF2'], ['FFF3']])
})

test.each([false, true])('a read value arrives once, where reads echo: %s', async (echoesReads) => {
  const { central, driver, gatt } = setUp()
  driver.echoesReads = echoesReads
  const values: number[][] = []
  central.onValue(({ value }) => values.push(bytesIn(value)))
  await central.connect('A')
  await central.read(at('FFF1'))
  await central.setNotify(at('FFF1'), true)
  await central.read(at('FFF1'))
  // Where reads echo, the second read reports nothing itself, and this notification delivers its
  // value. Either way there are two values, not three.
  if (echoesReads) gatt.startNotifications.mock.calls[0][3](view(86))
  expect(values).toEqual([[86], [86]])
})

test('connections are shared, end once with the radio, and can be called off', async () => {
  const { central, driver, gatt } = setUp()
  const reports: boolean[] = []
  central.onConnectionChange(({ connected }) => reports.push(connected))
  // The first message contains "timeout" and becomes 10012. The second matches no pattern, so it
  // gets the fallback of `connect`, 10003.
  gatt.connect
    .mockRejectedValueOnce(new Error('Connection timeout.'))
    .mockRejectedValueOnce(new Error('GATT_ERROR'))
  await expect(central.connect('A', 5000)).rejects.toMatchObject({ code: 10012 })
  await expect(central.connect('A')).rejects.toMatchObject({ code: 10003 })
  await Promise.all([central.connect('A'), central.connect('A')])
  await expect(central.connect('A')).rejects.toMatchObject({ code: 10010 })
  expect(await central.connectedDevices()).toEqual([{ deviceId: 'A', name: '' }])

  driver.initialize.mock.calls[0][0](false)
  // The radio's switch has already dropped the link, so this late report of the same loss must not
  // emit a second `false`.
  gatt.connect.mock.lastCall?.[1]?.('A')
  await expect(central.services('A')).rejects.toMatchObject({ code: 10006 })

  // There is no link yet, so `disconnect` only marks the attempt. Once the device has connected,
  // the attempt sees the mark, disconnects by itself and rejects. That is the one recorded
  // disconnect, and no connection is reported.
  const attempt = central.connect('A')
  await central.disconnect('A')
  await expect(attempt).rejects.toMatchObject({ code: 10003 })
  expect([reports, gatt.disconnect.mock.calls]).toEqual([[true, false], [['A']]])
})
