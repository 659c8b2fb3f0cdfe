/*
 * Runs the Bluetooth library against a fake adapter group, with simulated time. Before each test
 * the modules are loaded afresh, because the library keeps its state (adapter, scan,
 * subscriptions) in module variables that would otherwise leak from one test to the next. A test
 * sets how the fake's methods answer, calls the library, moves the clock with pass() and sends
 * reports with emit(). It then checks both the results and the calls that reached the fake. The
 * last test does the same through the class for a single device.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { Characteristic } from '@/runtime/bluetooth'
import { BLE_CODE } from '@/runtime/bluetooth/failures'

const OK = { errMsg: 'ok' }
const pending = () => new Promise<never>(() => undefined)

/**
 * Stands in for the platform's Bluetooth. Every method succeeds with OK until a test changes it.
 * There is one listener for each kind of report, so a later registration replaces the earlier one,
 * and emit() does nothing if nobody listens.
 */
function fakeGroup() {
  const listeners = new Map<string, (report: object) => void>()
  const on = (name: string) => (listener: (report: object) => void) => {
    listeners.set(name, listener)
    return () => listeners.delete(name)
  }
  const succeeds = () => vi.fn(async (..._values: unknown[]): Promise<unknown> => OK)
  return {
    emit: (name: string, report: object) => listeners.get(name)?.(report),
    onAdapterChange: on('adapter'),
    onDeviceFound: on('found'),
    onConnectionChange: on('connection'),
    onValue: on('value'),
    openAdapter: succeeds(),
    closeAdapter: succeeds(),
    requestEnable: succeeds(),
    requestPermissions: succeeds(),
    isLocationOn: succeeds(),
    startDiscovery: succeeds(),
    stopDiscovery: succeeds(),
    discoveredDevices: succeeds(),
    connectedDevices: succeeds(),
    connect: succeeds(),
    disconnect: succeeds(),
    services: succeeds(),
    characteristics: succeeds(),
    setNotify: succeeds(),
    read: succeeds(),
    write: succeeds(),
  }
}

let group: ReturnType<typeof fakeGroup>
let ble: typeof import('./ble')
/**
 * Read by the mocked device facts at the time of the call, so a test can change it after the
 * import. 0 stands for iOS.
 */
let androidLevel = 0
const openSettings = vi.fn()

beforeEach(async () => {
  group = fakeGroup()
  androidLevel = 0
  openSettings.mockReset().mockResolvedValue(undefined)
  // The order matters: the registry is emptied and the mocks are registered before the import,
  // since doMock() only affects modules that are imported after it.
  vi.resetModules()
  vi.doMock('@/runtime/bluetooth', () => ({ bluetooth: group, BLE_CODE }))
  vi.doMock('@/runtime/permissions', () => ({ permissions: { openSettings } }))
  vi.doMock('@/runtime/device', () => ({
    device: { facts: () => ({ osAndroidAPILevel: androidLevel, osName: androidLevel ? 'android' : 'ios' }) },
  }))
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(console, 'debug').mockReturnValue()
  ble = await import('./ble')
  vi.useFakeTimers()
})
afterEach(() => void vi.useRealTimers())

/**
 * Even 0 ms is useful: it lets waiting promise callbacks run, so that a call gets past its
 * preparations.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

/** Tells whether a promise is still pending, resolved or rejected. */
function watch(promise: Promise<unknown>) {
  // Stays empty while the promise is pending. toEqual() can't tell that from a promise resolved
  // with undefined; toStrictEqual() can. Handling the rejection here also keeps it from being
  // reported as unhandled.
  const state: { value?: unknown; reason?: unknown } = {}
  promise.then(
    (value) => (state.value = value),
    (reason) => (state.reason = reason),
  )
  return state
}

function android(level: number, granted: string[]) {
  androidLevel = level
  group.requestPermissions.mockResolvedValue({ granted: granted.map((name) => `android.permission.${name}`) })
}

