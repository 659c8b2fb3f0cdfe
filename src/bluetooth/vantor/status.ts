/*
 * Turns the bytes of the mask's device and sport frames into records with battery, charging state,
 * signal strength and time of receipt. Both decoders read fixed offsets and check no length, so
 * the caller must have established the kind of frame first. They share the charging lookup, and
 * codes without a table entry leave their optional fields out of the record.
 */
import { clock } from '@/runtime/clock'
import { bigEndian, defined, toHex } from '../frames'

interface Status {
  /** In percent. */
  battery: number
  /** The charging state as it was sent. */
  batter: string
  /** 0 discharging, 1 charging, 2 full */
  batterstatus?: number
  batterinfo?: string
  /** From 0 to 255, without a sign. */
  rssi: number
  rettime: number
}

export interface DeviceRecord extends Status {
  decode: 'device'
  sensor: string
  sensorName?: string
  type: string
  typeName?: 'vantor'
  version: string
  mac: string
}

export interface SportRecord extends Status {
  decode: 'sport'
  rate: string
  rateval?: number
  triax1: string
  triax2: string
  triax3: string
  triax4: string
  triax5: string
  num: number
}

/** These names don't match the ranges that the analysis uses for the same codes. */
const SENSOR_NAMES: Record<string, string> = {
  F0: 'CA10',
  F1: 'CA20',
  F2: 'CA50',
  F3: 'CA100',
  F4: 'CA200',
  F5: 'CA150',
  FA: 'CB20',
  FB: 'CB100',
  FC: 'CB200',
  FD: 'CB200',
  FE: 'CB200',
  FF: 'CB200',
  E1: 'HB200',
}
const CHARGING_STATES = ['放电中', '充电中', '充电完']
/**
 * Indexed by a two-bit code; 3 has no entry, so `rateval` is then left out.
 */
const MOTION_RATES = [40, 20, 10]

/**
 * Returns an empty object for an unknown state, so that spreading it adds no keys. A sport frame
 * can send at most 3, a device frame a whole byte.
 */
function charging(state: number): Pick<Status, 'batterstatus' | 'batterinfo'> {
  return state < CHARGING_STATES.length ? { batterstatus: state, batterinfo: CHARGING_STATES[state] } : {}
}

const twoBits = (value: number) => value.toString(2).padStart(2, '0')

export function decodeDevice(bytes: number[]): DeviceRecord {
  const sensor = toHex([bytes[3]])
  return defined<DeviceRecord>({
    decode: 'device',
    sensor,
    sensorName: SENSOR_NAMES[sensor],
    type: toHex([bytes[4]]),
    typeName: bytes[4] === 0 ? 'vantor' : undefined,
    batter: toHex([bytes[5]]),
    ...charging(bytes[5]),
    battery: bytes[6],
    version: toHex(bytes.slice(7, 11)),
    rssi: bytes[11],
    mac: toHex(bytes.slice(12, 18), ':'),
    rettime: clock.now(),
  })
}

/**
 * The second byte packs two codes: 0x06 is binary 0110, so bits 2 and 3 give rate 1 and the lowest
 * two give state 2. The top bit of the first byte marks the frame as sport and must be masked off
 * the battery level.
 */
export function decodeSport(bytes: number[]): SportRecord {
  const rate = (bytes[1] >> 2) & 0b11
  const state = bytes[1] & 0b11
  // Three raw bytes as hex; the last group, at 14, ends just before the signal strength at 17.
  const motion = (at: number) => toHex(bytes.slice(at, at + 3))
  return defined<SportRecord>({
    decode: 'sport',
    battery: bytes[0] & 0x7f,
    rate: twoBits(rate),
    rateval: MOTION_RATES[rate],
    batter: twoBits(state),
    ...charging(state),
    triax1: motion(2),
    triax2: motion(5),
    triax3: motion(8),
    triax4: motion(11),
    triax5: motion(14),
    rssi: bytes[17],
    num: bigEndian(bytes, 18),
    rettime: clock.now(),
  })
}
