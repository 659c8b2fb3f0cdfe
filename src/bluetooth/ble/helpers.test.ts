/*
 * Checks the pure helpers through the module's public entry, from one table of calls and expected
 * results. Each row holds a function rather than a value, so a helper runs inside its own test and
 * an exception fails that row alone. Rows that cover several inputs return an array, compared as a
 * whole.
 */
import { expect, test } from 'vitest'
import * as ble from '../ble'

/**
 * The lower-case "f" matters: the ids are matched against upper-case beginnings, so this also
 * covers the conversion of case.
 */
const BATTERY = '0000180f-0000-1000-8000-00805f9b34fb'
/**
 * Passes false through and turns a buffer into plain numbers, so that one expected list can hold
 * both.
 */
const bytes = (buffer: ArrayBuffer | false) => buffer && [...new Uint8Array(buffer)]

// A failing test is named by its position here, so inserting a row renumbers those after it. In
// the `isName` row, "XCL831-1" contains "cl831" but doesn't begin with it, so only "all" matches;
// '' and 1 convert to numbers and therefore act as "start".
test.each<[() => unknown, unknown]>([
  [() => ble.error({ code: 10007 }), '当前特征值不支持此操作'],
  [() => ble.error('10001'), '蓝牙未开启，请前往设置开启'],
  [() => ble.error({ errno: 112 }), '隐私政策中未授权蓝牙'],
  [() => ble.error({ code: 0 }), '正常'],
  [() => ble.error(-1, 'en'), 'already connect'],
  [
    () => [{ code: 123 }, 'deviceId is null', '', null].map((err) => ble.error(err)),
    [false, false, false, false],
  ],
  [() => ble.getError('10001', { errCode: 10001 }), true],
  [() => ble.getError(10001, { code: '10001' }), false],
  [() => ble.getError('fail Location', { msg: 'scan:fail Location off' }), true],
  [() => ble.getError(10001, 10001), false],
  [() => [ble.setError(''), ble.setError(500)], [{}, { code: 500, errMsg: '' }]],
  [() => [0, NaN, false, {}, [], null, ''].every(ble.empty), true],
  [() => ['0', ' ', new Map(), new ArrayBuffer(0), { a: 0 }].some(ble.empty), false],
  [
    () => ['start', 'end', 'all', '', 1].map((mode) => ble.isName('XCL831-1', 'E2_,cl831', mode)),
    [false, false, true, false, false],
  ],
  [
    () => [ble.isName('aE2_', 'E2_', 'start,end'), ble.isName('x', 'a,'), ble.isName('', 'a,')],
    [true, true, false],
  ],
  [() => [ble.getServiceType(BATTERY), ble.getServiceType('battery', BATTERY)], ['battery', true]],
  [
    () => [ble.getServiceType('heartrate'), ble.getServiceType('', ''), ble.getServiceType('x', BATTERY)],
    ['0000180D', false, false],
  ],
  [
    () => [ble.formatMAC('a1b2c3d4e5f6'), ble.formatMAC('a1-b2:c3-d4:e5-f6', '')],
    ['A1:B2:C3:D4:E5:F6', 'A1B2C3D4E5F6'],
  ],
  [
    () => ['0'.repeat(12), 'f'.repeat(12), '1'.repeat(13)].map((mac) => ble.formatMAC(mac)),
    [false, false, false],
  ],
  [
    () => ['mac', 'mac1', 'dt'].map((name) => ble.getParamFromUrl('x?mac1=0A&dt=Y%20', name)),
    ['', '0A', 'Y%20'],
  ],
  [
    () => [ble.hex2ab('0x0A0B'), ble.hex2ab('0A-0B', '-'), ble.hex2ab('0A-0B')].map(bytes),
    [[10, 11], [10, 11], false],
  ],
  [() => [ble.ab2hex(Uint8Array.of(10, 255).buffer, '-'), ble.ab2hex(undefined)], ['0a-ff', '']],
  [
    () => [ble.hex2str('41:42', ':'), ble.ascii2hex('A\n'), ble.bin2hex('1010'), ble.any2dec('7', 3)],
    ['AB', '41a', 'a', false],
  ],
  [
    () => [ble.hex2bin('8A'), ble.hex2bin('1', 2), ble.hex2bin('1', 3)],
    [[...'10001010'], [...'0001'], false],
  ],
  [() => ['0xaa 55', '', '-', 'AA5'].map((hex) => ble.decodeBefore(hex)), [['AA', '55'], '', false, false]],
])('helper case %#', (compute, expected) => expect(compute()).toEqual(expected))
