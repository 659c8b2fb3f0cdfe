/**
 * Before asking where the phone is.
 *
 *   if (await mayLocate(this.$app)) fix = await place.fix()
 */
import { $fn } from '@/lib'
import { confirm } from './dialogs'

export interface LocationService {
  checkLocation(): boolean
  openLocation(): void
}

/** Offers the settings while the location service is off, and asks for the permission otherwise. A refusal is explained. */
export async function mayLocate(phone: LocationService): Promise<boolean> {
  if (!phone.checkLocation()) {
    const way = $fn.getSystem('android') ? '请打开定位服务功能' : '请前往设置-隐私-定位服务打开定位服务功能'
    if (await confirm('提示', way)) phone.openLocation()
    return false
  }
  const { code } = await $fn.uniapi.requestPermissionAsync('location').catch(() => ({ code: 0 }))
  if (code !== 1) $fn.toast('请授权访问位置权限')
  return code === 1
}
