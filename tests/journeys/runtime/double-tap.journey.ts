import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import type { Phone } from '../phone.ts'

/** In ms. How long after the first tap's effect the second one follows. */
const SECOND_TAP = 450

async function tapTwice({ page }: Phone, name: string | RegExp, effect: () => Promise<unknown>) {
  const button = page.getByRole('button', { name }).filter({ visible: true }).first()
  await button.click({ trial: true })
  const { x, y, width, height } = (await button.boundingBox())!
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
  await phone.tap('拒绝')
  await phone.seesNo('唐可心')
})