describe('adapter', () => {
  test('a second open answers -1, while a connection waits for the first', async () => {
    // The adapter takes 100 ms to fail, which leaves time for the other calls to arrive while it
    // is still being opened.
    group.openAdapter.mockReturnValue(new Promise((_, reject) => setTimeout(reject, 100, { errCode: 10001 })))
    const [first, link] = [watch(ble.open()), watch(ble.connect('A'))]
    expect(await ble.open()).toBe(-1)
    await pass(100)
    const off = { reason: { code: 10001, errMsg: '' } }
    expect([first, link]).toEqual([off, off])
    expect(group.connect).not.toHaveBeenCalled()

    // The failure has marked the adapter as unavailable, so connect() opens it again, and read()
    // waits for that same attempt. Together with the failed one that makes two calls.
    group.openAdapter.mockResolvedValue(OK)
    expect(await Promise.all([ble.connect('A'), ble.read('A', 's', 'c')])).toEqual([OK, OK])
    expect(group.openAdapter).toHaveBeenCalledTimes(2)
  })

  test('Android asks for its permissions before it asks to switch on', async () => {
    android(31, ['BLUETOOTH_CONNECT'])
    await expect(ble.open()).rejects.toMatchObject({ code: 10002 })
    expect(group.requestEnable).not.toHaveBeenCalled()
    android(31, ['BLUETOOTH_CONNECT', 'BLUETOOTH_SCAN'])
    // Switching on fails with a code other than the one for a denial, so it is reported as 10000
    // and not as 10002.
    group.requestEnable.mockRejectedValueOnce({ code: 10008 })
    await expect(ble.open()).rejects.toMatchObject({ code: 10000 })
    // Code 10008 means neither that Bluetooth is unsupported nor that it is off, so open() still
    // succeeds and leaves the error to a later operation.
    group.openAdapter.mockRejectedValue({ code: 10008 })
    expect(await ble.open()).toBe(true)
  })

  test('the first report passes, a repeat doesn’t, and a second listener is turned away', async () => {
    const [listener, second] = [vi.fn(), vi.fn()]
    ble.onAdapterChange(listener)
    ble.onAdapterChange(second)
    await ble.open()
    // The first report passes because none has been recorded before, the second equals it and is
    // dropped, and the third differs in discovering. The rejected second listener is called once,
    // with false.
    for (const discovering of [false, false, true]) group.emit('adapter', { available: true, discovering })
    expect(listener.mock.calls.map(([report]) => report.discovering)).toEqual([false, true])
    expect(second.mock.calls).toEqual([[false]])
  })

  // The first call fails but still counts as closed, so the second answers true without asking the
  // adapter. The forced call asks again and fails again.
  test('closes once unless forced', async () => {
    group.closeAdapter.mockRejectedValue({})
    expect([await ble.close(), await ble.close(), await ble.close(true)]).toEqual([false, true, false])
  })
})

