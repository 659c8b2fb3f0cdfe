/** The treadmill. Requests are AA, command, data, XOR, BB; replies CC, command, data, XOR, DD. */

import { accMul } from '@/lib/decimal'
import { clock } from '@/runtime/clock'
import { badFrame, byteValues, frameBytes, isKind, littleEndian, toHex } from './frames'
import type { BadFrame, Byte, DeviceConfig } from './frames'

/** Speeds are in km/h. */
export interface TreadmillLimits {
  cmdtype: '50'
  cmdstr: '获取设备信息'
  /**
   * Sent in tenths: the byte 78 is 120, so 12 km/h.
   */
  maxSpeed: number
  minSpeed: number
  maxIncline: number
  minIncline: number
}

export interface TreadmillRun {
  cmdtype: '51'
  cmdstr: '获取运行信息'
  /** 0 stopped, 1 running, 2 paused, 3 emergency stop */
  status: number
  /** Seconds */
  time: number
  /** km */
  distance: number
  /**
   * Sent in tenths as two bytes: C8 00 is 200, so 20.
   */
  calories: number
  heartrate: number
  speed: number
  incline: number
}

export interface TreadmillAcknowledgement {
  /** "5300" stopped, "5301" started, "5302" paused */
  cmdtype: string
  cmdstr: '控制设备'
}

/**
 * The last member leaves cmdstr undefined, so testing that field narrows a record to one kind.
 */
type Reply =
  TreadmillLimits | TreadmillRun | TreadmillAcknowledgement | { cmdtype: string; cmdstr?: undefined }

/** A decoded reply. `cmdstr` says which kind it is. */
export type TreadmillRecord = Reply & { rettime: number }

const DEVICE_NAME = '跑步机'
const SERVICE_NAME = 'WLT'
/**
 * Must stay in lower case, because isKind lowers the device's id before comparing.
 */
const SERVICE_UUID = '0000fff0'
const NOTIFY_UUID = '0000fff1'
const WRITE_UUID = '0000fff2'

const [LIMITS, RUN, CONTROL] = [0x50, 0x51, 0x53]
/**
 * Lengths count the whole frame, marks and checksum included. A command without an entry may have
 * any length from four bytes.
 */
const REPLY_LENGTHS = new Map([
  [LIMITS, 9],
  [RUN, 17],
  [CONTROL, 5],
])

export function config(): DeviceConfig {
  return { name: SERVICE_NAME, service: SERVICE_UUID, notify: NOTIFY_UUID, write: WRITE_UUID }
}

export function devtype(name = '', retname = false): 'treadmill' | typeof DEVICE_NAME | '' {
  if (!isKind(name, config())) return ''
  return retname ? DEVICE_NAME : 'treadmill'
}

/**
 * Also the range check for commands: byteValues throws on an empty list and on numbers outside 0
 * to 255.
 */
function calculateChecksum(bytes: Byte[]): number {
  return byteValues(bytes).reduce((checksum, byte) => checksum ^ byte)
}

export function calculateChecksumHex(bytes: Byte[]): string {
  return toHex([calculateChecksum(bytes)])
}

/**
 * The first byte is the action: 0 stops, 1 runs, 2 pauses. Other negative speeds give no data, so
 * the request holds the command alone.
 */
function controlData(speed: number, incline: number): number[] {
  if (speed === -1) return [0, 0, 0]
  if (speed === 0) return [2, 0, 0]
  // The speed goes out in tenths, cut to a whole number: 2.5 becomes 25 and 3.55 becomes 35.
  return speed > 0 ? [1, Math.trunc(accMul(speed, 10)), Math.trunc(incline)] : []
}

/**
 * The reply's command codes work as flags too. An unknown flag gives undefined, which command
 * turns into an empty text.
 */
function request(flag: string, speed: number, incline: number): number[] | undefined {
  if (flag === '00' || flag === '50') return [LIMITS, 2]
  if (flag === '01' || flag === '51') return [RUN, 1]
  if (flag === '03' || flag === '53') return [CONTROL, ...controlData(speed, incline)]
}

/**
 * "00" requests the limits, "01" the current state; "03" sets speed (km/h) and incline, pauses at speed 0 and stops at
 * -1. Throws if a value is out of range.
 */
export function command(flag = '00', speed = 1, incline = 0): string {
  const bytes = request(flag, speed, incline)
  // A speed of 26 would give three digits, but the checksum in the same expression throws, so no
  // such frame is returned.
  return bytes ? `AA${toHex(bytes)}${calculateChecksumHex(bytes)}BB` : ''
}

/**
 * Positions count from the CC mark, so the command is at 1 and data starts at 2. decode must have
 * checked the length first, or fields could be undefined.
 */
function reply(bytes: number[]): Reply {
  switch (bytes[1]) {
    case LIMITS:
      return {
        cmdtype: '50',
        cmdstr: '获取设备信息',
        maxSpeed: bytes[3] / 10,
        minSpeed: bytes[4] / 10,
        maxIncline: bytes[5],
        minIncline: bytes[6],
      }
    case RUN:
      return {
        cmdtype: '51',
        cmdstr: '获取运行信息',
        status: bytes[3],
        time: littleEndian(bytes, 4),
        distance: littleEndian(bytes, 6) / 100,
        calories: littleEndian(bytes, 8) / 10,
        heartrate: bytes[10],
        speed: bytes[11] / 10,
        incline: bytes[12],
      }
    case CONTROL:
      // Joins the command with the state after it: 53 and 01 give "5301".
      return { cmdtype: toHex(bytes.slice(1, 3)), cmdstr: '控制设备' }
    default:
      return { cmdtype: toHex([bytes[1]]) }
  }
}

export function decode(hexStr: string, splitstr = ''): TreadmillRecord | BadFrame | false {
  const bytes = frameBytes(hexStr, splitstr)
  if (!bytes) return false
  const { length } = bytes
  // Text with other marks is handed back with an error message, whereas a damaged frame gives
  // false.
  if (bytes[0] !== 0xcc || bytes[length - 1] !== 0xdd) return badFrame(hexStr)
  // The length is tested first, because a shorter frame leaves nothing to sum and
  // calculateChecksum would throw.
  if (length < 4 || calculateChecksum(bytes.slice(1, -2)) !== bytes[length - 2]) return false
  // XOR doesn't notice a lost zero byte, so the length has to be compared as well.
  if (length !== (REPLY_LENGTHS.get(bytes[1]) ?? length)) return false
  return { ...reply(bytes), rettime: clock.now() }
}
