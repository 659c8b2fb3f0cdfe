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

/** The module is handed on, not the plugin: a plugin answers to every name, "then" included. */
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
  // Whoever allows only the approximate position has allowed one.
  (status) => status.coarseLocation,
)

const notifications = pluginSource(
  () => import('@capacitor/local-notifications'),
  ({ LocalNotifications }) => LocalNotifications,
  (status) => status.display,
)

const ASKED_IN_FULL = 'notifications-asked'

/** Earlier versions had iPhones allow the icon's number alone, which reads "granted" but gives no banner or sound. */
export async function completeNotifications(): Promise<void> {
  if (shell.platform !== 'ios' || storage.getText(ASKED_IN_FULL)) return
  if ((await notifications.read()) !== 'granted') return
  await notifications.ask()
  storage.setText(ASKED_IN_FULL, '1')
}

/** Only Android 10 and older still ask for the public folders. */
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
 * On iOS 15 a question would spend the tap that opens the camera, and a web view has no other way to open it. The
 * system asks there by itself.
 */
const spendsTap = shell.platform === 'ios' && !('showPicker' in HTMLInputElement.prototype)

/** The web view puts these questions to the phone, but calls them open even after a yes: the last answer stands. */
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

/** The plugin refuses to tell about permissions while positioning is switched off for the whole phone. */
export async function isLocationOn(): Promise<boolean> {
  return location.read().then(
    () => true,
    () => false,
  )
}

/** By the names that Android gives its settings pages. */
const ANDROID_PAGES: Record<string, AndroidSettings> = {
  LOCATION_SOURCE_SETTINGS: AndroidSettings.Location,
  // The plugin can't open the scanning page itself; the location page leads to it.
  LOCATION_SCANNING_SETTINGS: AndroidSettings.Location,
  APP_NOTIFICATION_SETTINGS: AndroidSettings.AppNotification,
  BLUETOOTH_SETTINGS: AndroidSettings.Bluetooth,
}

export async function openSettingsPage(action: string): Promise<void> {
  await NativeSettings.open({
    optionAndroid: ANDROID_PAGES[action] ?? AndroidSettings.ApplicationDetails,
    // An app for iPhones may open no other page than its own.
    optionIOS: IOSSettings.App,
  })
}
