/*
 * Runs the device handlers through the whole manager, against the simulated radio of the fixture.
 * A test connects a device by name or lets it advertise, sends frames as hex text, and then checks
 * three things: what was written and when, which events were heard, and what the bound slots in
 * the state contain. The frame builders add the length and checksum that each kind of device uses,
 * so the tests only spell out the payload.
 */
import { expect, test } from 'vitest'
import { startManager } from '../radio.fixture'

const MAC = 'A1:B2:C3:D4:94:A9'

/**
 * Bytes aren't padded: 5 becomes "5", not "05".
 */
const hex = (bytes: number[]) => bytes.map((byte) => byte.toString(16)).join(' ')
const sum = (bytes: number[]) => bytes.reduce((total, byte) => total + byte)
/**
 * The checksum is the XOR of the body, without the first and last byte of the frame. The body 51
 * 01 gives cc 51 1 50 dd.
 */
const treadmillFrame = (...body: number[]) =>
  hex([0xcc, ...body, body.reduce((all, byte) => all ^ byte), 0xdd])
/**
 * The length counts the body and the two checksum bytes, and the sum goes high byte first. The
 * body 81 03 gives aa 55 4 81 3 0 84.
 */
const analyserFrame = (...body: number[]) =>
  hex([0xaa, 0x55, body.length + 2, ...body, sum(body) >> 8, sum(body) & 255])

/**
 * The length counts itself, the two zeros, the data and the checksum, hence the 4. The data 7, 1,
 * 1, 0 gives 69 8 0 0 7 1 1 0 11 43.
 */
function bikeFrame(...data: number[]) {
  const body = [data.length + 4, 0, 0, ...data]
  return hex([0x69, ...body, sum(body) & 255, 0x43])
}

/** Connects a device whose handler has just started. */
async function withDevice(name: string, characteristic: string) {
  const rig = await startManager()
  await rig.connect(name)
  // The handler starts one settle time after the connection, so the times in `written` count from
  // that start.
  await rig.wait(1000)
  let since = Date.now()
  return {
    ...rig,
    /** The writes since the last call, each with its time in ms. */
    written() {
      // Emptying the list makes each write appear in one call only, and the next call counts its
      // times from this one.
      const writes = rig.air.writes.splice(0).map(({ hex, at }) => `${at - since}: ${hex}`)
      since = Date.now()
      return writes
    },
    async receive(...frames: string[]) {
      for (const frame of frames) {
        await rig.wait(20)
        rig.air.send(name, characteristic, frame)
      }
    },
  }
}

test('the mask is greeted, and a refused command is retried while it is connected', async () => {
  const { air, heard, manager, wait, written } = await withDevice('VANTOR-1', '2d37')
  const errors = heard('bluetooth-vantor-error')
  await wait(600)
  expect(written()).toEqual(['600: 06 FF 00 00 00 00 00'])
  air.refusesWrites = true
  // With writes refused, the same command is sent again after 600 ms. The device is taken away at
  // 700 ms, and the following 2000 ms bring no third write, just one error.
  manager.startVantor(200)
  expect(manager.stopVantor('2')).toBe(false)
  await wait(700)
  air.takeAway('VANTOR-1')
  await wait(2000)
  expect(written()).toEqual(['0: 06 FF 01 00 00 00 01', '600: 06 FF 01 00 00 00 01'])
  expect(errors).toEqual(['Vantor设置命令错误', '未连接Vantor设备'])
})

test('the mask’s own facts are stored beside its kind, and other frames are passed on', async () => {
  const { heard, receive, state } = await withDevice('VANTOR-1', '2d37')
  const frames = heard('bluetooth-vantor-change')
  await receive(
    'FF FF FF F1 00 01 50 1 2 3 4 C8 1 2 3 4 5 6 0 0',
    hex(Array(12).fill(1)),
    hex(Array(19).fill(1)),
  )
  expect(state.vuex_bindVantor).toMatchObject({
    type: 'vantor',
    battery: 80,
    batterinfo: '充电中',
    cmdflag: '00',
  })
  // The C8 in the first frame is 200, which must not replace the slot's signal strength.
  expect(state.vuex_bindVantor.rssi).not.toBe(200)
  expect(frames).toHaveLength(1)
})

