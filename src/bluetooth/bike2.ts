/** The magnetic bike. Frames are 69, length, device type (2 bytes), command, data, checksum, 43. */

import { clock } from '@/runtime/clock'
import { badFrame, bigEndian, clamp, frameBytes, isKind, sumOf, toHex } from './frames'
import type { BadFrame, Byte, DeviceConfig } from './frames'

/** The fields of a reply. Each reply only contains some of them, which together are the bike's state. */
export interface MagneticBikeFields {
  /**
   * Missing for an error reply and for commands that REPLIES doesn't know.
   */
  cmdstr?: string
  /** 1 started, 2 paused, 3 stopped */
  mode?: number
  resistance?: number
  incline?: number
  /** The result of the self-test: 0 passed, 1 failed. */
  success?: number
  /** What the user has changed on the console: 1 incline, 2 resistance. */
  type?: number
  heartrate?: number
  cadence?: number
  power?: number
  distance?: number
  calories?: number
  error?: number
}

export interface MagneticBikeRecord extends MagneticBikeFields {
  devicetype: string
  cmdtype: string
  rettime: number
}

const DEVICE_NAME = '磁控车'
const SERVICE_NAME = 'BIKE'
const SERVICE_UUID = '0000fff0'
const NOTIFY_UUID = '0000fff1'
const WRITE_UUID = '0000fff2'

const MOST_RESISTANCE = 32
const MOST_INCLINE = 20
const [START, PAUSE, STOP] = [1, 2, 3]

const selfTest = ([success]: number[]) => ({ cmdstr: '自检返回', success })

/**
 * Keyed by the command byte in upper-case hex, as decode() builds it. A reply whose data isn't
 * exactly dataLength bytes long is rejected before read() runs, so the readers needn't check for
 * missing bytes. For "08", a type other than 1 or 2 sets neither level, as spreading false adds
 * nothing.
 */
const REPLIES: Record<string, [dataLength: number, read: (data: number[]) => MagneticBikeFields]> = {
  '02': [12, ([resistance, incline]) => ({ cmdstr: '读取返回', resistance, incline })],
  '03': [3, ([mode, resistance, incline]) => ({ cmdstr: 'App控制返回', mode, resistance, incline })],
  '05': [1, selfTest],
  '06': [1, selfTest],
  '07': [3, ([mode, resistance, incline]) => ({ cmdstr: '按键控制返回', mode, resistance, incline })],
  '08': [
    2,
    ([type, level]) => ({
      cmdstr: '按键调整返回',
      type,
      ...(type === 1 && { incline: level }),
      ...(type === 2 && { resistance: level }),
    }),
  ],
  '09': [1, ([heartrate]) => ({ cmdstr: '心率返回', heartrate })],
  '0A': [
    8,
    (data) => ({
      cmdstr: '实时返回',
      cadence: bigEndian(data, 0),
      power: bigEndian(data, 2),
      distance: bigEndian(data, 4) / 100,
      calories: bigEndian(data, 6),
    }),
  ],
  '0B': [1, ([error]) => ({ error })],
}

export function config(): DeviceConfig {
  return { name: SERVICE_NAME, service: SERVICE_UUID, notify: NOTIFY_UUID, write: WRITE_UUID }
}

export function devtype(name = '', retname = false): 'bike' | typeof DEVICE_NAME | '' {
  if (!isKind(name, config())) return ''
  return retname ? DEVICE_NAME : 'bike'
}

const calculateChecksum = (bytes: Byte[]) => sumOf(bytes) & 0xff

export function calculateChecksumHex(bytes: Byte[]): string {
  return toHex([calculateChecksum(bytes)])
}

function request(flag: string, level: number, incline: number): number[] | undefined {
  if (flag === '01') return [0x01, 0]
  if (flag === '04') return [0x04, 0]
  if (flag !== '03') return undefined
  // The sign of the level picks the mode: 50 starts at the limit of 32, 0 pauses and -1 stops. The
  // last two send 0 as the resistance.
  const mode = level > 0 ? [START, clamp(level, 1, MOST_RESISTANCE)] : [level < 0 ? STOP : PAUSE, 0]
  return [0x03, ...mode, clamp(incline, 0, MOST_INCLINE)]
}

/** "01" reads the settings, "04" starts the self-test; "03" sets the resistance, pauses at 0 and stops below. */
export function command(flag = '00', data = 1, incline = 0): string {
  const body = request(flag, data, incline)
  if (!body) return ''
  // The length byte counts everything but the start and end bytes. command('03', 10, 5) has the
  // body 03 01 0A 05, so the length is 4 + 4 = 8, the sum is 8 + 3 + 1 + 10 + 5 = 27, and the
  // frame is 69 08 00 00 03 01 0A 05 1B 43.
  const bytes = [body.length + 4, 0, 0, ...body]
  return `69${toHex(bytes)}${calculateChecksumHex(bytes)}43`
}

/**
 * Wrong start or end bytes give the result of badFrame(); a wrong length, checksum or amount of
 * data gives false. Callers have to tell these two apart from a record.
 */
export function decode(hexStr: string, splitstr = ''): MagneticBikeRecord | BadFrame | false {
  const bytes = frameBytes(hexStr, splitstr)
  if (!bytes) return false
  const { length } = bytes
  if (bytes[0] !== 0x69 || bytes[length - 1] !== 0x43) return badFrame(hexStr)
  // A shorter frame has no room for a command.
  if (length < 7 || bytes[1] !== length - 2) return false
  // The sum runs from the length byte to the last data byte, the same range that command() covers.
  if (calculateChecksum(bytes.slice(1, -2)) !== bytes[length - 2]) return false
  const cmdtype = toHex([bytes[4]])
  const data = bytes.slice(5, -2)
  // An unknown command is compared with its own data length, so it passes and gives a record
  // without reply fields.
  const [dataLength, read] = REPLIES[cmdtype] ?? [data.length, () => ({})]
  if (data.length !== dataLength) return false
  return { devicetype: toHex(bytes.slice(2, 4)), cmdtype, ...read(data), rettime: clock.now() }
}
