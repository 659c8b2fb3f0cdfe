import { expect, test, vi } from 'vitest'
import { createApp, type ComponentPublicInstance } from 'vue'
import { startManager } from '@/app/devices/radio.fixture'
import '@/lib'
import '@/lib/install'
import './device-actions'

/** The device page's actions over a fresh manager; a scan reads `code`. */
async function openPage(code = '') {
  const rig = await startManager()
  const { default: actions } = await import('./device-actions')
  const { installLibrary } = await import('@/lib/install')
  const { feedback } = await import('@/runtime/feedback')
  await import('@/lib')
  const toast = vi.spyOn(feedback, 'toast').mockReturnValue()
  vi.spyOn(feedback, 'loading').mockReturnValue()
  const host = createApp({ extends: actions, render: () => null })
  installLibrary(host)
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
  expect([said(), page.boxOf('heartrate'), page.boxOf('vantor')]).toEqual([text, {}, {}])
})

test('a new bike connects with the second tap, and then keeps the treadmill out', async () => {
  const { manager, page, said, wait } = await openPage()
  const bike = { deviceId: 'BIKE-1', name: 'BIKE-1', type: 'bike' }
  page.addFound(bike)
  await page.connect(bike, 'bike')
  expect([page.boxOf('bike').name, manager.getConnectStatus('BIKE-1')]).toEqual(['BIKE-1', 0])
  await page.clickConnect(page.boxOf('bike'), 'bike')
  await wait(0)
  expect(manager.getConnectStatus('BIKE-1')).toBe(2)

  await page.connect({ deviceId: 'WLT-1', name: 'WLT-1' }, 'treadmill')
  expect([said(), page.boxOf('treadmill').name]).toEqual(['先要断开磁控车', 'WLT-1'])
})

test('a stopped test takes only its own strap back', async () => {
  const { page, said } = await openPage()
  page.devices = ['CL831-1']
  await page.connect({ deviceId: 'CL831-2', name: 'CL831-2' }, 'heartrate')
  expect([said(), page.boxOf('heartrate')]).toEqual(['非当前评测设备', {}])
})
