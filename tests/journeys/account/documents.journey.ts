import { expect } from 'vitest'
import { journey } from '../journey.ts'

const DOCUMENT = '/pages_mine/agreement'

journey('a linked document opens in the app only if it is the school’s own', async ({ phone }) => {
  const { page } = phone
  const own = `${await phone.address()}agreement/oaapp2.html`
  await phone.open(`${DOCUMENT}?web=${encodeURIComponent(own)}`)
  await page.frameLocator('iframe').getByText('隐私政策').first().waitFor()

  const foreign = `${await phone.address()}login`.replace('127.0.0.1', 'localhost')
  await phone.open(`${DOCUMENT}?web=${encodeURIComponent(foreign)}`)
  await phone.sees(foreign)
  await page.reload()
  await phone.sees(foreign)
  expect(await page.locator('iframe').count()).toBe(0)
  const [opened] = await Promise.all([page.context().waitForEvent('page'), phone.tap('在浏览器中打开')])
  await opened.waitForURL(foreign)
})
