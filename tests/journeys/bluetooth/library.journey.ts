import { resolve } from 'node:path'
import vue from '@vitejs/plugin-vue'
import { build } from 'vite'
import { expect } from 'vitest'
import { journey } from '../journey.ts'
import type { Phone } from '../phone.ts'
import { bringDevices } from './devices.ts'

const STRAP = 'CL831-0042'

async function bundleLibrary(): Promise<string> {
  const result = await build({
    configFile: false,
    logLevel: 'error',
    plugins: [vue()],
    resolve: { alias: { '@': resolve('src') } },
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      write: false,
      lib: { entry: 'tests/journeys/bluetooth/library.ts', name: 'library', formats: ['iife'] },
    },
  })
  const [bundle] = [result].flat()
  return 'output' in bundle ? bundle.output[0].code : ''
}

let library: Promise<string> | undefined

async function openLab(phone: Phone) {
  await phone.open()
  await phone.page.addScriptTag({ content: await (library ??= bundleLibrary()) })
}

/** Searches for a device, picks it in the chooser and connects it. Returns its id. */
async function pair(phone: Phone, name: string): Promise<string> {
  const { page } = phone
  // Browsers only open the chooser after a tap.
  await page.touchscreen.tap(1, 1)
  await page.evaluate(() => void lab.ble.start({}, (found) => lab.seen.found.push(...found)))
  await phone.tap(name)
  await page.waitForFunction((name) => lab.seen.found.some((device) => device.name === name), name)
  return page.evaluate(async () => {
    const [{ deviceId }] = lab.seen.found.splice(0)
    await lab.ble.connect(deviceId, 10)
    return deviceId
  })
}

journey(
  'a strap sends its pulse, drops out and comes back; a treadmill tells its limits',
  async ({ phone }) => {
    const { page } = phone
    const values = () => page.evaluate(() => lab.seen.values)
    const receives = (hex: string) => page.waitForFunction((hex) => lab.seen.values.includes(hex), hex)
    const subscribe = (id: string, service: string) =>
      page.evaluate(
        async ([id, service]) => {
          const [{ uuid, characteristics }] = await lab.ble.device(id, service)
          await lab.ble.notify(id, uuid, characteristics[0].uuid)
          return [id, uuid, characteristics[0].uuid] as const
        },
        [id, service],
      )
    await bringDevices(phone)
    await openLab(phone)
    expect(await page.evaluate(() => lab.ble.open())).toBe(true)

    const strap = await pair(phone, STRAP)
    const battery = await subscribe(strap, 'battery')
    await page.evaluate((address) => lab.ble.read(...address), battery)
    expect(await values()).toEqual(['56'])

    await subscribe(strap, 'heartrate')
    await receives('16-48')
    await page.evaluate(() => devices.setPulse(73))
    await receives('16-49')
    const rates = await page.evaluate(() =>
      lab.seen.values.slice(1).map((hex) => lab.heartrate.decode(hex, '-')),
    )
    expect([rates[0], rates.at(-1)]).toEqual([
      [22, 72],
      [22, 73],
    ])

    await page.evaluate((name) => devices.takeAway(name), STRAP)
    expect(await page.evaluate((id) => lab.ble.connect(id).catch(lab.ble.error), strap)).toBe('连接失败')
    expect(await page.evaluate(() => lab.seen.links)).toEqual([true, false])

    await page.evaluate((name) => devices.bringBack(name), STRAP)
    await page.evaluate((id) => lab.ble.connect(id), strap)
    await subscribe(strap, 'heartrate')
    // A different rate for each beat, so that a value that arrives twice is noticed.
    const beats = await page.evaluate(async () => {
      lab.seen.values.length = 0
      for (const rate of [0x50, 0x51, 0x52]) {
        devices.setPulse(rate)
        const count = lab.seen.values.length
        while (lab.seen.values.length === count) await lab.ble.sleep(5)
      }
      return [...lab.seen.values]
    })
    expect(beats).toEqual(['16-50', '16-51', '16-52'])
    await page.evaluate((id) => lab.ble.disconnect(id), strap)
    expect(await page.evaluate(() => lab.seen.links)).toEqual([true, false, true, false])

    const machine = await pair(phone, 'WLT-0007')
    await page.evaluate(async (id) => {
      const { write, notify } = lab.treadmill.config()
      const [{ uuid, characteristics }] = await lab.ble.device(id, { write, notify })
      await lab.ble.notify(id, uuid, characteristics[0].uuid)
      const request = lab.ble.hex2ab(lab.treadmill.command('50'))
      if (request) await lab.ble.write(id, uuid, characteristics[1].uuid, request)
    }, machine)
    await receives('cc-50-00-78-05-0f-00-22-dd')
    const limits = await page.evaluate(() => lab.treadmill.decode(lab.seen.values.at(-1) ?? '', '-'))
    expect(limits).toMatchObject({ maxSpeed: 12 })

    const dismissed = page.evaluate(() => lab.ble.start().catch(lab.ble.error))
    await phone.tap('取消')
    expect(await dismissed).toBe('取消蓝牙搜索')

    await page.evaluate(() => devices.switchRadio(false))
    expect(await page.evaluate(() => lab.ble.open().catch(lab.ble.error))).toBe('蓝牙未开启，请前往设置开启')
  },
)

journey('a browser without Bluetooth says so, and still keeps a test file', async ({ phone }) => {
  const { page } = phone
  await page.addInitScript(() => Reflect.deleteProperty(Navigator.prototype, 'bluetooth'))
  await openLab(phone)
  expect(await page.evaluate(() => lab.ble.open().catch(lab.ble.error))).toBe('系统不支持蓝牙或蓝牙未初始化')

  const text = await page.evaluate(async () => {
    const name = '20261226/20261226-093000(cl831-0042).h'
    await lab.io.writeFile('documents', name, ['72,72,72', '74,73,74'])
    const { target } = await lab.io.writeFile('documents', name, '\n76,74,76', false)
    return (await lab.io.getFileContext(target.fileName)).result
  })
  expect(text).toBe('72,72,72\n74,73,74\n76,74,76')
})
