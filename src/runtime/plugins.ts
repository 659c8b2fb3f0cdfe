import type { AppLauncherPlugin } from '@capacitor/app-launcher'
import type { PushNotificationsPlugin } from '@capacitor/push-notifications'
import type { SplashScreenPlugin } from '@capacitor/splash-screen'
import type { AppShortcutsPlugin } from '@capawesome/capacitor-app-shortcuts'
import { shell } from './shell'

/** A report about an upload to the object store. Codes: 1 progress, 2 the upload's id, 0 stored, -1 failed. */
export interface StoreReport {
  code: number
  data?: unknown
  msg?: string
}

export interface ObjectStoreUploader {
  upload(
    parameters: {
      endPoint: string
      bucket: string
      accessKey: string
      secretKey: string
      sessionToken: string
      objectKey: string
      /** The absolute path on the phone. */
      filePath: string
    },
    /** Called with null if the upload was refused. */
    onReport: (report: StoreReport | null) => void,
  ): Promise<unknown>
}

export interface PickedEntry {
  filePath: string
  fileRealName?: string
  realFileName?: string
  fileName?: string
  fileSize?: number | string
  fileExtension?: string
}

export interface NativeFilePicker {
  /** `result` is "yes" if the app may read the files chosen in its own picker. */
  isHaveSecurityScopeGrant(options: { type: string }): Promise<{ result?: string }>
  /** `code` is 0 if it is allowed. */
  reqCustomPickerPermission(options: object): Promise<{ code: number; detail?: string }>
  /** Opens the system's file picker. */
  showNativePicker(options: object): Promise<{ code: number; files?: PickedEntry[] }>
  /** Opens the plugin's own file picker. */
  showPicker(options: object): Promise<{ code: number; files?: PickedEntry[] }>
}

/** `@capgo/capacitor-wechat`, set up with the id that the platform gave the school's app. */
interface Messenger {
  isInstalled(): Promise<{ installed: boolean }>
  auth(options: { scope: string }): Promise<{ code: string }>
  openMiniProgram(options: { username: string }): Promise<unknown>
}

/** `@capacitor-community/apple-sign-in` */
interface AppleSignIn {
  authorize(): Promise<{ response: AppleAccount }>
}

export interface AppleAccount {
  /** The account's id, the same at each sign-in. */
  user: string | null
}

/** Android only: reports the Bluetooth hardware, and searches for classic Bluetooth devices on phones without GPS. */
export interface ClassicBluetooth {
  initBleByJs(): Promise<void>
  releaseBleByJs(): Promise<void>
  hasBluetoothHardwareByJs(): Promise<{ value: boolean }>
  hasGpsHardwareByJs(): Promise<{ value: boolean }>
  hasLocationHardwareByJs(): Promise<{ value: boolean }>
  /** Each report is a list of devices, as JSON. */
  startScanByJs(options: object, onReport: (report: string) => void): Promise<unknown>
  stopScanByJs(): Promise<void>
}

let core: typeof import('@capacitor/core') | undefined

/** Prepares the plugins. Awaited before the app is mounted, since they are then accessed synchronously. */
export async function loadPlugins(): Promise<void> {
  if (shell.hasPlugins) core = await import('@capacitor/core')
}

function optional<T>(name: string): () => T | undefined {
  let plugin: T | undefined
  return () => {
    if (!core?.Capacitor.isPluginAvailable(name)) return undefined
    return (plugin ??= core.registerPlugin<T>(name))
  }
}

/** Plugins that a native shell may include. The app also works without them. */
export const plugins = {
  objectStoreUploader: optional<ObjectStoreUploader>('ObjectStoreUploader'),
  nativeFilePicker: optional<NativeFilePicker>('NativeFilePicker'),
  pushNotifications: optional<Pick<PushNotificationsPlugin, 'register' | 'addListener'>>('PushNotifications'),
  appShortcuts: optional<AppShortcutsPlugin>('AppShortcuts'),
  appLauncher: optional<AppLauncherPlugin>('AppLauncher'),
  messenger: optional<Messenger>('CapacitorWechat'),
  appleSignIn: optional<AppleSignIn>('SignInWithApple'),
  qorBluetooth: optional<ClassicBluetooth>('qorBluetooth'),
  splashScreen: optional<Pick<SplashScreenPlugin, 'hide'>>('SplashScreen'),
}