describe('scan', () => {
  const report = {
    devices: [{ deviceId: 'A', advertisData: Uint8Array.of(0xb2, 0x0d).buffer }, { deviceId: 'B' }],
  }

  // The second scan replaces the first, so the first limit of 5 s passes without a rejection. The
  // second scan ends at exactly 10 s, which is why the clock stops at 9999 ms and then moves by 1.
  // The false passed to it gives the advertised bytes in lower case, and a report without devices
  // arrives as an empty list.
  test('only the latest scan gets devices, and a time limit ends with its scan', async () => {
    const [early, late] = [vi.fn(), vi.fn()]
    const first = watch(ble.start({ timeout: 5 }, early))
    await pass()
    group.emit('found', report)
    const second = watch(ble.start({ timeout: 10 }, late, false))
    await pass(9999)
    group.emit('found', report)
    group.emit('found', {})
    expect(early.mock.calls).toMatchObject([[[{ advertisDatas: 'B2:0D' }, { deviceId: 'B' }]]])
    expect(late.mock.calls).toMatchObject([[[{ advertisDatas: 'b2:0d' }, { deviceId: 'B' }]], [[]]])
    expect(group.startDiscovery.mock.lastCall?.[0]).toEqual({ timeout: 10, allowDuplicatesKey: true })
    expect([first, second, group.stopDiscovery.mock.calls.length]).toEqual([{}, {}, 1])
    await pass(1)
    group.emit('found', report)
    expect(second).toEqual({ reason: { code: 500, errMsg: '取消蓝牙搜索' } })
    expect(late).toHaveBeenCalledTimes(2)
  })

  test('a connection stops the scan, and a scan stopped while preparing never begins', async () => {
    watch(ble.start({ timeout: 10 }))
    await pass()
    await ble.connect('A')
    // No timer may be left, or the limit of the stopped scan would still fire during the
    // connection.
    expect([group.stopDiscovery.mock.calls.length, vi.getTimerCount()]).toEqual([1, 0])
    // stop() is called before the scan has finished preparing, so the only discovery counted below
    // is that of the first scan.
    watch(ble.start())
    await ble.stop()
    await pass()
    expect(group.startDiscovery).toHaveBeenCalledOnce()
  })

  // The columns are API level, granted permissions, location service, expected code and settings
  // page. Coarse location is enough up to API 28 but not at 29. At 31 the location service no
  // longer matters, so false does no harm there, and at 0 nothing is checked.
  test.each([
    [29, ['ACCESS_COARSE_LOCATION'], true, 10002, 'APPLICATION_DETAILS_SETTINGS'],
    [28, ['ACCESS_COARSE_LOCATION'], true, undefined, undefined],
    [26, ['ACCESS_FINE_LOCATION'], false, 10016, 'LOCATION_SOURCE_SETTINGS'],
    [31, ['BLUETOOTH_CONNECT', 'BLUETOOTH_SCAN'], false, undefined, undefined],
    [0, [], false, undefined, undefined],
  ])('API %i with %o and location %s', async (level, granted, isLocationOn, code, screen) => {
    android(level, granted)
    group.isLocationOn.mockResolvedValue(isLocationOn)
    const scan = watch(ble.start())
    await pass()
    expect(scan).toEqual(code ? { reason: expect.objectContaining({ code }) } : {})
    expect([openSettings.mock.lastCall?.[0], group.startDiscovery.mock.calls.length]).toEqual([
      screen,
      code ? 0 : 1,
    ])
  })

  test('a refused scan passes its failure on and leaves no timer', async () => {
    // The adapter's message alone shows that the location service is off. That opens the settings
    // page, but the caller still gets the original object.
    const refusal = { errMsg: 'scan:fail Location services are off' }
    group.startDiscovery.mockRejectedValue(refusal)
    await expect(ble.start({ timeout: 10 })).rejects.toBe(refusal)
    expect([openSettings.mock.calls, vi.getTimerCount()]).toEqual([[['LOCATION_SOURCE_SETTINGS']], 0])
  })
})