test('the treadmill is polled until its teardown, and commands keep their distance', async () => {
  const { manager, wait, written } = await withDevice('WLT-1', 'fff1')
  await wait(2400)
  // The second request follows 150 ms after the first, and then repeats every 1000 ms.
  expect(written()).toEqual(['1000: AA 50 02 52 BB', '1150: AA 51 01 50 BB', '2150: AA 51 01 50 BB'])
  manager.setTreadmill(2.5, 5)
  await wait(50)
  // The 0 comes 50 ms after a write and has to wait, hence undefined; 26 is refused outright. The
  // pacer moves its last write from 0 to 150 and adds the spacing of 150, so the command goes out
  // at 300.
  expect([manager.setTreadmill(0), manager.setTreadmill(26)]).toEqual([undefined, false])
  await wait(400)
  // The next poll would be due at 750 ms, and the devices are stopped at 450, so no further
  // request may appear below.
  await manager.stopDevices()
  await wait(5000)
  expect(written()).toEqual(['0: AA 53 01 19 05 4E BB', '300: AA 53 02 00 00 51 BB'])
})

test('the treadmill’s run status follows from one answer and the one before', async () => {
  const { heard, receive, state } = await withDevice('WLT-1', 'fff1')
  const [answers, errors] = [heard('bluetooth-treadmill-change'), heard('bluetooth-treadmill-error')]
  const run = (status: number, time: number, distance: number) =>
    treadmillFrame(0x51, 0, status, time, 0, distance, 0, 0, 0, 0, 0, 0, 0, 0)
  await receive(
    run(0, 3, 0),
    run(1, 1, 0),
    run(2, 9, 4),
    run(0, 3, 4),
    run(1, 9, 4),
    run(1, 9, 5),
    run(0, 0, 0),
  )
  // One raw status has several meanings, depending on the answer before: 0 gives 1, 4 and 6 in
  // this sequence, and 1 gives 2 and then 5 twice.
  expect(answers).toMatchObject([1, 2, 3, 4, 5, 5, 6].map((runstatus) => ({ runstatus })))
  // The first frame has the form of a request, not of an answer, and causes the error. The second
  // gives the speeds in tenths: 120 is 12 and 5 is 0.5.
  await receive('AA 50 02 52 BB', treadmillFrame(0x50, 0, 120, 5, 15, 0))
  expect(errors).toEqual(['不是合法数据'])
  expect(state.vuex_bindTreadmill).toMatchObject({ maxSpeed: 12, minSpeed: 0.5, maxIncline: 15 })
})

test('the bike takes commands, and a real-time report keeps its mode', async () => {
  const { heard, manager, receive, wait, written } = await withDevice('BIKE-1', 'fff1')
  manager.setBike2(40)
  // The read directly follows the command, so it waits 150 ms. Without an interval it isn't
  // repeated in the 2000 ms.
  manager.getBike2()
  await wait(2000)
  expect(written()).toEqual(['0: 69 08 00 00 03 01 20 00 2C 43', '150: 69 06 00 00 01 00 07 43'])
  const answers = heard('bluetooth-bike-change')
  const mode = (value: number) => bikeFrame(7, value, 1, 0)
  // The 0A report yields 0 but leaves the paused mode in place, so the next start counts as
  // resumed, 5. Mode 3 is none of the handled ones and gives 0.
  await receive(mode(1), mode(2), bikeFrame(0x0a, ...Array(8).fill(1)), mode(1), mode(0), mode(3))
  expect(answers).toMatchObject([2, 3, 0, 5, 6, 0].map((runstatus) => ({ runstatus })))
})

test('a lookup says what the bound device lacks', async () => {
  const { manager, state } = await withDevice('BIKE-1', 'fff1')
  expect([manager.getHeartrateinfo(), manager.getYaseeinfo()]).toEqual(['未选择心率带', '未选择雅斯测试仪'])
  // The copies bring the bike's services along, so these lookups get past the checks for an id and
  // for services, and fail at the service itself.
  state.vuex_bindYasee = state.vuex_bindHeart = { ...state.vuex_bindBike }
  state.vuex_bindBike.biketype = 'bike'
  expect([manager.getHeartrateinfo(), manager.getYaseeinfo(), manager.getBike2info()]).toEqual([
    '心率带主服务无特征值',
    '未找到雅斯测试仪主服务',
    '不是磁控车',
  ])
})

