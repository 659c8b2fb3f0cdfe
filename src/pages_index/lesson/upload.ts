import { uploadConfig } from '@/common/files'
import { $base } from '@/config/base'
import { succeeded } from '@/lib/http'
import { upload } from '@/lib/uniapi'
import type { OnUploadProgress } from '@/lib/upload'
import { valueAt } from '@/store'

/** Uploads a file. Returns its `url`, or the `msg` of an error. `filerule` tells the service what the picture is for. */
export async function uploadFile(
  path: string,
  { filerule, onProgress }: { filerule?: string; onProgress?: OnUploadProgress },
): Promise<{ url?: string; msg?: string }> {
  const unit = $base.appunit
  const formData = { unit, unit_id: valueAt(`vuex_user.${unit}.id`) ?? 0, ...(filerule && { filerule }) }
  try {
    const { data } = await upload(path, { ...uploadConfig(), formData }, onProgress)
    return succeeded(data) && data.url ? { url: data.url } : { msg: data.msg || '上传失败' }
  } catch (reason) {
    return { msg: typeof reason === 'string' ? reason : '上传失败' }
  }
}
