import { BleClient } from '@capacitor-community/bluetooth-le'
import type { Driver } from './driver'
import { BLE_CODE, failure } from './failures'

interface Radio extends EventTarget {
  getAvailability(): Promise<boolean>
}

function radio(): Radio {
  const { bluetooth }: { bluetooth?: Radio } = navigator as object
  if (!bluetooth) throw failure(BLE_CODE.unsupported, 'this browser has no Bluetooth')
  return bluetooth
}

// Requests are queued per device instead (see `link.ts`), so that an open chooser doesn't hold up the others.
BleClient.disableQueue()

export const browserDriver: Driver = {
  gatt: BleClient,
  echoesReads: true,

  async initialize(onSwitch) {
    radio().addEventListener('availabilitychanged', () => void radio().getAvailability().then(onSwitch))
  },

  isOn: () => radio().getAvailability(),

  /** A page can't scan by itself. The browser opens its chooser, and the chosen device is the only result. */
  async startScan({ services, optionalServices }, onResult) {
    const device = await BleClient.requestDevice({ services, optionalServices })
    onResult({ device, localName: device.name })
  },

  // Only the user can close the chooser.
  stopScan: async () => undefined,
}
