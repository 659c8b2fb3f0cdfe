/** The devices in the store: all known ones, the bound one of each kind, and the connections. */
import { empty, parse } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { device as phone } from '@/runtime/device'
import { events } from '@/runtime/events'
import { $uStore, state, type BlueDevice, type DeviceConnection } from '@/store'
import { getDeviceitem, getIndex, getIndex2, getMac } from './identity'
import { KINDS, typeDevices2, type Kind } from './kinds'

declare module '@/runtime/events' {
  interface GlobalEvents {
    /** A browser that was restarted has given the device a new id. */
    'bluetooth-id-change': [former: string, deviceId: string]
  }
}

/** 0 not connected, 1 connecting, 2 connected, -1 connection lost. */
type ConnectStatus = 0 | 1 | 2 | -1

/** The value of `connected` in a bound device's record while it is connected. */
export const CONNECTED = 2

const FORGET_AFTER = 30 * 24 * 60 * 60 * 1000

export const slotOf = (kind: Kind): BlueDevice => state[typeDevices2[kind].key]

export function setSlot(kind: Kind, device: BlueDevice): void {
  $uStore(typeDevices2[kind].key, parse(device))
}

export function updateSlot(kind: Kind, fields: object): void {
  setSlot(kind, { ...slotOf(kind), ...fields })
}

export function isBound(kind: Kind): boolean {
  const { deviceId, mac, name } = slotOf(kind)
  return Boolean(deviceId || mac || name)
}

/** The kinds for which this device is bound. */
export function kindsHolding(deviceId: string): Kind[] {
  return KINDS.filter((kind) => slotOf(kind).deviceId === deviceId)
}

export function findKnown(device: BlueDevice): BlueDevice | undefined {
  return state.vuex_blueDevices.find((known) => getIndex(known, device))
}

/** The known device with this id, address or name. */
export function knownBy(key: string): BlueDevice | undefined {
  return state.vuex_blueDevices.find((known) => getIndex2(known, key))
}

/** Returns a copy of the list with the device added, or merged into its existing entry. */
export function merged(
  list: BlueDevice[],
  device: BlueDevice,
  place: 'first' | 'last' = 'last',
): BlueDevice[] {
  const index = list.findIndex((entry) => getIndex(entry, device))
  if (index >= 0) return list.map((entry, at) => (at === index ? { ...entry, ...device } : entry))
  return place === 'first' ? [device, ...list] : [...list, device]
}

export function remember(device: BlueDevice, place?: 'first' | 'last'): void {
  const { deviceId } = device
  // In the native app ids never change, so a different id means another device of the same name.
  const former = deviceId && !phone.isNative && findKnown(device)?.deviceId
  $uStore('vuex_blueDevices', parse(merged(state.vuex_blueDevices, device, place)))
  if (former && former !== deviceId) events.emit('bluetooth-id-change', former, deviceId)
}

/** Returns a copy of a bound device's record, with the ids that are only stored in the list of known devices. */
export function mergeBlueDevice2(record: BlueDevice): BlueDevice {
  if (empty(record) || !state.vuex_blueDevices.length) return record
  const result = { ...record }
  const known = findKnown(record)
  if (known) for (const key of ['deviceId', 'mac', 'uuid'] as const) result[key] ||= known[key] ?? ''
  if (result.connected !== CONNECTED) result.battery = -1
  return result
}

export function getResetDev(kind = ''): BlueDevice {
  return {
    rssi: '',
    RSSI: '',
    battery: -1,
    connected: 0,
    ...(kind === 'vantor' && { sn: '' }),
    ...(kind === 'yasee' && { urine: 0 }),
  }
}

export function getEmptyDev(kind = ''): BlueDevice {
  const blank = { deviceId: '', name: '', mac: '', advertisDatas: '', localName: '', connecttime: '' }
  return { ...blank, type: kind, autoable: 0, ...getResetDev(kind) }
}

/** Removes devices that weren't connected for a month, and resets the connection state of the others. */
export function resetDeviceinfo(clearCommands = false): void {
  if (!state.vuex_blueDevices.length) return
  const kept = state.vuex_blueDevices
    .filter(({ connecttime }) => connecttime && clock.now() - Number(connecttime) <= FORGET_AFTER)
    .filter((device, index, all) => all.findIndex(({ deviceId }) => deviceId === device.deviceId) === index)
    .map((device) =>
      getMac({ ...device, ...getResetDev(device.type), ...(clearCommands && { cmdflag: '', battery: '' }) }),
    )
  $uStore('vuex_blueDevices', parse(kept))
  for (const kind of KINDS) setSlot(kind, getDeviceitem({ ...slotOf(kind), ...getResetDev() }))
}

/** Whether a device is being connected. With a flag, sets this. */
export function connecting(deviceId = '', flag?: boolean): boolean {
  if (!deviceId) return false
  const ids = state.vuex_connecting
  const isListed = ids.includes(deviceId)
  if (flag === undefined) return isListed
  if (flag !== isListed)
    $uStore('vuex_connecting', flag ? [deviceId, ...ids] : ids.filter((id) => id !== deviceId))
  return true
}

export const connectionOf = (deviceId: string): DeviceConnection | undefined =>
  state.vuex_connectDevices[deviceId]

/** Stores a device's connection, or removes it without `entry`. The whole map is written, since ids may contain dots. */
export function setConnection(deviceId: string, entry?: DeviceConnection): void {
  const all = { ...state.vuex_connectDevices }
  if (entry) all[deviceId] = entry
  else delete all[deviceId]
  $uStore('vuex_connectDevices', all)
}

export function getConnectStatus(deviceId = ''): ConnectStatus {
  if (connecting(deviceId)) return 1
  const entry = connectionOf(deviceId)
  if (!entry) return 0
  return entry.connected ? CONNECTED : -1
}
