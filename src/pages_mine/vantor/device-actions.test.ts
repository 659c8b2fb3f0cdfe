/*
 * Runs the device page's actions against a real device manager with a simulated radio. `openPage`
 * mounts them without a template, and each test then taps through the page's methods, lets devices
 * advertise through `air` and passes time with `wait`. Results are read from three places: the
 * last toast, the bound device of a kind, and the connection status in the manager.
 */
import { expect, test, vi } from 'vitest'
import { createApp, type ComponentPublicInstance } from 'vue'
import { startManager } from '@/app/devices/radio.fixture'
import '@/lib'
import '@/lib/install'
import './device-actions'

/** Creates the page's methods with a new device manager. Scanning returns `code`. */
async function openPage(code = '') {
  const rig = await startManager()
  const { default: actions } = await import('./device-actions')
  const { installLibrary } = await import('@/lib/install')
  const { feedback } = await import('@/runtime/feedback')
  await import('@/lib')
  const toast = vi.spyOn(feedback, 'toast').mockReturnValue()
  vi.spyOn(feedback, 'loading').mockReturnValue(() => {})
  const host = createApp({ extends: actions, render: () => null })
  installLibrary(host)
  // The manager stands in for the app object, with a scanner that returns the given code at once.
  Object.assign(host.config.globalProperties, {
    $app: { ...rig.manager, scan: async () => ({ result: code }) },
  })
  const page: ComponentPublicInstance = host.mount(document.createElement('div'))
  await rig.manager.initBluetooth()
  return { ...rig, page: page as InstanceType<typeof actions>, said: () => toast.mock.lastCall?.[0].title }
}

test.each([
  ['hello', '无法识别设备'],
  ['x?name=kettle', '不支持的二维码'],
  ['x?name=VANTOR-1', '不是心率带'],
])('the code "%s" binds no strap', async (code, text) => {
  const { page, said } = await openPage(code)
  await page.clickScan('heartrate')
  // The codes fail at successive checks: unreadable, no known device, wrong kind. Each check
  // returns before `bind`, so both boxes stay empty.
  expect([said(), page.boxOf('heartrate'), page.boxOf('vantor')]).toEqual([text, {}, {}])
})

test('an iPhone, which knows no address, finds the strap of a QR code by its name', async () => {
  const { air, manager, page, wait } = await openPage('x?mac=AC0011220042&name=CL831-0042&type=heartrate')
  const { device } = await import('@/runtime/device')
  device.isNative = true
  // Off Android, `keyOf` prefers the name to the address. The code's mac would never match here,
  // because the strap advertises under an id of the phone's own.
  vi.spyOn(device, 'facts').mockReturnValue({ ...device.facts(), osName: 'ios' })
  const scan = page.clickScan('heartrate')
  await wait(0)
  air.advertise({ device: { deviceId: '5F0C-33AE', name: 'CL831-0042' } })
  await wait(2000)
  await scan
  expect(manager.getConnectStatus('5F0C-33AE')).toBe(2)
  expect(page.boxOf('heartrate')).toMatchObject({ deviceId: '5F0C-33AE', name: 'CL831-0042' })
})

test('a new bike connects with the second tap, and then keeps the treadmill out', async () => {
  const { air, manager, page, said, wait } = await openPage()
  await page.clickSearch('bike')
  await wait(0)
  air.advertise({ device: { deviceId: 'BIKE-1', name: 'BIKE-1' } })
  await wait(1)
  await page.connect(page.blueDeviceList[0], 'bike')
  // The first tap binds the bike but returns before opening a link, so its status is still 0.
  expect([page.boxOf('bike').name, manager.getConnectStatus('BIKE-1')]).toEqual(['BIKE-1', 0])
  await page.clickConnect(page.boxOf('bike'), 'bike')
  await wait(0)
  expect(manager.getConnectStatus('BIKE-1')).toBe(2)

  await page.connect({ deviceId: 'WLT-1', name: 'WLT-1' }, 'treadmill')
  // The treadmill is bound before the conflict is checked. It therefore appears in its box, while
  // the connected bike keeps it from being linked.
  expect([said(), page.boxOf('treadmill').name]).toEqual(['先要断开磁控车', 'WLT-1'])
})

test('a stopped test takes only its own strap back, also from a code', async () => {
  const { connect, page, said, wait } = await openPage('x?name=CL831-1&type=heartrate')
  page.devices = ['CL831-2']
  await page.clickScan('heartrate')
  // The test's device list is checked before binding, so a refused strap leaves the box as it was.
  expect([said(), page.boxOf('heartrate')]).toEqual(['非当前评测设备', {}])
  await connect('CL831-1')
  await connect('CL831-2')
  page.devices = ['CL831-1']
  await page.connect({ deviceId: 'CL831-2', name: 'CL831-2' }, 'heartrate')
  await wait(0)
  expect([said(), page.boxOf('heartrate').name]).toEqual(['非当前评测设备', 'CL831-2'])
  // The code has a name but no id. The manager already knows CL831-1 and fills in its id, which is
  // how the strap passes the check against `devices`.
  await page.clickScan('heartrate')
  expect(page.boxOf('heartrate').name).toBe('CL831-1')
})

