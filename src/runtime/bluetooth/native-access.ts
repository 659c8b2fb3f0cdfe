import { BleClient, BluetoothLe } from '@capacitor-community/bluetooth-le'
import { device } from '../device'
import type { PermissionState, Source } from '../permissions/sources'
import { shell } from '../shell'
import { BLE_CODE, toFailure } from './failures'
import type { PermissionAnswers } from './types'

/** Permission states by Android's names, without "android.permission.". */
type States = Record<string, string>

declare module '@capacitor-community/bluetooth-le' {
  /** What this needs of the plugin, which like every Android plugin can check and request permissions. */
  interface BluetoothLePlugin {
    checkPermissions(): Promise<States>
    requestPermissions(options: { permissions: string[] }): Promise<States>
  }
}

const FIRST_API_WITH_OWN_PERMISSIONS = 31

const isAndroid = () => shell.platform === 'android'

/** Older versions of Android guard scanning with the location permission. */
function neededOnAndroid(): string[] {
  const hasOwn = device.facts().osAndroidAPILevel >= FIRST_API_WITH_OWN_PERMISSIONS
  return hasOwn ? ['BLUETOOTH_CONNECT', 'BLUETOOTH_SCAN'] : ['ACCESS_FINE_LOCATION']
}

function summary(states: States): PermissionState {
  const needed = neededOnAndroid().map((name) => states[name])
  if (needed.includes('denied')) return 'denied'
  return needed.every((state) => state === 'granted') ? 'granted' : 'prompt'
}

export async function requestAndroidPermissions(names: string[]): Promise<PermissionAnswers> {
  const alias = (name: string) => name.replace('android.permission.', '')
  const states = await BluetoothLe.requestPermissions({ permissions: names.map(alias) })
  const inState = (wanted: string) =>
    Object.keys(states)
      .filter((name) => states[name].startsWith(wanted))
      .map((name) => `android.permission.${name}`)
  return { granted: inState('granted'), deniedPresent: inState('prompt'), deniedAlways: inState('denied') }
}

/** On iOS, the permission's state is only known from whether initialising worked. */
let outcome: PermissionState | undefined
let initializing: Promise<void> | undefined

/** Initialises the plugin once per run: on iOS, a second call would replace the manager that holds the connections. */
export function initialize(): Promise<void> {
  return (initializing ??= BleClient.initialize({ androidNeverForLocation: true }).then(
    () => void (outcome = 'granted'),
    (error: unknown) => {
      initializing = undefined
      const reason = toFailure(error, BLE_CODE.unsupported)
      outcome = reason.code === BLE_CODE.denied ? 'denied' : 'unsupported'
      throw reason
    },
  ))
}

export const bluetoothPermission: Source = {
  read: async () => (isAndroid() ? summary(await BluetoothLe.checkPermissions()) : outcome),
  async ask() {
    if (isAndroid()) return summary(await BluetoothLe.requestPermissions({ permissions: neededOnAndroid() }))
    await initialize().catch(() => undefined)
    return outcome ?? 'prompt'
  },
}

/** Whether Bluetooth is on. Without the permission it returns false, as reading the state would ask the user for it. */
export async function isBluetoothOn(): Promise<boolean> {
  if ((await bluetoothPermission.read()) !== 'granted') return false
  await initialize()
  return BleClient.isEnabled()
}
