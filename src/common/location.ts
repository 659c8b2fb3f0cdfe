/**
 * Asking where the phone is.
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
  /** Cuts the coordinates to six decimals. */
  getAccurace(fix: object): unknown
}

/** Offers the settings while the location service is off, and asks for the permission otherwise. A refusal is explained. */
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

/** For who refused before, and now wants to be found. */
export async function leadToPermission(phone: LocationService): Promise<void> {
  // An Android phone's refusals are always explained, and so is a location service that is off.
  if (getSystem('android') || !phone.checkLocation()) return
  feedback.hideToast()
  await showPermissionDenied('LOCATION_WHEN_IN_USE')
}

/** Gives whether the person stays with it instead of going to the settings. */
async function acceptsApproximate({ accuracy }: Fix): Promise<boolean> {
  const isLeaving = await confirm(
    '位置不精确',
    `手机给出的位置误差约${Math.round(accuracy / 1000)}公里。请在设置中为本应用打开“精确位置”；已经打开的，请到开阔处重试。`,
    { cancelText: '继续', confirmText: '去设置' },
  )
  if (isLeaving) $native.gotoAppSetting()
  return !isLeaving
}

/** One WGS-84 fix; nothing when the phone can't tell. An approximate one is explained, unless that was done before. */
export async function takeFix(phone: LocationService, isExplained = false): Promise<Fix | undefined> {
  const fix = await place.fix().catch(() => undefined)
  if (!fix) return undefined
  if (!isExplained && place.isApproximate(fix) && !(await acceptsApproximate(fix))) return undefined
  phone.getAccurace(fix)
  return fix
}