describe('connections', () => {
  test('small time limits are seconds', async () => {
    // Limits below 30 are taken as seconds, so 29 becomes 29000 ms while 30 stays 30 ms. 0 means
    // no limit and is passed on as undefined.
    for (const limit of [29, 30, 0]) await ble.connect('A', limit)
    expect(group.connect.mock.calls.map(([, limit]) => limit)).toEqual([29000, 30, undefined])
    await expect(ble.connect('')).rejects.toBe('deviceId is null')
    await expect(ble.read('A', 's', '')).rejects.toBe('characteristicId is null')
  })

  test('only an immediate repeat of a report is dropped', () => {
    const listener = vi.fn()
    ble.onConnectChange(listener)
    // The report without an id is dropped. The last A passes because B was reported in between.
    for (const deviceId of ['A', 'A', 'B', '', 'A']) group.emit('connection', { deviceId, connected: true })
    expect(listener.mock.calls.map(([{ deviceId }]) => deviceId)).toEqual(['A', 'B', 'A'])
  })

  test('subscribing again pauses; disconnecting cancels each subscription once, failing or not', async () => {
    await ble.notify('A', 's', 'c')
    // A repeated subscription is first switched off, then on again after 500 ms. At 499 ms the
    // fake has therefore seen only true and false.
    const again = watch(ble.notify('A', 's', 'c'))
    await pass(499)
    expect(group.setNotify.mock.calls.map(([, isOn]) => isOn)).toEqual([true, false])
    await pass(1)
    expect(again).toEqual({ value: OK })
    await ble.notify('A', 's', 'd')
    // A has two subscriptions here, so its id alone isn't enough. B has a single one further down,
    // and there the id will do.
    await expect(ble.notifyCancel('A')).rejects.toBe('serviceId is null')

    // Cancelling c fails, yet d is still cancelled and the device disconnected. The second
    // disconnect() adds no calls, so the subscriptions were forgotten despite the failure.
    group.setNotify.mockClear().mockRejectedValueOnce({ code: 10006 })
    expect(await ble.disconnect('A')).toBe(OK)
    await ble.disconnect('A')
    expect(group.setNotify.mock.calls).toMatchObject([
      [{ characteristicId: 'c' }, false],
      [{ characteristicId: 'd' }, false],
    ])

    await ble.notify('B', 's', 'e')
    await ble.notifyCancel('B')
    expect(group.setNotify).toHaveBeenLastCalledWith(
      { deviceId: 'B', serviceId: 's', characteristicId: 'e' },
      false,
    )
  })

  test('devices are disconnected by name', async () => {
    group.discoveredDevices.mockResolvedValue([
      { name: 'CL831', advertisServiceUUIDs: ['180D'] },
      { name: 'WLT', advertisServiceUUIDs: ['FFF0'] },
    ])
    group.connectedDevices.mockResolvedValue([{ deviceId: 'A' }])
    // The name is matched regardless of case, and the service that the device advertised is used
    // to look up connected devices. Without a match no lookup takes place, hence the single call.
    expect([await ble.disconnectAll([], ['cl8']), await ble.disconnectAll([], ['x'])]).toEqual([[OK], []])
    expect([group.connectedDevices.mock.calls, group.disconnect.mock.calls]).toEqual([[[['180D']]], [['A']]])
  })

  test('an unanswered write resolves after a second', async () => {
    group.write.mockImplementationOnce(pending).mockRejectedValueOnce({ code: 10007 })
    const [silent, refused] = [1, 2].map(() => watch(ble.write('A', 's', 'c', new ArrayBuffer(1))))
    await pass(999)
    // Needs the strict comparison: the silent write is still pending here and resolves with
    // undefined 1 ms later. A refusal is passed on without that wait.
    expect([silent, refused]).toStrictEqual([{}, { reason: { code: 10007 } }])
    await pass(1)
    expect(silent).toStrictEqual({ value: undefined })
  })

  test('a dropped value doesn’t move the window of its characteristic', () => {
    const listener = vi.fn()
    ble.onValueChange(listener)
    for (const [time, characteristicId] of [
      [0, 'c'],
      [0, 'd'],
      [5, 'c'],
      [10, 'c'],
    ] as const) {
      // The value of c at 5 ms comes too soon after the one at 0 and is dropped. The one at 10 ms
      // is measured from 0, not from 5, and passes. d has a window of its own, so it isn't held
      // back by c at the same moment.
      vi.setSystemTime(time)
      group.emit('value', { deviceId: 'A', serviceId: 's', characteristicId })
    }
    expect(listener.mock.calls.map(([value]) => value.characteristicId + value.valuetime)).toEqual([
      'c0',
      'd0',
      'c10',
    ])
  })
})

const characteristic = (uuid: string, able: string): Characteristic => ({
  uuid,
  properties: {
    read: able === 'read',
    write: able === 'write',
    notify: able === 'notify',
    indicate: able === 'indicate',
  },
})

