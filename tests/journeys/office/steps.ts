import type { Phone } from '../phone.ts'

export async function select(phone: Phone, field: string, option: string) {
  await phone.tap(field)
  await phone.page.getByRole('option', { name: option }).first().click()
}

/** Opens the wheels of a field and confirms the time they show. */
export async function pickNow(phone: Phone, field: string) {
  await phone.tap(field)
  await phone.tap('确定')
  await phone.seesNo('选择时间')
}

export async function pickNextYear(phone: Phone, field: string) {
  await phone.tap(field)
  await phone.tap(`${new Date().getFullYear() + 1}年`)
  await phone.tap('确定')
  await phone.seesNo('选择时间')
}
