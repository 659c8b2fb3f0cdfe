import type { Scene } from '../journey.ts'
import { tapOn, type Phone } from '../phone.ts'
import { signIn } from '../sign-in.ts'
import { answerDialog } from '../steps.ts'

/** Signs in, and opens a page about leave after the contacts have been loaded. */
export async function openAs(phone: Phone, account: string, page: string) {
  // Without a time limit, as the parents' edition may have to be built first.
  await Promise.all([phone.page.waitForResponse(/Chat\/getMsgList/, { timeout: 0 }), signIn(phone, account)])
  await phone.open(`/pages_index/leave/${page}`)
  await phone.page.getByRole('tab', { name: '主页' }).waitFor({ state: 'hidden' })
}

export async function another({ anotherPhone }: Scene, account: string, page: string): Promise<Phone> {
  const phone = await anotherPhone()
  await openAs(phone, account, page)
  return phone
}

/** The card of the leave with that reason. */
export const card = ({ page }: Phone, reason: string) =>
  page.locator('.qor-card:visible', { hasText: `请假原因:${reason}` })

export const tapIn = (phone: Phone, reason: string, name: string) =>
  tapOn(card(phone, reason).getByRole('button', { name }))

/** Taps a button on a card, and confirms the question. */
export async function act(phone: Phone, reason: string, name: string, question: string) {
  await tapIn(phone, reason, name)
  await answerDialog(phone, question)
}

export const field = ({ page }: Phone, label: string) =>
  page.locator('.item:visible', { has: page.locator('.label', { hasText: label }) })

export async function select(phone: Phone, label: string, option: string) {
  await field(phone, label).getByRole('combobox').click()
  await phone.page.getByRole('option', { name: option, exact: true }).click()
}

/** Opens the wheels of a field, selects these values, and confirms. */
export async function turnWheels(phone: Phone, label: string, ...lines: string[]) {
  await field(phone, label).getByRole('button').first().click()
  const wheels = phone.page.getByRole('dialog').filter({ has: phone.page.locator('.van-picker') })
  for (const line of lines) {
    await wheels.getByText(line, { exact: true }).click()
    await wheels.locator('.van-picker-column__item--selected', { hasText: line }).waitFor()
  }
  await wheels.getByRole('button', { name: '确定' }).click()
  await wheels.waitFor({ state: 'hidden' })
}

/** Fills in the form for a leave of one day, starting now. */
export async function fillLeave(phone: Phone, type: string, reason: string) {
  await select(phone, '请假类型', type)
  await turnWheels(phone, '开始时间')
  await turnWheels(phone, '请假时长', '1天')
  await phone.type('请输入请假原因', reason)
}

export async function submit(phone: Phone, button = '提交') {
  await phone.tap(button)
  await answerDialog(phone, '确认提交')
}

/** Runs a step whose request fails, and checks that the app says so. */
export async function withoutNetwork(phone: Phone, request: RegExp, step: () => Promise<void>) {
  phone.expectTrouble(request)
  await phone.page.route(request, (route) => route.abort(), { times: 1 })
  await step()
  await phone.sees('请检查网络是否正常')
}
