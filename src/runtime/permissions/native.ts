import { AndroidSettings, IOSSettings, NativeSettings } from 'capacitor-native-settings'
import { shell } from '../shell'
import { storage } from '../storage'
import { browserSources } from './browser'
import type { PermissionState, Source, Sources } from './sources'

function plain(state: string): PermissionState {
  if (state === 'granted' || state === 'denied') return state
  return state === 'prompt-with-rationale' ? 'refused' : 'prompt'
}

interface Plugin<Status> {
  checkPermissions(): Promise<Status>
  requestPermissions(): Promise<Status>
}

/** Takes a function that loads the module, not the plugin: a promise can't return one, as it answers to every name. */
function pluginSource<Module, Status>(
  load: () => Promise<Module>,
  pick: (module: Module) => Plugin<Status>,
  stateIn: (status: Status) => string,
): Source {
  return {
    read: async () => plain(stateIn(await pick(await load()).checkPermissions())),
    ask: async () => plain(stateIn(await pick(await load()).requestPermissions())),
  }
}

const location = pluginSource(
  () => import('@capacitor/geolocation'),
  ({ Geolocation }) => Geolocation,
  // Permission for the approximate position is enough.
  (status) => status.coarseLocation,
)

const notifications = pluginSource(
  () => import('@capacitor/local-notifications'),
  ({ LocalNotifications }) => LocalNotifications,
  (status) => status.display,
)

const ASKED_IN_FULL = 'notifications-asked'

/** Asks again on iPhones where an earlier version of the app was only allowed to show a number on its icon. */
export async function completeNotifications(): Promise<void> {
  if (shell.platform !== 'ios' || storage.getText(ASKED_IN_FULL)) return
  if ((await notifications.read()) !== 'granted') return
  await notifications.ask()
  storage.setText(ASKED_IN_FULL, '1')
}

/** Only Android 10 and older need a permission for the public folders. */
const files = pluginSource(
  () => import('@capacitor/filesystem'),
  ({ Filesystem }) => Filesystem,
  (status) => status.publicStorage,
)

const bluetoothAccess = () => import('../bluetooth/native-access')

const bluetooth: Source = {
  read: async () => (await bluetoothAccess()).bluetoothPermission.read(),
  ask: async () => (await bluetoothAccess()).bluetoothPermission.ask(),
}

export function isBluetoothOn(): Promise<boolean> {
  return bluetoothAccess()
    .then((access) => access.isBluetoothOn())
    .catch(() => false)
}

/**
 * On iOS 15, asking for the camera uses up the tap that should open it, and a web view can't open it without one. The
 * system then asks by itself.
 */
const spendsTap = shell.platform === 'ios' && !('showPicker' in HTMLInputElement.prototype)

/** The web view doesn't reveal whether these were granted, so the last answer counts. */
const unknown = async () => undefined

export const nativeSources: Sources = {
  ...browserSources,
  camera: { read: unknown, ask: spendsTap ? async () => 'granted' : browserSources.camera.ask },
  microphone: { read: unknown, ask: browserSources.microphone.ask },
  location,
  notifications,
  files,
  bluetooth,
}

/** Whether the phone's location service is on: only then can the plugin read its permission. */
export async function isLocationOn(): Promise<boolean> {
  return location.read().then(
    () => true,
    () => false,
  )
}

/** Android's settings pages, by their system names. */
const ANDROID_PAGES: Record<string, AndroidSettings> = {
  LOCATION_SOURCE_SETTINGS: AndroidSettings.Location,
  // The plugin can't open the page about scanning, but the location page links to it.
  LOCATION_SCANNING_SETTINGS: AndroidSettings.Location,
  APP_NOTIFICATION_SETTINGS: AndroidSettings.AppNotification,
  BLUETOOTH_SETTINGS: AndroidSettings.Bluetooth,
}

export async function openSettingsPage(action: string): Promise<void> {
  await NativeSettings.open({
    optionAndroid: ANDROID_PAGES[action] ?? AndroidSettings.ApplicationDetails,
    // On iPhones, an app can only open its own settings page.
    optionIOS: IOSSettings.App,
  })
}
