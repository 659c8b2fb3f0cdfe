/** Prepares Bluetooth at launch. The device manager itself, in `devices/`, is loaded by the first page that needs it. */
import { reactive, toRefs } from 'vue'
import { $native } from '@/lib/native'
import { getSystem } from '@/lib/uniapi'
import { device } from '@/runtime/device'
import { plugins } from '@/runtime/plugins'
import { appService } from './app'

export const radio = reactive({
  hasBluetooth: true,
  hasGps: true,
  hasLocation: true,
  /** Whether scans only find devices while the phone's location service is on. */
  bleCheckLocation: false,
  /** Whether the adapter has been opened since the start. */
  initable: false,
  bleable: true,
  available: false,
  discovering: false,
})

type Radio = typeof radio

declare module './app' {
  interface App extends Radio {}
}

/** Versions of Android that only find devices while the location service is on. */
const LOCATION_BOUND = { from: 23, to: 30 }

async function askForHardware(): Promise<void> {
  const plugin = plugins.qorBluetooth()
  if (!plugin) {
    radio.hasBluetooth = 'bluetooth' in navigator || device.isNative
    return
  }
  await plugin.initBleByJs()
  radio.hasBluetooth = (await plugin.hasBluetoothHardwareByJs()).value
  radio.hasGps = (await plugin.hasGpsHardwareByJs()).value
  radio.hasLocation = (await plugin.hasLocationHardwareByJs()).value
  if (radio.hasLocation && !radio.hasGps) radio.bleCheckLocation = false
  await plugin.releaseBleByJs()
}

export default appService({
  data: () => toRefs(radio),

  onLaunch() {
    const level = $native.sdkLevel()
    radio.bleCheckLocation =
      getSystem('android') && level >= LOCATION_BOUND.from && level <= LOCATION_BOUND.to
    askForHardware().catch(() => undefined)
  },

  methods: {},
})
