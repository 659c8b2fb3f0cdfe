import * as ble from '@/bluetooth/ble'
import type { Clock } from '@/runtime/clock'
import type { BlueDevice } from '@/store'
import { error } from './adapter'
import { getDeviceitem } from './identity'
import { findKnown, remember } from './records'

export type Scanner = ReturnType<typeof createScanner>

type ScanArguments =
  | [options?: ble.ScanOptions, onFound?: (device: BlueDevice) => void, dedupe?: true]
  | [options: ble.ScanOptions, onReport: (devices: BlueDevice[]) => void, dedupe: false]

const DUPLICATE_WINDOW = 300

export function createScanner(clock: Clock) {
  /** Creates a function that tells whether a device's report is the same as its last one. */
  function repeatFilter(): (device: BlueDevice) => boolean {
    const passed = new Map<string, { searchtime: number; content: string }>()
    return ({ deviceId, name, localName, RSSI, advertisDatas }) => {
      if (!deviceId) return false
      const content = JSON.stringify([name, localName, RSSI, advertisDatas])
      const last = passed.get(deviceId)
      if (last?.content === content && clock.now() - last.searchtime < DUPLICATE_WINDOW) return true
      passed.set(deviceId, { searchtime: clock.now(), content })
      return false
    }
  }

  function oneByOne(onFound?: (device: BlueDevice) => void): (devices: BlueDevice[]) => void {
    const isRepeat = repeatFilter()
    return ([device]) => {
      if (isRepeat(device)) return
      const item = getDeviceitem(device)
      if (item.type && !findKnown(item)) remember(item)
      onFound?.(item.type ? item : device)
    }
  }

  /** Starts a scan. The promise never resolves: it rejects with a text if the scan fails or its time is up. */
  function start(...[options, onFound, dedupe]: ScanArguments): Promise<never> {
    const onReport = dedupe === false ? onFound : oneByOne(onFound)
    return ble
      .start(options, (devices) => devices.length && onReport(devices))
      .catch((reason: unknown) => Promise.reject(error(reason)))
  }

  return { start }
}
