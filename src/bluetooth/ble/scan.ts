import {
  BLE_CODE,
  bluetooth,
  type DiscoveryOptions,
  type FoundDevice,
  type NamedDevice,
} from '@/runtime/bluetooth'
import { clock, type Timer } from '@/runtime/clock'
import { events } from '@/runtime/events'
import { isLocationServiceEnabled, openSystemSetting, requestBleSearchPermission } from './access'
import { adapterReady, isDiscovering } from './adapter'
import { ab2hex } from './bytes'
import { getError, setError } from './errors'

export interface ScannedDevice extends FoundDevice {
  /** The advertising data in hexadecimal, such as "B2:0D:A1". */
  advertisDatas?: string
}

export interface ScanOptions extends DiscoveryOptions {
  /** In seconds. 0 or undefined means no limit. */
  timeout?: number
}

declare module '@/runtime/events' {
  interface GlobalEvents {
    'bluetooth-device-found': [report: { devices?: FoundDevice[] }]
  }
}

const DEVICE_FOUND = 'bluetooth-device-found'

/** The services that the app uses. A browser gives access to no others. */
const WANTED_SERVICES = ['180a', '180d', '180f', '2d0d', 'fff0'].map(
  (id) => `0000${id}-0000-1000-8000-00805f9b34fb`,
)

let hasRelay = false
/** Identifies the current scan, until it is stopped. */
let wanted: symbol | undefined
let isRunning = false
let limit: Timer | undefined

export const isScanning = (): boolean => isRunning || isDiscovering()

function withHex(found: FoundDevice[] | undefined, splitstr: string, upperable: boolean): ScannedDevice[] {
  if (!Array.isArray(found)) return []
  return found.map((device) => {
    const hex = ab2hex(device.advertisData, splitstr)
    return hex ? { ...device, advertisDatas: upperable ? hex.toUpperCase() : hex } : device
  })
}

/** Sets the listener for found devices, replacing that of an earlier scan. */
function listen(listener: (report: { devices?: FoundDevice[] }) => void): void {
  if (!hasRelay) bluetooth.onDeviceFound((report) => events.emit(DEVICE_FOUND, report))
  hasRelay = true
  events.off(DEVICE_FOUND)
  events.on(DEVICE_FOUND, listener)
}

async function checkAccess(): Promise<void> {
  await adapterReady()
  if (!(await requestBleSearchPermission())) {
    void openSystemSetting('app')
    throw setError(BLE_CODE.denied)
  }
  if ((await isLocationServiceEnabled()) === false) {
    void openSystemSetting('location')
    throw setError(BLE_CODE.locationOff, '定位开关未开启，已引导开启，请开启后重新搜索')
  }
}

async function discover(options: ScanOptions): Promise<void> {
  options.allowDuplicatesKey = true
  try {
    await bluetooth.startDiscovery(options, WANTED_SERVICES)
  } catch (reason) {
    const isLocationOff = getError(BLE_CODE.locationOff, reason) || getError('fail Location services', reason)
    if (isLocationOff) void openSystemSetting('location')
    throw reason
  }
}

function endScan(): Promise<boolean> {
  isRunning = false
  clock.clearTimeout(limit)
  events.off(DEVICE_FOUND)
  return bluetooth.stopDiscovery().then(
    () => true,
    () => false,
  )
}

/**
 * Starts a scan, and calls `callback` for each device found. The promise never resolves: it rejects if the scan can't
 * be started, or when its time is up. A boolean in place of `splitstr` is used as `upperable`.
 */
export function start(
  options: ScanOptions = {},
  callback: ((devices: ScannedDevice[]) => void) | null = null,
  splitstr: string | boolean = ':',
  upperable = true,
): Promise<never> {
  if (typeof splitstr === 'boolean') return start(options, callback, ':', splitstr)
  const scan = (wanted = Symbol('scan'))

  const run = async (onTimeUp: () => void) => {
    await checkAccess()
    if (wanted === scan && isScanning()) await endScan()
    // The scan was stopped or replaced while the user was being asked for permission.
    if (wanted !== scan) return
    isRunning = true
    await discover(options).catch((reason: unknown) => {
      if (wanted === scan) isRunning = false
      throw reason
    })
    if (wanted !== scan) return
    // Start the time limit only now, since a browser's device chooser may stay open for any time.
    if (typeof options.timeout === 'number' && options.timeout) {
      limit = clock.setTimeout(onTimeUp, options.timeout * 1000)
    }
    if (callback) listen((report) => callback(withHex(report.devices, splitstr, upperable)))
  }

  return new Promise((_, reject) => {
    run(() => {
      void (wanted === scan ? stop() : endScan())
      reject(setError(BLE_CODE.cancelled, '取消蓝牙搜索'))
    }).catch(reject)
  })
}

/** Stops the scan. Returns false if the system refuses. */
export function stop(): Promise<boolean> {
  wanted = undefined
  return endScan()
}

/** All devices found since the adapter was opened. */
export async function devices(splitstr = ':', upperable = true): Promise<ScannedDevice[]> {
  return withHex(await bluetooth.discoveredDevices(), splitstr, upperable)
}

export function connectedDevices(uuids: string[] = []): Promise<NamedDevice[]> {
  return bluetooth.connectedDevices(uuids)
}
