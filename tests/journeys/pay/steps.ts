import type { Phone } from '../phone.ts'

export const HOME = '/pages_tool/pay/index'
export const CHILD = '陆子墨'

export const agree = ({ page }: Phone) => page.getByRole('button', { name: '确定', exact: true }).click()

/**
 * Opens the form for a new fee. Waits until the list is hidden, as its search field has the same placeholder as the
 * title.
 */
export async function openForm(phone: Phone) {
  await phone.tap('发布')
  await phone.seesNo('缴费记录')
}
