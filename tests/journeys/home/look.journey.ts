import type { Locator } from 'playwright-core'
import { expect } from 'vitest'
import { journey } from '../journey.ts'
import { signIn } from '../sign-in.ts'

const SMALL_PHONE = { width: 320, height: 568 }
const LONG_NAME = '青禾市第一实验学校教育集团滨江新区分校小学部'

async function boxOf(target: Locator) {
  const box = await target.boundingBox()
  if (!box) throw new Error(`${target} is not shown`)
  return box
}

journey(
  'on a small phone nothing is hidden or too small, and the look survives other screens',
  async ({ phone, school }) => {
    const { page } = phone
    const button = (name: string | RegExp) => page.getByRole('button', { name })
    for (const unit of school.school.schools) unit.name = LONG_NAME
    await page.setViewportSize(SMALL_PHONE)

    await phone.open('/pages/login/login')
    const consent = await boxOf(page.getByRole('checkbox'))
    expect(consent.y + consent.height).toBeLessThanOrEqual(SMALL_PHONE.height)
    expect((await boxOf(button('教体版'))).height).toBeGreaterThanOrEqual(44)

    await signIn(phone, 'teacher')
    const name = await boxOf(page.getByRole('heading', { name: LONG_NAME }))
    expect(name.x + name.width).toBeLessThanOrEqual((await boxOf(button('扫一扫'))).x)
    expect((await boxOf(page.locator('.tools .chip', { hasText: '班' }))).height).toBeGreaterThanOrEqual(44)

    // The message centre brings Vant's base style along.
    const font = () => page.evaluate(() => getComputedStyle(document.body).fontFamily)
    const before = await font()
    await phone.tap('消息通知')
    await phone.sees('请假待审批')
    expect(await font()).toBe(before)
    await page.keyboard.press('Tab')
    expect(
      await page.locator('button:focus').evaluate((focused) => getComputedStyle(focused).outlineStyle),
    ).toBe('solid')
  },
)
