/** The kinds of device, and the names by which they are recognised. */
import { empty } from '@/lib/utils'
import { $uStore, state } from '@/store'

/** The store key of each kind's bound device. Code that goes through all kinds uses this order. */
export const typeDevices2 = {
  vantor: { key: 'vuex_bindVantor', name: '口罩' },
  heartrate: { key: 'vuex_bindHeart', name: '心率带' },
  bike: { key: 'vuex_bindBike', name: '磁控车' },
  treadmill: { key: 'vuex_bindTreadmill', name: '跑步机' },
  yasee: { key: 'vuex_bindYasee', name: '雅斯检测仪' },
  weightscale: { key: 'vuex_bindScale', name: '体重秤' },
} as const

/** The default beginnings of device names, for kinds without one in the store. */
const NAMES = {
  vantor: 'VANTOR',
  heartrate: 'CL831,CL837,E2_',
  bike: 'SPORT',
  power: 'APOWER',
  treadmill: 'WLT',
}
const MAGNETIC_BIKE = 'BIKE'
const ANALYSER = '^Y[A-Z0-9]{3}-[0-9A-F]{4}$'

/** A kind that has a slot for its bound device. */
export type Kind = keyof typeof typeDevices2

export const isKind = (type?: string): type is Kind => Object.hasOwn(typeDevices2, type ?? '')

export const KINDS = Object.keys(typeDevices2).filter(isKind)

/** The last two bytes of a MAC address, which some devices append to their names. */
export const macTail = (mac: string): string => mac.replaceAll(':', '').slice(-4)

function filled(rules: Record<string, string>): Record<string, string> {
  return Object.fromEntries(Object.entries(rules).filter(([, rule]) => !empty(rule)))
}

/** Sets the names by which kinds of device are recognised, and adds the defaults. */
export function setDevicetype(rules: Record<string, string> = {}): void {
  const known = { ...NAMES, ...filled(state.vuex_devicetype), ...filled(rules) }
  const bike = known.bike.includes(MAGNETIC_BIKE) ? known.bike : `${known.bike},${MAGNETIC_BIKE}`
  $uStore('vuex_devicetype', { ...known, yasee: ANALYSER, bike })
}
