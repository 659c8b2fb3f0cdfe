/*
 * Feeds hand-built hex frames to the mask codec and checks the commands and records that come
 * back. The codec keeps calibration, person, sensor and breath totals in module variables, so a
 * fresh copy is loaded before each test. Within one test that state carries over, which makes the
 * order of the calls part of what is checked. The breathing tests share a helper that plays an
 * artificial breath pattern through `decode`.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import type { BreatheRecord, DeviceStandard, Person, TrainPlan } from './vantor'

let vantor: typeof import('./vantor')

beforeEach(async () => {
  // Without this the import would return the cached module, still holding the previous test's
  // settings.
  vi.resetModules()
  vantor = await import('./vantor')
})

test('only the start command carries a rate', () => {
  const { command } = vantor
  expect([command(), command('01', '200'), command('01', 300), command('F6', 500)]).toEqual([
    '0x06FF0000000000',
    '0x06FF0100000001',
    '0x06FF0000000001',
    '0x06FF00000000F6',
  ])
})

test('frames are told by length and first bytes', () => {
  // Length is judged first, so 19 bytes of FF are a gas frame. With 20 bytes, three leading FF
  // mean device; two leave just the top bit to decide, which means sport.
  const frames = [
    'FF'.repeat(19),
    'FF'.repeat(20),
    'FFFF00'.padEnd(40, '0'),
    '7F'.repeat(20),
    '00'.repeat(18),
    '0',
  ]
  expect(frames.map((hex) => (vantor.decodeType(hex) || [false])[0])).toEqual([
    'gasenv',
    'device',
    'sport',
    'breathe',
    false,
    false,
  ])
  expect(vantor.decodeType('8A01'.padEnd(40, '0'))).toContainEqual([...'1000101000000001'])
  expect(vantor.decode('00'.repeat(21))).toBe(false)
})

test('device and sport frames', () => {
  const hexstr = 'FF-FF-FF-F1-00-01-50-01-02-03-04-C8-A1-B2-C3-D4-E5-F6-00-00'
  expect(vantor.decode(hexstr.toLowerCase(), '-')).toEqual({
    decode: 'device',
    hexstr,
    sensor: 'F1',
    sensorName: 'CA20',
    type: '00',
    typeName: 'vantor',
    batter: '01',
    batterstatus: 1,
    batterinfo: '充电中',
    battery: 80,
    version: '01020304',
    rssi: 200,
    mac: 'A1:B2:C3:D4:E5:F6',
    rettime: expect.any(Number),
  })
  // Sensor E2, type 01 and charging state 03 are in no table, so the keys themselves must be
  // absent, not merely undefined.
  const unknown = Object.keys(vantor.decode(hexstr.replace('F1-00-01', 'E2-01-03')))
  expect(unknown.filter((name) => /Name|status|info/.test(name))).toEqual([])
  // E4 without its top bit is 100; 06 is binary 01 10, so rate index 1 (20) and charging state 2.
  expect(vantor.decode('E406 010203 000000 000000 000000 0A0B0C C8 0102')).toMatchObject({
    decode: 'sport',
    battery: 100,
    rate: '01',
    rateval: 20,
    batter: '10',
    batterstatus: 2,
    triax1: '010203',
    triax5: '0A0B0C',
    rssi: 200,
    num: 258,
  })
})

test('gas frames round decimally and keep their calibration', () => {
  const gas = (co2: string, standard: DeviceStandard = {}) =>
    vantor.decode(`00 01 05 E3 11 94 01 8B CD 05 E4 11 96 01 8B CF ${co2}`, '', '', 0, {}, standard)
  // The sensors' 15.07 and 15.08 average 15.075, which must round up. 00 1B BC is 7100, hence
  // 0.71, and 0.8198 * 0.71 + 3.969 gives 4.55.
  expect(gas('00 1B BC')).toMatchObject({
    num: 1,
    temperatrue: '15.08',
    humidity: '45.01',
    pressure: '101326.0',
    co2: 0.71,
    co2vol: '4.55',
    pressRecords: ['101325.0,15.07,45.00', '101327.0,15.08,45.02'],
  })
  // A `gasBase` of 0 counts as empty, so 0.7 stays the limit and the reading comes back
  // uncalibrated as a number. The new `gasFactorP2` is kept, though, and makes the next result
  // 0.58 + 1 = 1.58.
  expect(gas('00 1B 58', { gasBase: 0, gasFactorP2: '1' })).toMatchObject({ co2vol: 0.7 })
  expect(gas('00 1B BC')).toMatchObject({ co2vol: '1.58' })
  expect(gas('00 1B BC', { gasFactorP1: 'x' })).toMatchObject({ co2vol: 0 })
})

describe('breathing', () => {
  interface Setup {
    frames?: number
    sensor?: string
    co2?: number
    user?: Person
    plan?: TrainPlan
    type?: string
    /** How many values in each second are part of an inhalation. */
    inhaling?: number
  }

  // Plays one breath a second: the first `inhaling` of each 100 values are 3500 mV, the rest 3000
  // mV. The default 67 frames hold 603 values, so the 600th, which triggers the first analysis,
  // falls in the last record.
  function breathe({ frames = 67, sensor = 'F1', co2 = 4.5, user, plan, type, inhaling = 20 }: Setup = {}) {
    vantor.command('01')
    const records: BreatheRecord[] = []
    for (let frame = 0; frame < frames; frame++) {
      const readings = Array.from({ length: 9 }, (_, at) =>
        (frame * 9 + at) % 100 < inhaling ? '0DAC' : '0BB8',
      )
      const record = vantor.decode(`7001${readings.join('')}`, '', sensor, co2, user, {}, type, plan)
      if (record && record.decode === 'breathe') records.push(record)
    }
    return { records, last: records[frames - 1], lines: records.flatMap((record) => record.respRecords) }
  }

  test('the first analysis comes after six seconds, anew after each start', () => {
    breathe({ frames: 100, co2: 6 })
    const { records, lines } = breathe()
    // At 3500 mV an F1 sensor gives 23923 mL/min, or 4 mL a value. The value that starts a breath
    // resets the tidal volume without adding to it, hence 19 * 4 = 76, but it counts in the
    // ventilation: 20 * 4 * 60 = 4800. The earlier run's higher maximum must be gone.
    expect(lines).toEqual(['4800,76.0,2.6,2.6,60'])
    expect(records[2]).toMatchObject({ num: 1, vo2: 0, respRate: 0 })
    expect(records[2].breathRecords.slice(1, 4)).toEqual([
      '3500,23923.0,0,true,false',
      '3000,0.0,1,false,true',
      '3000,0.0,1,false,false',
    ])
  })

  // Each row starts from default settings. A disturbance still adds to the ventilation (4 * 4 * 60
  // = 960) though not to the breaths. With FB even 3000 mV is a strong flow, so the inhalation
  // never ends and the rate stays 0.
  test.each<[string, Setup, string]>([
    ['12 mL are a disturbance', { inhaling: 4 }, '960,0.0,0.7,0.7,0'],
    ['16 mL are a breath', { inhaling: 5 }, '1200,16.0,0.8,0.8,60'],
    ['a woman of 40 kg', { co2: 6, user: { sex: 'F', weight: 40 } }, '4800,76.0,10.4,10.4,60'],
    ['a sensor that gives no flow', { sensor: 'e1', co2: 0 }, '0,0.0,0.0,0,0'],
    ['a sensor without a range', { sensor: 'F5' }, '4800,76.0,2.6,2.6,60'],
    ['a one-way sensor', { sensor: 'FB', co2: 0, user: { weight: -1 } }, '201600,20120.0,0.0,0,0'],
  ])('%s', (_, setup, line) => expect(breathe(setup).lines).toEqual([line]))

  test('a VO2 above 80 becomes a random one below it', () => {
    vi.spyOn(Math, 'random').mockReturnValue(0.5)
    // 80 - 0.5 * 9 is 75.5; the maximum takes the replaced value, not the calculated one.
    expect(breathe({ co2: 20 }).last).toMatchObject({ vo2: '75.5', vo2max: '75.5' })
  })

  test('another type of device has no readings', () => {
    expect(breathe({ frames: 1, type: 'FF' }).last).toMatchObject({ totalTimes: 0, breathRecords: [] })
  })

  test('a long training counts its seconds in the band and keeps one minute of readings', () => {
    const { last, lines } = breathe({
      frames: 1500,
      plan: { targetMinute: 2, exerciseLoadMin: 2, exerciseLoadMax: 3 },
    })
    // 13500 values are 135 seconds, and the first five have no analysis, which leaves 130 hits;
    // 130 of 120 target seconds is 108 percent.
    expect(last.hitInfo).toEqual({ hitSeconds: 130, hitRate: 108 })
    expect([last.totalTimes, last.inFlagList.length, last.inhaleList.length]).toEqual([13500, 6000, 6000])
    expect(new Set(lines)).toEqual(new Set(['4800,76.0,2.6,2.6,60']))
    const contradictory = { targetMinute: 1, exerciseLoadMin: 9, exerciseLoadMax: 5 }
    // The plan is rejected because its maximum is below its minimum, so the band of 2 to 3 and the
    // 120 seconds still apply: one hit is 0.8 percent, rounded down to 0.
    expect(breathe({ plan: contradictory }).last.hitInfo).toEqual({ hitSeconds: 1, hitRate: 0 })
    expect(breathe().last.hitInfo).toBeUndefined()
  })
})
