/** The Vantor breathing mask. The codec remembers earlier messages, so it can only be used for one mask at a time. */

import type { Operand } from '@/lib/decimal'
import { hex2bin } from './ble/bytes'
import { frameBytes, isKind, toHex, type DeviceConfig } from './frames'
import { clearBreathRecord, decodeBreathe, type BreatheRecord } from './vantor/breathing'
import { decodeGasEnv, type GasEnvRecord } from './vantor/gas'
import type { DeviceStandard, Person, TrainPlan } from './vantor/settings'
import { decodeDevice, decodeSport, type DeviceRecord, type SportRecord } from './vantor/status'

export type { BreatheRecord, DeviceRecord, DeviceStandard, GasEnvRecord, Person, SportRecord, TrainPlan }

/** A decoded message. `decode` says which kind it is. */
export type VantorRecord = (DeviceRecord | SportRecord | GasEnvRecord | BreatheRecord) & { hexstr: string }

export type FrameType =
  [kind: 'gasenv' | 'device', bytes: string[]] | [kind: 'sport' | 'breathe', bytes: string[], bits: string[]]

const DEVICE_NAME = 'Vantor口罩'
const START = '01'
/** By samples per second; any other rate is taken as 100. */
const RATE_CODES: Record<number, string> = { 100: '00', 200: '01', 500: '02' }

export function config(): DeviceConfig {
  return { name: 'VANTOR', service: '00002d0d', notify: '00002d37', write: '00002d3b' }
}

export function devtype(name = '', retname = false): 'vantor' | typeof DEVICE_NAME | '' {
  if (!isKind(name, config())) return ''
  return retname ? DEVICE_NAME : 'vantor'
}

/** "00" hello, "01" start (which begins a new analysis), "02" stop, "03" vibrate, "04" off, "F6" zero the gas sensor. */
export function command(flag = '00', rate: Operand = 100): string {
  if (flag !== START) return `0x06FF00000000${flag}`
  clearBreathRecord()
  return `0x06FF${RATE_CODES[Number(rate)] ?? '00'}000000${flag}`
}

function kindOf(bytes: number[]): VantorRecord['decode'] | undefined {
  if (bytes.length === 19) return 'gasenv'
  if (bytes.length !== 20) return undefined
  if (bytes.slice(0, 3).every((byte) => byte === 0xff)) return 'device'
  return bytes[0] & 0x80 ? 'sport' : 'breathe'
}

/** The kind of a message, without decoding it. */
export function decodeType(hexStr: string, splitstr = ''): FrameType | false {
  const bytes = frameBytes(hexStr, splitstr) || []
  const kind = kindOf(bytes)
  if (!kind) return false
  const texts = bytes.map((byte) => toHex([byte]))
  if (kind === 'gasenv' || kind === 'device') return [kind, texts]
  return [kind, texts, hex2bin(texts[0] + texts[1]) || []]
}

/**
 * Decodes a message. Those about breathing need the `sensor` of the device's record and the latest `co2vol` of the gas
 * records. Values of `user`, `deviceStandard` and `trainPlanParam` also apply to later messages.
 */
export function decode(
  hexStr: string,
  splitstr = '',
  sensorType: string | null = '',
  co2vol: Operand = 0,
  user: Person | null = {},
  deviceStandard: DeviceStandard | null = {},
  deviceType = '00',
  trainPlanParam: TrainPlan | null = {},
): VantorRecord | false {
  const bytes = frameBytes(hexStr, splitstr) || []
  const hexstr = toHex(bytes, '-')
  switch (kindOf(bytes)) {
    case 'device':
      return { ...decodeDevice(bytes), hexstr }
    case 'sport':
      return { ...decodeSport(bytes), hexstr }
    case 'gasenv':
      return { ...decodeGasEnv(bytes, deviceStandard), hexstr }
    case 'breathe':
      return {
        ...decodeBreathe(bytes, { sensorType, co2vol, user, deviceStandard, deviceType, trainPlanParam }),
        hexstr,
      }
    default:
      return false
  }
}
