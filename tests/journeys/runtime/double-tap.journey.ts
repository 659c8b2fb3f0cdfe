import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import type { Phone } from '../phone.ts'

/** In ms. How long after the first tap's effect the second one follows. */
const SECOND_TAP = 400

const button = ({ page }: Phone, name: string | RegExp) =>
  page.getByRole('button', { name }).and(page.locator(':not([inert] *)')).first()

async function tapTwice(phone: Phone, name: string | RegExp, effect: () => Promise<unknown>) {
  const { page } = phone
  await button(phone, name).click({ trial: true })
  const { x, y, width, height } = (await button(phone, name).boundingBox())!
  const tap = () => page.touchscreen.tap(x + width / 2, y + height / 2)
  await tap()
  await effect()
  // The app's clock stands still, as the second tap would come too late on a busy machine.
  await page.clock.runFor(SECOND_TAP)
  await tap()
  await page.clock.runFor(SECOND_TAP)
}

journey('a second quick tap decides nothing about what has just appeared', async ({ phone }) => {
  const { page } = phone
  await page.clock.install()
  await comeBackAs(phone, 'teacher', '/pages_teach/classes/index')
  await phone.sees('申请人数')
  await page.clock.pauseAt(Date.now() + 60_000)
  await tapTwice(phone, /申请人数/, () => phone.sees('周志明'))
  await tapTwice(phone, '通过', () => phone.seesNo('周志明'))
  await button(phone, '拒绝').tap()
  await phone.sees('拒绝唐可心加入吗？')
})

journey('titles open one after another, however quickly they are tapped', async ({ phone }) => {
  const { page } = phone
  await page.clock.install()
  await comeBackAs(phone, 'parent', '/pages_study/outclass/outclass')
  await phone.tap('传统节日')
  await phone.tap('清明')
  await phone.sees('清明的由来')
  await page.clock.pauseAt(Date.now() + 60_000)
  await button(phone, '冬至').tap()
  await phone.seesNo('清明的由来')
  await button(phone, '清明').tap()
  await phone.sees('清明的由来')
})