describe('services', () => {
  const PROFILE: Record<string, Characteristic[]> = {
    '00001800': [characteristic('00002A00', 'read')],
    '0000180F': [characteristic('00002A19', 'read')],
    '0000180D': [characteristic('00002A37', 'notify')],
    '0000FFF0': [characteristic('0000FFF1', 'indicate'), characteristic('0000FFF2', 'write')],
  }
  const listed = Object.keys(PROFILE).map((uuid) => ({ uuid }))

  beforeEach(() => {
    // The service marked as empty must not turn up in any result.
    group.services.mockResolvedValue([...listed, { uuid: '00001801', isEmpty: true }])
    group.characteristics.mockImplementation(async (_, uuid) => PROFILE[String(uuid)] ?? [])
  })

  // The expected text lists the end of each UUID with its need, which is 1 for a service that was
  // asked for. These come first, and 180F is kept whatever the filter. An indicating
  // characteristic satisfies notify, but FFF1 can't be written, so asking for that leaves only
  // 180F.
  test.each<[Parameters<typeof ble.device>, string]>([
    [['A'], '1800:0 180F:0 180D:0 FFF0:0'],
    [[{ deviceId: 'A', advertisServiceUUIDs: ['0000180d'] }, '0000fff0'], 'FFF0:1 180F:0 180D:0'],
    [['A', { service: 'heartrate' }], '180D:1 180F:0'],
    [['A', { write: '0000fff2', notify: ['0000fff1'] }], 'FFF0:1 180F:0'],
    [['A', { write: '0000fff1' }], '180F:0'],
    [['A', { read: true }], '1800:1 180F:1'],
    [['A', { character: '00002a37' }], '180D:1 180F:0'],
  ])('%j', async (values, expected) => {
    const services = await ble.device(...values)
    expect(services.map(({ uuid, need }) => `${uuid.slice(4)}:${need}`).join(' ')).toBe(expected)
  })

  test('empty answers are asked again, but not for ever', async () => {
    await expect(ble.device('A', 'ABCD')).rejects.toBe('未找到指定过滤服务')
    // One empty list and one failure with 10008 are both overcome by asking again. Code 10006
    // below is passed on without a wait, and a device that never lists services is given up after
    // ten attempts.
    group.services.mockResolvedValueOnce([])
    group.characteristics.mockRejectedValueOnce({ code: 10008 })
    const slow = watch(ble.device('A'))
    await pass(2000)
    expect(slow.value).toHaveLength(4)

    group.characteristics.mockRejectedValue({ code: 10006 })
    await expect(ble.device('A')).rejects.toEqual({ code: 10006 })

    group.services.mockClear().mockResolvedValue([])
    const mute = watch(ble.device('A'))
    await pass(60_000)
    expect([mute.reason, group.services.mock.calls.length]).toEqual([{ code: 10004, errMsg: '' }, 10])
  })
})

test('the single-device class finds its device and writes in segments', async () => {
  // Imported here, after the mocks are in place, so that the class works on the fake group too.
  const one = new (await import('./bluetooth')).Bluetooth()
  await expect(one.sendData([1])).rejects.toBe('蓝牙未连接')
  const search = watch(one.searchDevices())
  await pass()
  for (const name of ['HR-01', 'SW-200']) group.emit('found', { devices: [{ name }] })
  await one.connect('A')
  // HR-01 was found as well but isn't in the result.
  expect([search.value, group.stopDiscovery.mock.calls.length]).toEqual([[{ name: 'SW-200' }], 1])

  androidLevel = 31
  group.services.mockResolvedValue([{ uuid: 'a' }, { uuid: 'b' }, { uuid: 'c' }])
  group.characteristics.mockResolvedValue([characteristic('n', 'notify'), characteristic('w', 'write')])
  await one.getServices()
  await one.getCharacteristics()
  expect(await one.startNotify()).toEqual({
    deviceId: 'A',
    serviceId: 'c',
    characteristicsNotify: 'n',
    characteristicsWrite: 'w',
  })
  // Called before the value is sent, because the fake keeps nothing for later listeners.
  const received = one.receiveData()
  group.emit('value', { value: Uint8Array.of(0x0a, 0xff).buffer })
  expect(await received).toBe('0AFF')

  await one.sendData(new Uint8Array(45))
  // 45 bytes are split into segments of 20, 20 and 5.
  expect(group.write.mock.calls).toMatchObject(
    [20, 20, 5].map((byteLength) => [{ characteristicId: 'w' }, { byteLength }]),
  )
  group.write.mockClear().mockResolvedValueOnce(OK).mockRejectedValueOnce({ code: 10008 })
  await expect(one.sendData(new ArrayBuffer(45))).rejects.toEqual({ code: 10008 })
  // The second segment fails, so the third is never sent.
  expect(group.write).toHaveBeenCalledTimes(2)
  group.emit('connection', { connected: false })
  expect(one.connected).toBe(false)
})
