import { expect } from 'vitest'
import { journey } from '../journey.ts'
import type { Phone } from '../phone.ts'
import { isOnTab } from '../steps.ts'

/**
 * Simulates a deployment: until the next reload, the server has a new version, and a file of the running one is
 * missing.
 */
async function deployWithout({ page }: Phone, screen: RegExp) {
  let isOldVersion = true
  await page.route(screen, (route) => (isOldVersion ? route.fulfill({ status: 404 }) : route.continue()))
  await page.route(
    ({ pathname }) => pathname === '/',
    (route) => {
      if (!route.request().isNavigationRequest())
        return route.fulfill({ body: '<script type="module" src="./assets/index-next.js"></script>' })
      isOldVersion = false
      return route.continue()
    },
  )
}

journey('after a deployment a tap loads the new version and opens its screen', async ({ phone }) => {
  phone.expectTrouble(/404/)
  await phone.open()
  await deployWithout(phone, /assets\/mine-.*\.js/)
  await phone.tap('我的')
  await isOnTab(phone, '我的')
})

journey('a new version asks before it takes away what was typed', async ({ phone }) => {
  phone.expectTrouble(/404/)
  await phone.open('/pages/login/login')
  await deployWithout(phone, /assets\/password-.*\.js/)
  await phone.type('账号或手机号', 'teacher')
  await phone.tap('忘记密码')
  await phone.tap('稍后')
  expect(await phone.page.getByPlaceholder('账号或手机号').inputValue()).toBe('teacher')
  await phone.tap('忘记密码')
  // After the update, the app opens the page that was missing.
  await phone.tap('立即更新')
  await phone.page.waitForURL(/pages_mine\/password/)
})

journey("where the line loses one of the app's own files, another try is offered", async ({ phone }) => {
  const { page } = phone
  const file = /assets\/libraries-/
  phone.expectTrouble(/ERR_FAILED|ERR_INTERNET_DISCONNECTED/)
  await page.route(file, (route) => route.abort())
  await phone.open('/pages/login/login')
  await phone.tap('重试')
  await phone.sees('请检查网络是否正常')
  await page.unroute(file)
  // When the phone is online again, the app tries again by itself.
  await page.context().setOffline(true)
  await page.context().setOffline(false)
  await phone.sees('忘记密码')
})
