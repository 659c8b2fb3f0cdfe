/**
 * Getting the phone's position, with its permission.
 *
 *   const fix = (await mayLocate(this.$app)) && (await takeFix(this.$app))
 */
import { $native } from '@/lib/native'
import { showPermissionDenied } from '@/lib/permission'
import { getSystem, requestPermissionAsync, toast } from '@/lib/uniapi'
import { feedback } from '@/runtime/feedback'
import { place, type Fix } from '@/runtime/place'
import { confirm } from './dialogs'

export interface LocationService {
  checkLocation(): boolean
  openLocation(): void
  /** Stores the position as the phone's last one, with six decimals. */
  getAccurace(fix: object): unknown
}

/** Whether the position may be read. Asks for the permission, and for the location service to be switched on. */
export async function mayLocate(phone: LocationService): Promise<boolean> {
  if (!phone.checkLocation()) {
    const way = getSystem('android') ? '请打开定位服务功能' : '请前往设置-隐私-定位服务打开定位服务功能'
    if (await confirm('提示', way)) phone.openLocation()
    return false
  }
  const { code } = await requestPermissionAsync('location').catch(() => ({ code: 0 }))
  if (code !== 1) toast('请授权访问位置权限')
  return code === 1
}

/** Leads somebody who has refused the permission before to the phone's settings. */
export async function leadToPermission(phone: LocationService): Promise<void> {
  // On Android, and while the location service is off, the user has already seen an explanation.
  if (getSystem('android') || !phone.checkLocation()) return
  feedback.hideToast()
  await showPermissionDenied('LOCATION_WHEN_IN_USE')
}

/** Returns whether to go on with an approximate position, rather than open the settings. */
async function acceptsApproximate({ accuracy }: Fix): Promise<boolean> {
  const isLeaving = await confirm(
    '位置不精确',
    `手机给出的位置误差约${Math.round(accuracy / 1000)}公里。请在设置中为本应用打开“精确位置”；已经打开的，请到开阔处重试。`,
    { cancelText: '继续', confirmText: '去设置' },
  )
  if (isLeaving) $native.gotoAppSetting()
  return !isLeaving
}

/** Reads the position (WGS-84), if the phone can tell. Explains an approximate one, unless `isExplained`. */
export async function takeFix(phone: LocationService, isExplained = false): Promise<Fix | undefined> {
  const fix = await place.fix().catch(() => undefined)
  if (!fix) return undefined
  if (!isExplained && place.isApproximate(fix) && !(await acceptsApproximate(fix))) return undefined
  phone.getAccurace(fix)
  return fix
}
