/** The device manager's launch step. Its operations are in `devices/` and come with the first page that needs them. */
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
  /** Scans find nothing while the phone's location service is off. */
  bleCheckLocation: false,
  /** The adapter was opened in this run. */
  initable: false,
  bleable: true,
  available: false,
  discovering: false,
})

type Radio = typeof radio

declare module './app' {
  interface App extends Radio {}
}

/** Android's versions that find devices only with their location service on. */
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
