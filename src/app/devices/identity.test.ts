/*
 * Checks how devices are recognised, normalised and compared, how signal levels are graded, how a
 * QR text is made and read back, and what a reset keeps. The tests work on the real store, so the
 * name rules are restored before each one. Most cases are tables of an advertised record and its
 * expected result, and several rows differ in a single detail to show which clue takes precedence.
 */
import { beforeEach, expect, test } from 'vitest'
import { $uStore, defaults, state, type BlueDevice } from '@/store'
import { getDeviceitem, getDeviceType, getIndex, getRSSI } from './identity'
import { setDevicetype } from './kinds'
import { getQCode, setQCode } from './qr-text'
import { resetDeviceinfo } from './records'

const MAC = 'A1:B2:C3:D4:94:A9'
const HEART = ['0000180D-0000']
const SCALE = `C0:01:02:58:01:F4:00:00:00:${MAC}`

// `setDevicetype` merges its defaults into the rules already stored, so the store has to be reset
// first, or rules from an earlier test would remain.
beforeEach(() => {
  $uStore('vuex_devicetype', defaults().vuex_devicetype)
  setDevicetype()
})

// An address in the advertising data outranks the name, and the name outranks the heart rate
// service. "Y9160-94A9" has one character too many for the analyser's pattern and is recognised by
// its address, which ends in 94A9. For "E1-B2A1" the address is read backwards, so its tail is
// B2A1. The last row has 16 bytes instead of 15 and is no scale.
test.each<[BlueDevice, string, string]>([
  [{ name: 'CL837-0042' }, 'heartrate', '心率带'],
  [{ name: 'E2_123' }, '', ''],
  [{ name: 'E2_123', advertisServiceUUIDs: HEART }, 'heartrate', '心率带'],
  [{ name: 'WLT-1', advertisServiceUUIDs: HEART }, 'treadmill', '跑步机'],
  [{ name: 'x', localName: 'bike-7' }, 'bike', '磁控车'],
  [{ name: '0000FFF0', type: 'treadmill' }, 'bike', '磁控车'],
  [{ name: 'SPORT1', type: 'bike' }, 'bike', '功率车'],
  [{ name: 'y916-94a9' }, 'yasee', '雅斯检测仪'],
  [{ name: 'Y9160-94A9', mac: MAC }, 'yasee', '雅斯检测仪'],
  [{ name: 'E1-B2A1', advertisDatas: `AC:28:${MAC}` }, 'bodyfat', 'bodyfat'],
  [{ name: 'CL831', advertisDatas: `B2:0D:${MAC}` }, 'vantor', '口罩'],
  [{ advertisDatas: `F8:F8:${MAC}` }, 'ring', 'ring'],
  [{ advertisDatas: SCALE }, 'weightscale', '体重秤'],
  [{ advertisDatas: `${SCALE}:01` }, '', ''],
])('%j is of the kind "%s"', (device, kind, label) => {
  expect([getDeviceType(device), getDeviceType(device, true)]).toEqual([kind, label])
})

// In the fourth row the advertising data doesn't contain the address taken from the device id, so
// `mac` is emptied while `mac1` keeps it. In the second, the mask's address is read forwards from
// the last six bytes.
test.each<[BlueDevice, BlueDevice]>([
  [
    { name: 'Y916-94A9', localName: 'Y916', type: 'yasee' },
    { name: 'Y916', localName: 'Y916' },
  ],
  [
    { name: 'x', advertisDatas: `B2:0D:${MAC}`, advertisServiceUUIDs: ['00002D0D'] },
    { mac: MAC, uuid: '00002D0D' },
  ],
  [
    { name: 'CL831', deviceId: MAC.toLowerCase(), RSSI: -60 },
    { mac: MAC, mac1: MAC, rssi: -60 },
  ],
  [
    { name: 'CL831', deviceId: MAC, advertisDatas: '01:02' },
    { mac: '', mac1: MAC },
  ],
  [{ localName: 'BIKE-1' }, { name: 'BIKE-1', type: 'bike', biketype: 'bike2' }],
])('%j is normalised', (device, item) => {
  expect(getDeviceitem(device)).toMatchObject(item)
})

test('devices are the same by any of their names, unless their addresses differ', () => {
  // The second pair matches although only `name` is requested, because `mac1` is always compared
  // too. An empty list compares ids and addresses only, so equal names don't count. Empty fields
  // are left out and can't match each other.
  expect([
    getIndex({ name: 'CL831-1' }, { name: 'cl831-1', mac: MAC }),
    getIndex({ deviceId: 'AA' }, { mac1: 'aa', name: 'x' }, 'name'),
    getIndex({ name: 'a', mac: '1' }, { name: 'a', mac: '2' }),
    getIndex({ name: 'a' }, { name: 'a' }, []),
    getIndex({}, { name: 'a' }),
    getIndex({ name: 'a' }, { id: '' }),
  ]).toEqual([true, true, false, false, false, false])
})

test('signal levels', () => {
  // The limits are inclusive: -70 is still level 4, and -71 falls to 3. An empty text has no
  // level; as a number it would be 0 and count as the strongest signal.
  const levels = [-50, -60, -70, -71, -100, -101, ''].map((rssi) => getRSSI(rssi).level)
  expect(levels).toEqual([5, 4, 4, 3, 1, 0, undefined])
})

test('a code gives back the device that it was made of', () => {
  const device = { mac: MAC, name: 'Y916-94A9', type: 'yasee', sn: '7' }
  expect(setQCode(device, 'x')).toBe('x?mac=A1B2C3D494A9&name=Y916-94A9&type=yasee&sn=7')
  expect(getQCode(setQCode(device))).toEqual(device)
  // With a model in `dt` and no name, the name is built from the model and the last four digits of
  // the address.
  expect(getQCode(setQCode({ mac1: MAC, dt: 'Y916' }))).toEqual({ mac1: MAC, name: 'Y916-94A9' })
  expect(setQCode({ mac: 'bad', mac1: MAC, name: 'a' }, 'x')).toBe('x&name=a')
  expect([setQCode({ mac: MAC }), getQCode('hello?mac=0&mac1=A1B2C3D494A9')]).toEqual(['', {}])
})

test('the reset forgets old, repeated and never connected devices, and every connection', () => {
  const daysAgo = (days: number) => Date.now() - days * 86_400_000
  const strap = { deviceId: 'a', name: 'CL831-1', type: 'heartrate', connecttime: daysAgo(29), battery: 80 }
  // Only the strap may remain, and only once: it was connected 29 days ago, the second device 31
  // days ago, and the third has no connection time.
  $uStore('vuex_blueDevices', [strap, strap, { deviceId: 'b', connecttime: daysAgo(31) }, { deviceId: 'c' }])
  $uStore('vuex_bindHeart', { ...strap, connected: 2, autoable: 1 })
  resetDeviceinfo(true)
  expect(state.vuex_blueDevices).toMatchObject([{ deviceId: 'a', battery: '', connected: 0 }])
  // The bound record marks an unknown battery with -1, the list with an empty text. `autoable` has
  // to survive the reset.
  expect(state.vuex_bindHeart).toMatchObject({ connected: 0, battery: -1, autoable: 1 })
  expect(state.vuex_bindBike).toEqual({})
})