test('the analyser is switched on, and the state of its urine unit is kept', async () => {
  const { receive, state, wait, written } = await withDevice('Y916-94A9', 'fff4')
  await wait(2000)
  expect(written()).toEqual(['1000: AA 55 04 81 03 00 84', '1500: AA 55 04 81 FF 01 80'])
  await receive(analyserFrame(0x81, 3))
  expect(state.vuex_bindYasee.urine).toBe(1)
  // The 50 is stored as the battery level, and the frame sets `urine` back to 0.
  await receive(analyserFrame(0x20, 0x19, 50, ...Array(10).fill(0)))
  expect(state.vuex_bindYasee).toMatchObject({ urine: 0, battery: 50 })
})

test('an analyser is bound by its code, and its results are graded', async () => {
  const { manager, state } = await startManager()
  expect(manager.bindYasee('x?mac=a1b2c3d494a9&dt=Y916')).toBe(true)
  expect(manager.bindYasee(MAC)).toBe(true)
  expect(state.vuex_bindYasee).toMatchObject({ mac: MAC, name: 'Y916-94A9', urine: 0 })
  // The elements are evaluated in order, so the address is read after the failed call, which has
  // removed the binding.
  expect([manager.bindYasee('hello'), state.vuex_bindYasee.mac]).toEqual([false, ''])
  // The promises reject with a plain text, not with an Error.
  await expect(manager.connectYasee({ name: 'WLT' })).rejects.toBe('不是雅斯测试仪')
  await expect(manager.connectYasee({ type: 'yasee' })).rejects.toBe('无法连接测试仪')
  expect(manager.getYaseeInterval('ua', 1)).toContainEqual({ value: '360', text: '正常' })
  const graded = manager.parseUrineData(Array(14).fill('00'), 'result,label')
  expect(Object.keys(Reflect.get(graded, 'leu'))).toEqual(['result', 'label'])
})

test('a scale is read from what it advertises; a bound one shuts out the others', async () => {
  const { air, manager, state, wait } = await startManager()
  const readings: unknown[] = []
  void manager.startScale((reading) => readings.push(reading))
  await wait(0)
  async function advertise(flags: number, lastByte: number) {
    // The first two bytes are the weight, 0x0258 = 600, and the next two the resistance, 0x01F4 =
    // 500. The flags decide the unit and the decimals: 60.0 or 6.00. The last six bytes are the
    // MAC address.
    const bytes = Uint8Array.of(2, 0x58, 1, 0xf4, 0, 0, flags, 0xa1, 0xb2, 0xc3, 0xd4, 0x94, lastByte)
    air.advertise({ device: { deviceId: 's' }, manufacturerData: { [0x01c0]: new DataView(bytes.buffer) } })
    await wait(1)
  }
  await advertise(0x00, 1)
  await advertise(0x0c, 2)
  manager.bindScale({ mac: MAC })
  // This one has another address than the scale just bound, so four advertisements give three
  // readings.
  await advertise(0x00, 1)
  await advertise(0x62, 0xa9)
  expect(readings).toMatchObject([
    { weight: '60.0', unit: 'KG', resist: '50.0', lock: '0' },
    { weight: '6.00', unit: 'G' },
    { weight: 600, lock: '1', scaleType: '1' },
  ])
  expect(state.vuex_bindScale).toMatchObject({ type: 'weightscale', mac: MAC, weight: 600 })
  expect(manager.bindScale({ mac: '000000000000' })).toBe(false)
})

test('a search for analysers reports only them, and gives the bound one its id', async () => {
  const { air, manager, state, wait } = await startManager()
  const found: unknown[] = []
  manager.bindYasee(MAC)
  void manager.startYasee((item) => found.push(item))
  await wait(0)
  // The last byte completes each address, and also the id: 0xa9 gives "id169".
  for (const [name, lastByte] of Object.entries({ 'WLT-1': 1, 'Y916-9402': 2, 'Y916-94A9': 0xa9 })) {
    const address = new DataView(Uint8Array.of(0xa1, 0xb2, 0xc3, 0xd4, 0x94, lastByte).buffer)
    air.advertise({
      device: { deviceId: `id${lastByte}`, name },
      manufacturerData: { 1: address },
      rssi: -55,
    })
    await wait(1)
  }
  // The first device is no analyser and is left out. The second can't be bound, as its address
  // differs from the bound one.
  expect(found).toMatchObject([{ bindable: false }, { bindable: true, mac: MAC, rssi: -55 }])
  expect(state.vuex_bindYasee).toMatchObject({ name: 'Y916-94A9', deviceId: 'id169' })
})
