import { device } from '@/runtime/device'
import { files } from '@/runtime/files'
import { late } from '@/runtime/late'
import { canAsk, permissions } from '@/runtime/permissions'
import { toast } from './uniapi/dialogs'
import { attempt } from './utils'

const { checkAndroid, getFileList, judgePermission, offerPermission, openSettings, startDownload } = late(
  () => import('./later'),
)
const { openMarket, update } = late(() => import('./updater'))

const STATUS_KINDS = { camera: 'camera', record: 'microphone', notification: 'notifications' } as const

/** Returns "authorized" if the permission is granted. */
async function getPermissionStatus(kind: keyof typeof STATUS_KINDS): Promise<string> {
  const state = await permissions.check(STATUS_KINDS[kind])
  return state === 'granted' ? 'authorized' : state
}

/** Returns immediately whether the app may use its public folders. With a reason, it also asks for the permission. */
function requestFilePermission(reason = ''): boolean {
  const granted = permissions.state('files') === 'granted'
  if (reason && !granted) void judgePermission('storage', null, reason)
  return granted
}

function getNotice(_manual = false): boolean {
  return permissions.state('notifications') === 'granted'
}

/** Asks for permission to show notifications or, if the system no longer asks, opens its settings. */
function openNotice(_manual = false): boolean {
  const isOpen = canAsk(permissions.state('notifications'))
  if (isOpen) void permissions.request('notifications')
  else void openSettings('APP_NOTIFICATION_SETTINGS')
  return isOpen || device.isNative
}

/** The settings page for a permission: only notifications have their own; the others are on the app's page. */
function getPermissionKey(name: string): string {
  return name.endsWith('POST_NOTIFICATIONS') ? 'APP_NOTIFICATION_SETTINGS' : ''
}

function gotoAppSetting(key = '', _extra?: unknown): void {
  void openSettings(key)
}

const Permission = {
  checkSystemEnableLocation: (_manual = false) => permissions.isSwitchedOn('location'),
  openSystemLocation: () => gotoAppSetting('LOCATION_SOURCE_SETTINGS'),
  checkBluetoothEnable: () => permissions.isSwitchedOn('bluetooth'),
}

/** Sends the app to the background. On iPhones and in browsers, only the user can do that. */
function moveTaskToBack(): void {
  void device.toBackground().catch(() => undefined)
}

function exitApp(): void {
  void device.exit().catch(() => toast('当前系统不支持自动退出，请手动关闭'))
}

const File = {
  /** Returns immediately; '' if the file doesn't exist. */
  getFileLocalURL: (path: string): string => (/^(blob|data):/.test(path) ? path : files.localUrl(path)),

  getFileList,

  async getFS(path: string): Promise<void> {
    await files.ready()
    if (!files.exists(path)) throw { errMsg: `getFS:fail no file "${path}"` }
  },

  remove: (path: string): Promise<void> => files.remove(path),

  /** The absolute path, in the same form as `fullPath`. */
  getFilePath: (path: string): string => attempt(() => files.absolute(path), path),
}

/**
 * What the app needs from the phone's system. Synchronous results are from the last time that the system was checked.
 */
export const $native = {
  judgePermission,
  offerPermission,
  checkAndroid,
  getPermissionKey,
  gotoAppSetting,
  getPermissionStatus,
  requestFilePermission,
  getNotice,
  openNotice,
  Permission,
  sdkLevel: () => device.facts().osAndroidAPILevel,
  moveTaskToBack,
  exitApp,
  getPackageName: () => device.facts().appId,
  openMarket,
  update,
  download: startDownload,
  File,
}
