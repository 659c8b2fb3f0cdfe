import { $native } from '@/lib/native'
import { getSystem } from '@/lib/uniapi'
import { split } from '@/lib/str'
import { empty, toText } from '@/lib/utils'
import { device } from '@/runtime/device'
import { $uStore, state, type StoreKey } from '@/store'
import { appService } from './app'

export interface DeviceKind {
  /** Where the store keeps the bound device of this kind. */
  key: StoreKey
  name: string
}

export interface BluetoothManager {
  typeDevices2: Record<string, DeviceKind>
  hasBluetooth: boolean
  hasGps: boolean
  hasLocation: boolean
  /** Scans find nothing while the phone's location service is off. */
  bleCheckLocation: boolean
  /** The adapter was opened in this run. */
  initable: boolean
  bleable: boolean
  available: boolean
  discovering: boolean
  locationable: boolean
  /** Completes the prefixes by which advertised names tell a device's kind. */
  setDevicetype(rules?: Record<string, string>): void
  /** Whether two records mean the same device, by the identity values named. */
  getIndex(a: object, b: object, keys?: string | string[]): boolean
}

declare module './app' {
  interface App extends BluetoothManager {}
}

const IDENTITY = 'deviceId,mac,mac1,name,id'

/** Every walk over the kinds follows this order. */
const KINDS: Record<string, DeviceKind> = {
  vantor: { key: 'vuex_bindVantor', name: '口罩' },
  heartrate: { key: 'vuex_bindHeart', name: '心率带' },
  bike: { key: 'vuex_bindBike', name: '磁控车' },
  treadmill: { key: 'vuex_bindTreadmill', name: '跑步机' },
  yasee: { key: 'vuex_bindYasee', name: '雅斯检测仪' },
  weightscale: { key: 'vuex_bindScale', name: '体重秤' },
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

function valuesOf(record: object, keys: string | string[]): string[] {
  return split(keys)
    .map((key) => toText(Reflect.get(record, toText(key))).toLowerCase())
    .filter(Boolean)
}

/** The kinds come first: whatever the manager does at launch may ask for them. */
const deviceKinds = appService<Pick<BluetoothManager, 'setDevicetype'>>({
  data: () => ({ typeDevices2: {} }),

  onLaunch() {
    this.typeDevices2 = KINDS
    this.setDevicetype()
  },

  methods: {
    setDevicetype(rules = {}) {
      const known: Record<string, string> = { ...NAMES, ...filled(state.vuex_devicetype), ...filled(rules) }
      const bikes = split(known.bike)
      if (!bikes.includes(MAGNETIC_BIKE)) bikes.push(MAGNETIC_BIKE)
      $uStore('vuex_devicetype', { ...known, yasee: ANALYSER, bike: bikes.join(',') })
    },
  },
})

function filled(rules: Record<string, string>): Record<string, string> {
  return Object.fromEntries(Object.entries(rules).filter(([, rule]) => !empty(rule)))
}

export default appService<Pick<BluetoothManager, 'getIndex'>>({
  mixins: [deviceKinds],

  data: () => ({
    hasBluetooth: true,
    hasGps: true,
    hasLocation: true,
    bleCheckLocation: false,
    initable: false,
    bleable: true,
    available: false,
    discovering: false,
    locationable: false,
  }),

  onLaunch() {
    this.hasBluetooth = 'bluetooth' in navigator || device.isNative
    this.hasGps = this.hasLocation = 'geolocation' in navigator
    const level = $native.sdkLevel()
    this.bleCheckLocation =
      getSystem('android') && level >= LOCATION_BOUND.from && level <= LOCATION_BOUND.to && this.hasGps
  },

  methods: {
    getIndex(a, b, keys = IDENTITY) {
      const [ownMac] = valuesOf(a, 'mac')
      const [otherMac] = valuesOf(b, 'mac')
      if (ownMac && otherMac && ownMac !== otherMac) return false
      const wanted = valuesOf(b, [...split(keys), 'mac1'])
      return valuesOf(a, IDENTITY).some((value) => wanted.includes(value))
    },
  },
})
