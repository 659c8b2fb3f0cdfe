/** Opens the Bluetooth adapter, and explains to the user why Bluetooth can't be used. */
import * as ble from '@/bluetooth/ble'
import { $native } from '@/lib/native'
import { getSystem } from '@/lib/uniapi'
import { BLE_CODE, type AdapterState } from '@/runtime/bluetooth'
import { events } from '@/runtime/events'
import { radio } from '../mixin-bluetooth'

/**
 * Declares the event's payload, so that emitting and listening are type-checked wherever this
 * event is used.
 */
declare module '@/runtime/events' {
  interface GlobalEvents {
    'bluetooth-change': [state: AdapterState & { errMsg?: string }]
  }
}

const NO_LOW_ENERGY = 10009

/**
 * Shared by the whole module and never reset, so repeated openings register one listener.
 */
let isListening = false

/** The text for an error; false if there is none for its code. */
export function error(reason: unknown, lang = 'cn'): string | false {
  // Until the adapter has opened once, "unsupported" is reported as switched off. After that the
  // code keeps its own text.
  const isUnopened =
    !radio.initable && (reason === BLE_CODE.unsupported || ble.getError(BLE_CODE.unsupported, reason))
  return isUnopened ? ble.error(BLE_CODE.switchedOff) : ble.error(reason, lang)
}

function _onBluetoothChage(): void {
  if (isListening) return
  isListening = true
  ble.onAdapterChange((report) => {
    if (!report) return
    radio.available = report.available
    radio.discovering = report.discovering
    // Comes after `radio` is updated, so a listener that reads `radio` sees the new state.
    events.emit('bluetooth-change', report)
  })
}

function noteFailure(reason: unknown): void {
  if (ble.getError(BLE_CODE.unsupported, reason) || ble.getError(BLE_CODE.switchedOff, reason))
    radio.available = false
  if (ble.getError(NO_LOW_ENERGY, reason)) radio.bleable = false
}

/** Opens the adapter. Returns -1 if another call is already doing so. Rejects with a text. */
export async function openAdapter(onFirstOpening: () => Promise<void>): Promise<true | -1> {
  // Registered before opening, so changes are still heard if the opening fails.
  _onBluetoothChage()
  const result = await ble.open().catch((reason: unknown) => {
    if (!radio.initable) noteFailure(reason)
    throw error(reason)
  })
  // A -1 passes through untouched. The flags are set before the await, so a call that arrives
  // during the first-opening work doesn't start it again.
  if (result === true && !radio.initable) {
    radio.initable = radio.available = true
    await onFirstOpening()
  }
  return result
}

export async function checkBluetoothEnable(): Promise<AdapterState> {
  const state = await ble.status().catch(() => ({ available: false, discovering: false }))
  // On Android the permission module decides `available`, even if the status call failed.
  return getSystem('android') ? { ...state, available: $native.Permission.checkBluetoothEnable() } : state
}

export async function checkSystemEnableLocation(): Promise<boolean> {
  // Where no location check is needed, this answers true without asking the system.
  return !radio.bleCheckLocation || $native.Permission.checkSystemEnableLocation()
}

function whatIsOff(available: boolean, locationable: boolean): string {
  if (locationable) return available ? '' : '蓝牙未开启'
  return available ? '蓝牙需要开启定位' : '蓝牙和定位都未开启'
}

export async function checkBluetooth(given: Partial<AdapterState> = {}) {
  const state = await checkBluetoothEnable()
  // `??` lets a given false win over the queried state.
  const available = given.available ?? state.available
  const locationable = await checkSystemEnableLocation()
  const problem = whatIsOff(available, locationable)
  // An empty problem gives an empty errMsg; otherwise the advice is appended, as in
  // '蓝牙未开启,请前往设置开启'.
  return { ...state, available, locationable, errMsg: problem && `${problem},请前往设置开启` }
}
