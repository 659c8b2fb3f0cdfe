import { BLE_CODE, bluetooth, type AdapterState } from '@/runtime/bluetooth'
import { clock } from '@/runtime/clock'
import { androidLevel, requestBleRuntimePermission } from './access'
import { getError, setError } from './errors'
import { claim, type Listener } from './listeners'

export interface AdapterReport extends AdapterState {
  changetime: number
}

let adapterState: Partial<AdapterReport> = {}
let opening: Promise<true> | undefined
let wasClosed = false

export const isDiscovering = (): boolean => adapterState.discovering === true

async function prepareAndroid(): Promise<void> {
  if (!(await requestBleRuntimePermission())) throw setError(BLE_CODE.denied)
  try {
    await bluetooth.requestEnable()
  } catch (reason) {
    console.warn('Android开启蓝牙弹窗失败', reason)
    throw setError(getError(BLE_CODE.denied, reason) ? BLE_CODE.denied : BLE_CODE.unsupported)
  }
}

async function openAdapter(): Promise<true> {
  if (androidLevel()) await prepareAndroid()
  // Other errors are reported by the next operation that fails.
  const code = await bluetooth.openAdapter().then(
    () => undefined,
    (reason: unknown) => [BLE_CODE.unsupported, BLE_CODE.switchedOff].find((code) => getError(code, reason)),
  )
  adapterState = { ...adapterState, available: !code }
  if (code) throw setError(code)
  return true
}

/** Opens the adapter. Returns -1 immediately if another call is already doing so. */
export async function open(): Promise<true | -1> {
  if (opening) return -1
  return (opening = openAdapter().finally(() => (opening = undefined)))
}

/** Waits while the adapter is being opened, and opens it again if it was off. */
export async function adapterReady(): Promise<void> {
  if (opening) await opening
  else if (adapterState.available === false) await open()
}

export function status(): Promise<AdapterState> {
  return bluetooth.adapterState()
}

export async function close(force = false): Promise<boolean> {
  if (wasClosed && !force) return true
  wasClosed = true
  return bluetooth.closeAdapter().then(
    () => true,
    () => false,
  )
}

/** Reports changes of the adapter's state. The first report is always passed on, repeated states aren't. */
export function onAdapterChange(callback: Listener<AdapterReport>): void {
  if (!claim('adapter', callback)) return
  bluetooth.onAdapterChange((state) => {
    const { available, discovering, changetime } = adapterState
    if (changetime !== undefined && state.available === available && state.discovering === discovering) return
    const report = { ...state, changetime: clock.now() }
    adapterState = report
    callback(report)
  })
}
