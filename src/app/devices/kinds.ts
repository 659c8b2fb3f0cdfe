/** The kinds of device, and the rules by which names tell them. */
import { empty } from '@/lib/utils'
import { $uStore, state } from '@/store'

/** Each kind with the store key of its bound device. Every walk over the kinds follows this order. */
export const typeDevices2 = {
  vantor: { key: 'vuex_bindVantor', name: '口罩' },
  heartrate: { key: 'vuex_bindHeart', name: '心率带' },
  bike: { key: 'vuex_bindBike', name: '磁控车' },
  treadmill: { key: 'vuex_bindTreadmill', name: '跑步机' },
  yasee: { key: 'vuex_bindYasee', name: '雅斯检测仪' },
  weightscale: { key: 'vuex_bindScale', name: '体重秤' },
} as const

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

/** A kind that has a slot for its bound device. */
export type Kind = keyof typeof typeDevices2

export const isKind = (type?: string): type is Kind => Object.hasOwn(typeDevices2, type ?? '')

export const KINDS = Object.keys(typeDevices2).filter(isKind)

/** The last two bytes of a MAC, with which some devices end their names. */
export const macTail = (mac: string): string => mac.replaceAll(':', '').slice(-4)

function filled(rules: Record<string, string>): Record<string, string> {
  return Object.fromEntries(Object.entries(rules).filter(([, rule]) => !empty(rule)))
}

/** Completes the rules by which advertised names tell a device's kind. */
export function setDevicetype(rules: Record<string, string> = {}): void {
  const known = { ...NAMES, ...filled(state.vuex_devicetype), ...filled(rules) }
  const bike = known.bike.includes(MAGNETIC_BIKE) ? known.bike : `${known.bike},${MAGNETIC_BIKE}`
  $uStore('vuex_devicetype', { ...known, yasee: ANALYSER, bike })
}
