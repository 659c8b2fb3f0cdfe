import type { AppLauncherPlugin } from '@capacitor/app-launcher'
import type { PushNotificationsPlugin } from '@capacitor/push-notifications'
import type { SplashScreenPlugin } from '@capacitor/splash-screen'
import type { AppShortcutsPlugin } from '@capawesome/capacitor-app-shortcuts'
import { shell } from './shell'

/** One step of an object-store transfer: 1 progress, 2 the upload's id, 0 stored, -1 failed. */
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
      /** An absolute place in the phone's file system. */
      filePath: string
    },
    /** A refused call comes with null. */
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
  /** `result` "yes": the app may read what its own picker shows. */
  isHaveSecurityScopeGrant(options: { type: string }): Promise<{ result?: string }>
  /** `code` 0: allowed. */
  reqCustomPickerPermission(options: object): Promise<{ code: number; detail?: string }>
  /** The system's picker. */
  showNativePicker(options: object): Promise<{ code: number; files?: PickedEntry[] }>
  /** The plugin's own. */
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
  /** Who it is, the same at each sign-in. */
  user: string | null
}

/** Android: reports the hardware, and offers the classic Bluetooth search on a phone without location hardware. */
export interface ClassicBluetooth {
  initBleByJs(): Promise<void>
  releaseBleByJs(): Promise<void>
  hasBluetoothHardwareByJs(): Promise<{ value: boolean }>
  hasGpsHardwareByJs(): Promise<{ value: boolean }>
  hasLocationHardwareByJs(): Promise<{ value: boolean }>
  /** Each report is a list of devices as JSON text. */
  startScanByJs(options: object, onReport: (report: string) => void): Promise<unknown>
  stopScanByJs(): Promise<void>
}

let core: typeof import('@capacitor/core') | undefined

/** Awaited before the app is mounted, since plugins are looked up synchronously. */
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

/** What a shell may bring along; everything works without it as well. */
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
