/*
 * Drives the device manager with fake Bluetooth and a fake clock, from opening the adapter to
 * scanning, connecting, retrying and disconnecting. Each test starts its own manager with a new
 * store; `air` plays the devices' side, `state` shows what was stored, and `heard` collects events
 * from the moment it is called. A search that needs an advertisement is started without awaiting
 * it: `wait(0)` lets the scan begin, then the device advertises, then time moves on. Connection
 * states are compared as numbers: 0 is no entry, 2 is connected and -1 is lost.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { startManager } from './radio.fixture'

/**
 * The fake devices use their names as ids, and the initial C gives both of them the heart rate and
 * battery services.
 */
const [OLD, NEW] = ['CL831-1', 'CL831-2']

test('the adapter opens once Bluetooth is on, and failures are texts', async () => {
  const { air, manager, radio } = await startManager()
  air.isOn = false
  await expect(manager.initBluetooth()).rejects.toBe('蓝牙未开启，请前往设置开启')
  expect(manager.error({ code: 10000 })).toBe('蓝牙未开启，请前往设置开启')
  radio.bleCheckLocation = true
  expect((await manager.checkBluetooth()).errMsg).toMatch(/^蓝牙.*未开启,请前往设置开启$/)
  air.isOn = true
  // The calls overlap, and the second resolves to -1 rather than rejecting. Since -1 is truthy, a
  // caller has to compare with true to tell the two results apart.
  expect(await Promise.all([manager.initBluetooth(), manager.initBluetooth()])).toEqual([true, -1])
  expect(radio).toMatchObject({ initable: true, available: true })
  expect([manager.error(10000), manager.error(7)]).toEqual(['系统不支持蓝牙或蓝牙未初始化', false])
  await expect(manager.connect('')).rejects.toBe('deviceId is empty')
  await expect(manager.disconnect({ name: 'x' })).rejects.toBe('disconnect deviceId is emtpy')
  air.away.add(OLD)
  // The fake driver fails at once for a device that is away, and calls this a timeout only because
  // one was passed, so the clock needn't move.
  await expect(manager.connect(OLD, true, { timeout: 10 })).rejects.toBe('连接超时')
})

test('a scan thins out repeats, and a search ends with its time or a stop', async () => {
  const { air, manager, state, wait } = await startManager()
  const found: unknown[] = []
  void manager.start({}, ({ rssi }: { rssi?: unknown }) => found.push(rssi))
  await wait(0)
  // The reports come at 0, 100, 200, 300, 400 and 500 ms. The second -60 is a repeat; -61 passes
  // at 200 because its content differs, is held back at 300 and 400, and passes again at 500, when
  // the 300 ms window is over. Held-back reports don't extend the window.
  for (const rssi of [-60, -60, -61, -61, -61, -61]) {
    air.advertise({ device: { deviceId: OLD, name: OLD }, rssi })
    await wait(100)
  }
  expect(found).toEqual([-60, -61, -61])
  expect(state.vuex_blueDevices).toHaveLength(1)

  for (const end of [() => wait(10_000), () => manager.stop()]) {
    // The catch is attached right away because the search fails during `end()`, before `outcome`
    // is awaited; otherwise the rejection would count as unhandled.
    const outcome = manager.connectName('nobody', false, { timeout: 10 }).catch((text) => text)
    await wait(0)
    await end()
    expect(await outcome).toBe('取消蓝牙搜索')
  }
})

test('a browser that has forgotten the last tap is given another one before its chooser opens', async () => {
  const { air, manager, wait } = await startManager()
  // This has to be imported after `startManager`, which resets the modules: an earlier import
  // would give another `feedback` object, and the spy would miss the manager's calls.
  const { feedback } = await import('@/runtime/feedback')
  const modal = vi.spyOn(feedback, 'modal')
  Object.defineProperty(navigator, 'userActivation', { value: { isActive: false }, configurable: true })
  onTestFinished(() => void Reflect.deleteProperty(navigator, 'userActivation'))
  modal.mockResolvedValueOnce({ confirm: false, cancel: true, errMsg: '' })
  await expect(manager.connectName(OLD)).rejects.toBe('取消蓝牙搜索')
  modal.mockResolvedValueOnce({ confirm: true, cancel: false, errMsg: '' })
  const connected = manager.connectName(OLD)
  // Until the scan has started, `air.advertise` isn't connected to it, and the advertisement would
  // be lost.
  await wait(0)
  air.advertise({ device: { deviceId: OLD, name: OLD } })
  await wait(1)
  expect(await connected).toBe(OLD)
})

test('a strap is bound and announced first, then its battery and its heart rate are followed', async () => {
  const { air, connect, heard, state, wait } = await startManager()
  const [changes, rates] = [heard('bluetooth-connect-change'), heard('bluetooth-heartrate-change')]
  await connect(OLD)
  expect(changes).toMatchObject([{ name: OLD, connected: true }])
  expect(state.vuex_bindHeart).toMatchObject({ deviceId: OLD, connected: 2, battery: -1 })
  await wait(1900)
  air.send(OLD, '2a37', '16 50')
  // The fake battery reads as hex 56, which is 86. The value arrives through the same route as
  // notifications.
  expect(state.vuex_bindHeart.battery).toBe(86)
  for (const value of ['16', '16 48']) {
    await wait(100)
    // A lone flag byte carries no heart rate, so only '16 48' adds one to `rates`: hex 48 is 72.
    // The battery's '00' is stored as -1, for unknown.
    air.send(OLD, '2a37', value)
    air.send(OLD, '2a19', '00')
  }
  expect(rates).toEqual([72])
  expect(state.vuex_bindHeart).toMatchObject({ heartrate: 72, cmdflag: '00', battery: -1 })
  await wait(10_000)
  // One read came soon after connecting. Each battery value then puts the next read 5 seconds
  // ahead, so after the last notification there are two more within these 10 seconds, the second
  // exactly at their end.
  expect(air.reads).toBe(3)
})

