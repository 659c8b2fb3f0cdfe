import { $base } from '@/config/base'
import { state } from '@/store'
import type { UploadOptions } from './options'

/**
 * The options for uploads to the service in the member's name. Use it as a computed value, so that it has the latest
 * token.
 */
export function uploadConfig(): UploadOptions {
  const { token, userInfo } = state.vuex_user
  return {
    url: `${$base.baseUrl}/api/Base/upload`,
    header: { Authorization: token ?? '' },
    formData: { school_id: userInfo?.school_id || 0, mid: userInfo?.uniquecode ?? '' },
  }
}
