/** The scale. It is never connected, but broadcasts its readings in its advertising data. */
import { hex2decArr } from '@/bluetooth/ble/bytes'
import { bigEndian, toHex } from '@/bluetooth/frames'
import type { BlueDevice } from '@/store'
import { getEmptyDev, setSlot, slotOf } from '../records'
import type { Scanner } from '../scanner'
import { bindByMac } from './by-mac'

type ScaleReading = ReturnType<typeof getScale>

const FRAME_LENGTH = 15
const FRAME_MARK = 'C0'
const UNITS = ['KG', 'G', 'LB', 'ST:LB']
const DECIMALS: (number | undefined)[] = [1, 0, 2]

/** Reads the weight from the advertising data, given as a two-digit hexadecimal text for each byte. */
function getScale(device: BlueDevice, frame: string[]) {
  const bytes = hex2decArr(frame.join(''))
  const flags = bytes[8]
  const point = DECIMALS[(flags >> 1) & 0b11]
  const raw = bigEndian(bytes, 2)
  const decimals = point ?? 1
  return {
    deviceId: device.deviceId,
    name: device.name || device.localName || '',
    type: 'weightscale',
    label: '体重秤',
    rssi: device.RSSI,
    advertisData: toHex(bytes, ':'),
    csn: bytes[1],
    mac: toHex(bytes.slice(9), ':'),
    lock: String((flags >> 6) & 1),
    scaleType: String((flags >> 5) & 1),
    unit: UNITS[(flags >> 3) & 0b11],
    point,
    weight: decimals ? (raw / 10 ** decimals).toFixed(decimals) : raw,
    resist: (bigEndian(bytes, 4) / 10).toFixed(1),
  }
}

export function createScale(scanner: Scanner) {
  /** Reports readings from the bound scale, or from all scales if none is bound. */
  function startScale(onValue?: (reading: ScaleReading) => void): Promise<never> {
    return scanner.start({ interval: 1 }, (device: BlueDevice) => {
      const frame = device.advertisDatas?.split(':') ?? []
      if (frame.length !== FRAME_LENGTH || frame[0] !== FRAME_MARK) return
      const reading = getScale(device, frame)
      const { mac } = slotOf('weightscale')
      if (mac && mac !== reading.mac) return
      if (mac) setSlot('weightscale', reading)
      onValue?.(reading)
    })
  }

  return {
    startScale,
    getScale,
    bindScale: (device?: BlueDevice) => bindByMac('weightscale', device),
    unbindScale: () => setSlot('weightscale', getEmptyDev('weightscale')),
  }
}