test.each([
  ['new', []],
  ['known', [{ deviceId: OLD, name: OLD, type: 'heartrate' }]],
])('a %s strap in use by another app brings values here, too', async (_, known) => {
  const { air, heard, manager, state, wait } = await startManager()
  const rates = heard('bluetooth-heartrate-change')
  air.held = [OLD]
  await manager.initBluetooth()
  // The list is filled after the opening, whose callback drops known devices without a
  // `connecttime`, such as this one.
  state.vuex_blueDevices = known
  expect(await manager.connectName(OLD)).toBe(OLD)
  await wait(3000)
  air.send(OLD, '2a37', '16 48')
  expect([manager.getConnectStatus(OLD), rates]).toEqual([2, [72]])
})

test('a dropped strap is retried until it is back, and keeps its auto-connect', async () => {
  const { air, connect, heard, manager, state, wait } = await startManager()
  await connect(OLD)
  state.vuex_bindHeart.autoable = 1
  // Binding the strap that is already bound must leave `autoable` as it is.
  manager.bind({ name: OLD })
  air.takeAway(OLD)
  await wait(7000)
  expect([manager.getConnectStatus(OLD), state.vuex_bindHeart.connected]).toEqual([-1, 0])
  air.away.clear()
  const rates = heard('bluetooth-heartrate-change')
  await wait(5000)
  air.send(OLD, '2a37', '16 48')
  expect([manager.getConnectStatus(OLD), rates, state.vuex_bindHeart.autoable]).toEqual([2, [72], 1])
})

test('Bluetooth off and on again brings the strap back, with no attempt in between', async () => {
  const { air, connect, manager, wait } = await startManager()
  await connect(OLD)
  air.takeAway(OLD)
  await wait(4000)
  air.switchRadio(false)
  await wait(4000)
  // The count is copied here, to compare it with the live one after a minute with Bluetooth off.
  const { openings } = air
  await wait(60_000)
  expect([manager.getConnectStatus(OLD), air.openings]).toEqual([-1, openings])
  air.away.clear()
  air.switchRadio(true)
  await wait(3000)
  expect(manager.getConnectStatus(OLD)).toBe(2)
  // Bluetooth is switched off while a device is connected.
  air.switchRadio(false)
  // The fake radio reports no dropped connection when it is switched off, so the manager learns of
  // it from the switch event alone.
  await wait(10_000)
  air.switchRadio(true)
  await wait(3000)
  expect(manager.getConnectStatus(OLD)).toBe(2)
})

test.each(['disconnect', 'unbind', 'stopDevices', 'bind'] as const)('%s ends the retries', async (way) => {
  const { air, connect, manager, wait } = await startManager()
  await connect(OLD)
  air.takeAway(OLD)
  await wait(4000)
  if (way === 'stopDevices') await manager.stopDevices()
  else await manager[way](way === 'bind' ? { name: NEW, type: 'heartrate' } : { deviceId: OLD })
  // The strap is within reach again, so a retry that is still pending would succeed and show up as
  // status 2. The expected 0 also tells that the entry is gone, not just marked as lost.
  air.away.clear()
  await wait(10_000)
  expect([manager.getConnectStatus(OLD), await manager.getConnectAll()]).toEqual([0, []])
})

test('a second strap takes the slot, and the first one’s late teardown leaves it alone', async () => {
  const { air, connect, heard, manager, state, wait } = await startManager()
  await connect(OLD)
  await connect(NEW)
  await wait(2000)
  // The slot already belongs to the second strap, so this may only end the first one's connection,
  // although both have the same type.
  await manager.disconnect({ deviceId: OLD, type: 'heartrate' })
  const rates = heard('bluetooth-heartrate-change')
  await wait(5000)
  air.send(NEW, '2a37', '16 48')
  expect([state.vuex_bindHeart.name, manager.getConnectStatus(OLD), rates]).toEqual([NEW, 0, [72]])
})

test('devices are disconnected by kind or binding, and connected again automatically', async () => {
  const { air, connect, manager, state, wait } = await startManager()
  const names = async () => (await manager.getConnectAll()).map(({ name }) => name)
  await connect(OLD)
  await connect('WLT-1')
  // Asking for both at once gives an empty list, and WLT-1 is still connected afterwards.
  expect(await manager.stopDevices('bind,nobind')).toEqual([])
  await manager.stopDevices('heartrate')
  await wait(5000)
  expect(await names()).toEqual(['WLT-1'])

  // The promise is awaited only after time has moved, as the fake clock would otherwise stand
  // still. The bike has no id and must be found by its advertisement; the strap is away until then
  // and comes last in the list.
  const done = manager.autoConnect([state.vuex_bindHeart, { name: 'BIKE-1', type: 'bike' }])
  air.away.add(OLD)
  await wait(0)
  air.advertise({ device: { deviceId: 'BIKE-1', name: 'BIKE-1' } })
  air.away.clear()
  await wait(3000)
  expect([await done, await names()]).toEqual([true, ['WLT-1', 'BIKE-1', OLD]])
})

test('disconnecting all also ends an auto-connect that is waiting for its next try', async () => {
  const { air, connect, manager, state, wait } = await startManager()
  await connect(OLD)
  await manager.stopDevices()
  air.away.add(OLD)
  await wait(0)
  void manager.autoConnect([state.vuex_bindHeart])
  // The strap can't be reached yet, so `stopDevices` comes while the auto-connect is between two
  // tries.
  await wait(1000)
  await manager.stopDevices()
  air.away.clear()
  await wait(10_000)
  expect(await manager.getConnectAll()).toEqual([])
})