test('a browser asks again for a strap from before the reload, and may know it by another id', async () => {
  const { air, manager, page, state, wait } = await openPage()
  const strap = { deviceId: 'old', name: 'CL831-1', type: 'heartrate' }
  state.vuex_blueDevices = [strap]
  manager.bind(strap)
  const tap = page.clickConnect(page.boxOf('heartrate'), 'heartrate')
  await wait(0)
  air.advertise({ device: { deviceId: 'CL831-1', name: 'CL831-1' } })
  await wait(1)
  await tap
  // The box has taken over the new id; with "old" its status could no longer be found.
  expect([manager.getConnectStatus('CL831-1'), page.boxOf('heartrate').deviceId]).toEqual([2, 'CL831-1'])
})

test('the code of a strap that is off ends with a sentence', async () => {
  const { page, wait } = await openPage('x?name=CL831-1&type=heartrate')
  const scan = page.clickScan('heartrate')
  // This is as long as `openLink` lets a connection attempt last.
  await wait(10_000)
  await scan
  // The name in brackets comes from the manager's device type, so it is 心率带 and not the box label
  // 心率.
  expect(page.errmsg).toBe('【心率带】没有找到设备，请打开电源后重试')
})

test('found straps are sorted from the first one on, however long the question for permission took', async () => {
  const { air, page, wait } = await openPage()
  await page.clickSearch('heartrate')
  // The list must still be forming after this wait. If that period began with the tap, the
  // stronger second strap would be added at the end.
  await wait(5000)
  for (const [name, rssi] of [
    ['CL831-1', -80],
    ['CL831-2', -50],
  ] as const) {
    air.advertise({ device: { deviceId: name, name }, rssi })
    await wait(10)
  }
  expect(page.blueDeviceList.map(({ name }) => name)).toEqual(['CL831-2', 'CL831-1'])
})

test.each(['WLT-1', 'kettle'])('a browser’s search ends if "%s" was chosen as the strap', async (name) => {
  const { air, page, radio, said, wait } = await openPage()
  await page.clickSearch('heartrate')
  await wait(0)
  air.advertise({ device: { deviceId: name, name } })
  await wait(1)
  // The browser's own chooser has already picked a device, so a wrong one ends the search instead
  // of leaving it running for others.
  expect([said(), radio.discovering, page.blueDeviceList]).toEqual(['不是心率带', false, []])
})

test('a refused search is tried again after one return to the page, not after every one', async () => {
  const { page } = await openPage()
  const start = vi.spyOn(page.$app, 'start').mockRejectedValue('定位开关未开启')
  await page.clickSearch('heartrate')
  for (let returns = 0; returns < 3; returns++) page.resumeSearch()
  // One start comes from the tap and one from the first return; the other two returns add none.
  expect(start).toHaveBeenCalledTimes(2)
  page.discovery()
  page.resumeSearch()
  // A new `discovery` is refused too and earns one more retry, which makes 2 + 1 + 1.
  expect(start).toHaveBeenCalledTimes(4)
})

test('without location hardware Android searches through the plugin, for named low-energy devices', async () => {
  const { page } = await openPage()
  const { plugins } = await import('@/runtime/plugins')
  // Only the last report gets through: the first has device type 1, the second has no name, and
  // the kettle isn't a strap.
  const reports = [
    { name: 'CL831-1', deviceType: 1 },
    { deviceType: 2 },
    { name: 'kettle', deviceType: 2 },
    { name: 'CL831-2', deviceType: 3 },
  ]
  const plugin = {
    startScanByJs: async (_options: object, onReport: (report: string) => void) =>
      reports.forEach((device) => onReport(JSON.stringify([device]))),
    stopScanByJs: vi.fn(async () => undefined),
  }
  const { device } = await import('@/runtime/device')
  device.isNative = true
  vi.spyOn(await import('@/lib/uniapi'), 'getSystem').mockReturnValue(true as never)
  Object.assign(plugins, { qorBluetooth: () => plugin })
  await page.clickSearch('heartrate')
  page.closePop()
  expect(page.blueDeviceList).toMatchObject([{ name: 'CL831-2', type: 'heartrate' }])
  // Closing the popup has to stop the plugin's scan as well.
  expect(plugin.stopScanByJs).toHaveBeenCalledOnce()
})
