import type { Phone } from '../phone.ts'

export const card = ({ page }: Phone, text: string) =>
  page.locator('.qor-card', { hasText: text }).filter({ visible: true })

export async function chooseInMenu(phone: Phone, row: string, entry: string) {
  await card(phone, row).getByRole('button', { name: '更多' }).first().click()
  await phone.tap(entry)
}

/** Writes into one of the page's editors, once it is ready. */
export const write = ({ page }: Phone, text: string, editor = 0) =>
  page.locator('[contenteditable=true]').filter({ visible: true }).nth(editor).fill(text)

export async function select(phone: Phone, field: string, option: string) {
  await phone.tap(field)
  await phone.page.getByRole('option', { name: option }).first().click()
}

/** Takes the time that the wheels open on. */
export async function pickNow(phone: Phone, field: string) {
  await phone.tap(field)
  await phone.tap('确定')
  await phone.seesNo('选择时间')
}
