import { bluetooth } from '@/runtime/bluetooth'
import { device } from '@/runtime/device'
import { permissions } from '@/runtime/permissions'

export type SettingsScreen = 'app' | 'location' | 'scanning'

const NEARBY = ['android.permission.BLUETOOTH_CONNECT', 'android.permission.BLUETOOTH_SCAN']
const FINE_LOCATION = 'android.permission.ACCESS_FINE_LOCATION'
const COARSE_LOCATION = 'android.permission.ACCESS_COARSE_LOCATION'

const FIRST_API_WITH_PROMPTS = 23
const LAST_API_WITH_COARSE_SCAN = 28
const FIRST_API_WITH_NEARBY = 31

/** Android's API level; 0 on iOS and in browsers. */
export const androidLevel = (): number => device.facts().osAndroidAPILevel

async function requestAll(requested: string[]): Promise<boolean> {
  try {
    const {
      granted,
      deniedPresent,
      deniedAlways: lastDeniedAlways,
    } = await bluetooth.requestPermissions(requested)
    const coarseWillDo = androidLevel() <= LAST_API_WITH_COARSE_SCAN && granted.includes(COARSE_LOCATION)
    if (requested.every((name) => granted.includes(name) || (name === FINE_LOCATION && coarseWillDo)))
      return true
    console.warn('蓝牙搜索权限未全部授予', { requested, granted, deniedPresent, lastDeniedAlways })
  } catch (reason) {
    console.warn('申请蓝牙搜索权限异常', reason)
  }
  return false
}

/** Requests the permissions that Android needs before the adapter is opened. */
export async function requestBleRuntimePermission(): Promise<boolean> {
  return androidLevel() < FIRST_API_WITH_NEARBY || requestAll(NEARBY)
}

/** Requests the permissions that Android needs before a scan. */
export async function requestBleSearchPermission(): Promise<boolean> {
  if (androidLevel() < FIRST_API_WITH_PROMPTS) return true
  return requestAll(androidLevel() < FIRST_API_WITH_NEARBY ? [FINE_LOCATION] : NEARBY)
}

/**
 * Whether the location service is on, without which older versions of Android find no devices. Null if it isn't known.
 */
export async function isLocationServiceEnabled(): Promise<boolean | null> {
  if (!androidLevel()) return null
  if (androidLevel() >= FIRST_API_WITH_NEARBY) return true
  return bluetooth.isLocationOn().catch((reason: unknown) => {
    console.warn('检测位置开关异常，交回底层判定', reason)
    return null
  })
}

function settingsAction(type: SettingsScreen): string {
  if (type === 'app') return 'APPLICATION_DETAILS_SETTINGS'
  const hasScanningPage = type === 'scanning' && androidLevel() >= FIRST_API_WITH_NEARBY
  return hasScanningPage ? 'LOCATION_SCANNING_SETTINGS' : 'LOCATION_SOURCE_SETTINGS'
}

/** Opens a page of the system's settings. Returns false if that isn't possible, as in a browser. */
export async function openSystemSetting(type: SettingsScreen = 'app'): Promise<boolean> {
  try {
    await permissions.openSettings(settingsAction(type)).catch((reason: unknown) => {
      console.warn('跳转系统设置失败，尝试降级到应用详情页', reason)
      return permissions.openSettings(settingsAction('app'))
    })
    return true
  } catch (reason) {
    console.warn('跳转权限设置失败', reason)
    return false
  }
}
