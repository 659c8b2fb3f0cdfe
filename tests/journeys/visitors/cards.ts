import type { Phone } from '../phone.ts'
import { filesAreUploaded, picture } from '../steps.ts'

const PHOTO = picture('照片.svg')

export async function uploadPhoto(phone: Phone) {
  await phone.tap('上传')
  await Promise.all([phone.page.waitForResponse(/Base\/upload/), phone.pickFile('相册中选择', PHOTO)])
  await filesAreUploaded(phone)
}
