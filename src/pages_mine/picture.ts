import { $base } from '@/config/base'
import { upload } from '@/lib/uniapi'
import { feedback } from '@/runtime/feedback'
import { state } from '@/store'

/** Uploads a picture of the member, and returns its address. Rejects with a text if the upload fails. */
export async function uploadPicture(path: string, filerule: 'avatar' | 'person'): Promise<string> {
  const { token, school } = state.vuex_user
  const hideLoading = feedback.loading({ title: '正在上传...', mask: true })
  const { data } = await upload(path, {
    url: `${$base.apiUrl}/Base/upload`,
    formData: { filerule, unit: $base.appunit, unit_id: school?.id },
    header: { Authorization: token ?? '' },
  }).finally(hideLoading)
  return data.url
}
