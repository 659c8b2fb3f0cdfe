/** The power bike, and the power meter that goes with it. */

import { accDiv, accFixed } from '@/lib/decimal'
import { clock } from '@/runtime/clock'
import { isName } from './ble/names'
import { bigEndian, clamp, defined, frameBytes, littleEndian, toHex, type DeviceConfig } from './frames'

export interface RideRecord {
  /** The total number of crank revolutions. */
  circle: number
  cadence: number
  /** In seconds. */
  time: number
  calorie: number
  speed: number
  heartrate: number
  resistance: number
  /** In hundreds of metres. */
  mileage: number
  status: number
  statusstr?: string
  rettime: number
}

export interface PowerRecord {
  /** In watts. */
  power: number
  circle: number
  /** The time of the last crank revolution in 1/1024 s, starting again from 0 after 64 s. */
  time: number
  cadence: number
  /** A text with one decimal; 0 if the cadence isn't known. */
  torque: string | 0
  rettime: number
}

const DEVICE_NAME = '功率车'
const SERVICE_NAME = 'SPORT'
const SERVICE_UUID = '0000fff0'
const NOTIFY_UUID = '0000fff1'
const WRITE_UUID = '0000fff2'
/** The bike's reply to the keep-alive frame. */
const HAND_STR = '99-09-06-00-00-55'
const POWER_NAME = 'APOWER'
const POWER_UUID = '00002a63'

const MOST_RESISTANCE = 40
const TICKS_PER_MINUTE = 60 * 1024
const STATES = ['待机状态', '运动开始状态', '运动中正在运动状态', '运动中停止状态', '运动停止状态']

const FIXED_REQUESTS = new Map([
  ['00', '990906000055'],
  ['01', '990B06010155'],
  ['02', '990506010155'],
  ['04', '990B06040455'],
])

/** The last values of the power meter. There is only one copy, so the cadence is only right for one meter at a time. */
let previous: Pick<PowerRecord, 'circle' | 'time'> | undefined

export function config(): DeviceConfig & { hand: string; powername: string; power: string } {
  return {
    name: SERVICE_NAME,
    service: SERVICE_UUID,
    notify: NOTIFY_UUID,
    write: WRITE_UUID,
    hand: HAND_STR,
    powername: POWER_NAME,
    power: POWER_UUID,
  }
}

export function devtype(name = '', retname = false): 'bike' | 'power' | typeof DEVICE_NAME | '' {
  if (isName(name, SERVICE_NAME)) return retname ? DEVICE_NAME : 'bike'
  if (isName(name, POWER_NAME)) return retname ? DEVICE_NAME : 'power'
  return ''
}

/** "00" keeps the connection alive (every 200 ms), "01" starts, "02" resets, "03" sets the resistance, "04" ends. */
export function command(flag = '00', data: number | string = 1): string {
  if (flag === '03') return `990706${toHex([clamp(data, 1, MOST_RESISTANCE)]).toLowerCase()}0155`
  return FIXED_REQUESTS.get(flag) ?? ''
}

export function decode(hexStr: string, splitstr = ''): RideRecord | false {
  const bytes = frameBytes(hexStr, splitstr)
  if (!bytes || bytes.length !== 20 || toHex(bytes.slice(0, 3)) !== '990414' || bytes[19] !== 0x55)
    return false
  return defined({
    circle: bigEndian(bytes, 3),
    cadence: bytes[5],
    time: bigEndian(bytes, 6),
    calorie: bigEndian(bytes, 8) / 10,
    speed: bigEndian(bytes, 10) / 10,
    heartrate: bytes[12],
    resistance: bytes[13],
    mileage: bigEndian(bytes, 14) / 10,
    status: bytes[16],
    statusstr: STATES[bytes[16]],
    rettime: clock.now(),
  })
}

/** The cadence, calculated from two crank events. */
function cadenceAt(circle: number, time: number): number {
  if (!previous?.circle || circle <= previous.circle || time <= previous.time) return 0
  return Math.floor(TICKS_PER_MINUTE / (time - previous.time))
}

/** Decodes a Cycling Power Measurement with pedal balance and crank data. */
export function decodePower(hexStr: string, splitstr = ''): PowerRecord | false {
  const bytes = frameBytes(hexStr, splitstr)
  if (!bytes || bytes.length !== 9 || littleEndian(bytes, 0) !== 0x23) return false
  const [power, circle, time] = [2, 5, 7].map((at) => littleEndian(bytes, at))
  const cadence = cadenceAt(circle, time)
  previous = { circle, time }
  const torque = cadence > 0 ? accFixed(accDiv(power, cadence), 1) : 0
  return { power, circle, time, cadence, torque, rettime: clock.now() }
}
