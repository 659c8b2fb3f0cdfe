import type { Phone } from '../phone.ts'

export const HOME = '/pages_tool/pay/index'
export const CHILD = '陆子墨'

export const agree = ({ page }: Phone) => page.getByRole('button', { name: '确定', exact: true }).click()

/** The list's search bar has the title's placeholder too, so the list must be hidden. */
export async function openForm(phone: Phone) {
  await phone.tap('发布')
  await phone.seesNo('缴费记录')
}
