import { $base } from '@/config/base'
import { device } from '@/runtime/device'
import { feedback } from '@/runtime/feedback'
import { state } from '@/store'
import { http, succeeded } from './http'
import { toast } from './uniapi'
import { check, empty, toText, type Row } from './utils'

/** The service's information about a newer version. */
export interface UpdateInfo extends Row {
  versionName: string
  /** The address of the installation file, if the service provides one. */
  download?: string
  /** The release notes. */
  note?: string
}

/** Returns true if the update may be offered to the user. */
type UpdateHandler = (info?: UpdateInfo) => unknown

/** Compares versions by their numbers: "2.10" is newer than "2.9.3". */
export function isNewer(version: string, than: string): boolean {
  const own = than.split('.').map(Number)
  const other = version.split('.').map(Number)
  const step = other.findIndex((part, index) => part !== (own[index] ?? 0))
  return step >= 0 && other[step] > (own[step] ?? 0)
}

/** How to find an app in the stores: its package on Android, its App Store id, and its name. */
export interface MarketTarget {
  android?: string
  ios?: string
  key?: string
}

function ownPlace(): MarketTarget {
  const [android, ios] = $base.softpackage.split(',')
  return { android, ios, key: $base.softname }
}

/** Opens the store's page of an app. */
export async function openMarket({ android, ios, key = '' }: MarketTarget = {}): Promise<void> {
  const { osName } = device.facts()
  try {
    if (osName === 'android' && android)
      return await device.openUrl(`market://details?id=${encodeURIComponent(android)}`)
    if (osName === 'ios' && ios)
      return await device.openUrl(`https://apps.apple.com/app/id${encodeURIComponent(ios)}`)
  } catch {
    // Without a store, the toast below says where to look.
  }
  toast(`请在手机的应用市场中搜索“${key}”`)
}

/** Asks the service for a newer version; undefined if there is none. Throws the service's message if that fails. */
async function findUpdate(): Promise<UpdateInfo | undefined> {
  // In a browser, the newest pages are loaded anyway. The service's versions are those of the native app.
  if (!device.isNative) return undefined
  const { osName, appVersion, appWgtVersion } = device.facts()
  const { android, ios } = ownPlace()
  const reply = await http.get($base.softupdateurl, {
    type: $base.softupdatetype,
    package: osName === 'ios' ? ios : android,
    market: $base.softmarket,
  })
  if (!succeeded(reply)) throw reply.msg
  const info: unknown = Reflect.get(Object(reply), $base.softfield || 'data')
  if (!check(info, 'object') || empty(info.versionName)) return undefined
  const versionName = toText(info.versionName)
  return isNewer(versionName, appWgtVersion || appVersion) ? { ...info, versionName } : undefined
}

let offering = false

/** Offers the update. It is installed by the store or by the system's installer. */
async function offer({ versionName, note, download }: UpdateInfo): Promise<void> {
  if (offering) return
  offering = true
  const { confirm } = await feedback.modal({
    title: `发现新版本${versionName}`,
    content: note || '是否立即更新？',
    cancelText: '以后再说',
    confirmText: '立即更新',
    // Without a "cancel" button if the school has made the update mandatory.
    showCancel: empty(state.vuex_device.update.autoupgrade),
    ofApp: true,
  })
  offering = false
  if (!confirm) return
  if (download && device.facts().osName === 'android') await device.openUrl(download)
  else await openMarket(ownPlace())
}

/** Checks for a newer version. The handler gets its record, or undefined if there is none. */
export async function update(
  manual: boolean,
  handler: UpdateHandler,
  onFailure: (message: unknown) => void = manual ? toast : () => {},
): Promise<void> {
  let info: UpdateInfo | undefined
  try {
    info = await findUpdate()
  } catch (message) {
    return onFailure(message)
  }
  if (manual && !info) toast('当前已是最新版本')
  if (handler(info) && info) await offer(info)
}
