import { PASSWORD } from '../../service/seed/index.ts'
import type { Phone } from './phone.ts'

/**
 * Opens the app for the first time, signs in with an account of the demo school, and waits for the home page. Parents
 * get the parents' edition.
 */
export async function signIn(phone: Phone, account: string) {
  if (account.startsWith('par')) phone.edition = 'parents'
  await phone.open('/pages/login/login')
  if (account.startsWith('bureau')) await phone.tap('教体版')
  await fillSignIn(phone, account)
  await phone.page.getByRole('tab', { name: '主页', selected: true }).waitFor()
}

/** Fills in and submits the sign-in page, which has to be open. */
export async function fillSignIn(phone: Phone, account: string) {
  await phone.tap('我已阅读并同意')
  await phone.type('账号或手机号', account)
  await phone.type('请输入密码', PASSWORD)
  await phone.tap('登录')
}
