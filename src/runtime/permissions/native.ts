import { AndroidSettings, IOSSettings, NativeSettings } from 'capacitor-native-settings'
import { browserSources } from './browser'
import type { PermissionState, Source, Sources } from './sources'

/** 'prompt-with-rationale' too may be asked again. */
function plain(state: string): PermissionState {
  return state === 'granted' || state === 'denied' ? state : 'prompt'
}

const location: Source = {
  async read() {
    const { Geolocation } = await import('@capacitor/geolocation')
    return plain((await Geolocation.checkPermissions()).location)
  },
  async ask() {
    const { Geolocation } = await import('@capacitor/geolocation')
    return plain((await Geolocation.requestPermissions()).location)
  },
}

const notifications: Source = {
  async read() {
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    return plain((await LocalNotifications.checkPermissions()).display)
  },
  async ask() {
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    return plain((await LocalNotifications.requestPermissions()).display)
  },
}

/** The shell's web view puts the browser's questions for camera and microphone to the phone. */
export const nativeSources: Sources = { ...browserSources, location, notifications }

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
