import { bluetooth, type BleSuccess, type ConnectionState } from '@/runtime/bluetooth'
import { clock } from '@/runtime/clock'
import { adapterReady } from './adapter'
import { claim, type Listener } from './listeners'
import { connectedDevices, devices, isScanning, stop, type ScannedDevice } from './scan'
import { upper } from './utils'
import { cancelSubscriptions, requireIds } from './values'

export interface ConnectionReport extends ConnectionState {
  connecttime: number
}

/** Smaller time limits are in seconds rather than ms. */
const SMALLEST_LIMIT_IN_MS = 30

let connectState: ConnectionState | undefined

export async function connect(deviceId: string, timeout = 0): Promise<BleSuccess> {
  requireIds({ deviceId })
  await adapterReady()
  const limit = timeout < SMALLEST_LIMIT_IN_MS ? timeout * 1000 : timeout
  const result = await bluetooth.connect(deviceId, limit > 0 ? limit : undefined)
  if (isScanning()) void stop()
  return result
}

export async function disconnect(deviceId: string): Promise<BleSuccess> {
  requireIds({ deviceId })
  await cancelSubscriptions(deviceId)
  return bluetooth.disconnect(deviceId)
}

/**
 * Disconnects these devices. Without ids, it disconnects all that advertise the services of devices found before, or
 * only of those whose names begin as given. If none is connected, it returns the devices that were considered.
 */
export async function disconnectAll(
  deviceIdArr: string[] = [],
  nameArr: string[] = [],
): Promise<BleSuccess[] | ScannedDevice[]> {
  if (deviceIdArr.length) return Promise.all(deviceIdArr.map(disconnect))
  const kept = (await devices()).filter(
    ({ name }) => !nameArr.length || nameArr.some((prefix) => upper(name).startsWith(upper(prefix))),
  )
  const uuids = [...new Set(kept.flatMap((device) => device.advertisServiceUUIDs))]
  const connected = uuids.length ? await connectedDevices(uuids).catch(() => []) : []
  return connected.length ? Promise.all(connected.map(({ deviceId }) => disconnect(deviceId))) : kept
}

/** Reports when devices connect or disconnect. A report that is the same as the previous one is ignored. */
export function onConnectChange(callback: Listener<ConnectionReport>): void {
  if (!claim('connection', callback)) return
  bluetooth.onConnectionChange((state) => {
    if (!state.deviceId) return
    if (state.deviceId === connectState?.deviceId && state.connected === connectState.connected) return
    connectState = state
    callback({ ...state, connecttime: clock.now() })
  })
}
