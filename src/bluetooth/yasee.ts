/** The urine, blood-pressure and test-strip analyser. Frames are AA 55, length, code, unit, data, checksum. */

import { clock } from '@/runtime/clock'
import { bigEndian, byteValues, defined, frameBytes, isKind, sumOf, toHex } from './frames'
import type { Byte, DeviceConfig } from './frames'
import { readReport, type Report } from './yasee/reports'

export * from './yasee/ranges'
export { getUrineResult, getUrineResultDesp, getUrineRules, parseUrineResult } from './yasee/urine'
export type { AcrRecord, LevelRecord, UrineResult } from './yasee/urine'
export type { UrineKey } from './yasee/urine-items'

/**
 * A decoded frame: the fields of its report, plus its code and unit as hex text. A code that has
 * no reader still gives a record, just without report data.
 */
export interface YaseeRecord extends Report {
  cmd: string
  /** The unit: "03" urine, "0F" blood pressure, "19" test strips. */
  deviceID: string
  /**
   * The clock's reading when the frame was decoded; the frame itself carries no time.
   */
  rettime: number
}

const DEVICE_NAME = '雅斯测试仪'
/**
 * Two header bytes, length, code, unit and two checksum bytes. The data may be empty.
 */
const SHORTEST_FRAME = 7

export function config(): DeviceConfig<RegExp> {
  return { name: /^Y[A-Z0-9]{3}-[0-9A-F]{4}$/i, service: '0000fff0', notify: '0000fff4', write: '0000fff1' }
}

export function devtype(name = '', retname = false): 'yasee' | typeof DEVICE_NAME | '' {
  if (!isKind(name, config())) return ''
  return retname ? DEVICE_NAME : 'yasee'
}

export const calculateChecksum = sumOf

/** The checksum in two bytes, highest first. */
export function calculateChecksumHex(bytes: Byte[], retArr?: false): string
export function calculateChecksumHex(bytes: Byte[], retArr: true): string[]
export function calculateChecksumHex(bytes: Byte[], retArr = false): string | string[] {
  const sum = calculateChecksum(bytes)
  const pair = [toHex([(sum >> 8) & 0xff]), toHex([sum & 0xff])]
  return retArr ? pair : pair.join('')
}

/** Creates a command: "20" requests the battery level, "81" switches a unit on. Throws if the data are invalid. */
export function command(flag = '20', deviceID = 'FF', datas: string[] = []): string {
  const body = byteValues([flag, deviceID, ...datas])
  // Counts the body and the two checksum bytes, but neither the header nor itself: a code and unit
  // without data give 4. `decode` expects the same.
  const length = byteValues([body.length + 2])
  return `AA55${toHex([...length, ...body])}${calculateChecksumHex(body)}`
}

export function decode(hexStr: string, splitstr = ''): YaseeRecord | false {
  const bytes = frameBytes(hexStr, splitstr)
  // Comes first, so that the header, length and checksum bytes read below surely exist.
  if (!bytes || bytes.length < SHORTEST_FRAME) return false
  if (bigEndian(bytes, 0) !== 0xaa55 || bytes[2] !== bytes.length - 3) return false
  const body = bytes.slice(3, -2)
  // The checksum covers code, unit and data only, as in `command`.
  if (calculateChecksum(body) !== bigEndian(bytes, bytes.length - 2)) return false
  const [code, unit, ...data] = body
  const report = readReport(code, unit, data)
  // `readReport` gives false for data that don't fit their code, and that false is passed on, as
  // for a damaged frame.
  return report && { cmd: toHex([code]), ...defined(report), deviceID: toHex([unit]), rettime: clock.now() }
}
