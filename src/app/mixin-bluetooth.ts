/** The device manager's launch step. Its operations are in `devices/` and come with the first page that needs them. */
import { reactive, toRefs } from 'vue'
import { $native } from '@/lib/native'
import { getSystem } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import { device } from '@/runtime/device'
import { plugins } from '@/runtime/plugins'
import { $uStore, state } from '@/store'
import { appService } from './app'

/** Each kind with the store key of its bound device. Every walk over the kinds follows this order. */
export const typeDevices2 = {
  vantor: { key: 'vuex_bindVantor', name: '口罩' },
  heartrate: { key: 'vuex_bindHeart', name: '心率带' },
  bike: { key: 'vuex_bindBike', name: '磁控车' },
  treadmill: { key: 'vuex_bindTreadmill', name: '跑步机' },
  yasee: { key: 'vuex_bindYasee', name: '雅斯检测仪' },
  weightscale: { key: 'vuex_bindScale', name: '体重秤' },
} as const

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
  interface App extends Radio {
    typeDevices2: typeof typeDevices2
    setDevicetype: typeof setDevicetype
  }
}

/** Prefixes of advertised names, where the store has none. */
const NAMES = {
  vantor: 'VANTOR',
  heartrate: 'CL831,CL837,E2_',
  bike: 'SPORT',
  power: 'APOWER',
  treadmill: 'WLT',
}
const MAGNETIC_BIKE = 'BIKE'
const ANALYSER = '^Y[A-Z0-9]{3}-[0-9A-F]{4}$'

/** Android's versions that find devices only with their location service on. */
const LOCATION_BOUND = { from: 23, to: 30 }

function filled(rules: Record<string, string>): Record<string, string> {
  return Object.fromEntries(Object.entries(rules).filter(([, rule]) => !empty(rule)))
}

/** Completes the rules by which advertised names tell a device's kind. */
export function setDevicetype(rules: Record<string, string> = {}): void {
  const known = { ...NAMES, ...filled(state.vuex_devicetype), ...filled(rules) }
  const bike = known.bike.includes(MAGNETIC_BIKE) ? known.bike : `${known.bike},${MAGNETIC_BIKE}`
  $uStore('vuex_devicetype', { ...known, yasee: ANALYSER, bike })
}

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
  data: () => ({ typeDevices2, ...toRefs(radio) }),

  onLaunch() {
    setDevicetype()
    const level = $native.sdkLevel()
    radio.bleCheckLocation =
      getSystem('android') && level >= LOCATION_BOUND.from && level <= LOCATION_BOUND.to
    askForHardware().catch(() => undefined)
  },

  methods: { setDevicetype },
})
