import type { Phone } from '../phone.ts'

const PHOTO = {
  name: '照片.svg',
  mimeType: 'image/svg+xml',
  buffer: Buffer.from(
    '<svg xmlns="http://www.w3.org/2000/svg" width="8" height="5"><path d="M0 0h8v5H0z" fill="tan"/></svg>',
  ),
}

export const card = ({ page }: Phone, hasText: string) =>
  page.locator('.qor-card', { hasText }).filter({ visible: true })

export const tapInCard = (phone: Phone, text: string, name: string) =>
  card(phone, text).getByRole('button', { name }).click()

export const isOnTab = ({ page }: Phone, name: string) =>
  page.getByRole('tab', { name, selected: true }).waitFor()

export async function uploadPhoto(phone: Phone) {
  await phone.tap('上传')
  await Promise.all([phone.page.waitForResponse(/Base\/upload/), phone.pickFile('相册中选择', PHOTO)])
  await phone.page.locator('.picker .cover').waitFor({ state: 'detached' })
}
