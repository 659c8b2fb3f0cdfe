import { expect, vi } from 'vitest'
import { PASSWORD } from '../../service/seed/index.ts'
import { journey } from './journey.ts'
import type { Phone } from './phone.ts'

async function walkThrough(phone: Phone, tabs: string[]) {
  const bar = phone.page.getByRole('tab')
  await bar.first().waitFor()
  expect((await bar.allInnerTexts()).map((text) => text.trim())).toEqual(tabs)
  for (const tab of tabs.toReversed()) {
    await phone.tap(tab)
    await phone.page.getByRole('tab', { name: tab, selected: true }).waitFor()
  }
}

journey('the app opens for everybody, with three tabs', async ({ phone }) => {
  await phone.open()
  await walkThrough(phone, ['主页', '工作台', '我的'])
})

journey('who was signed in comes back to all tabs, and hears of news', async ({ phone, school }) => {
  await phone.open()
  const code = await phone.page.evaluate(async (pwd) => {
    const reply = await fetch(`/api/Unit.Member/pwdLogin?nick=teacher&pwd=${pwd}`)
    const { token, data: userInfo } = await reply.json()
    localStorage.setItem('lifeData.vuex_user', JSON.stringify({ token, userInfo, tabshow: 1 }))
    return userInfo.uniquecode
  }, PASSWORD)
  await phone.page.reload()
  await walkThrough(phone, ['主页', '微课', '工作台', '通讯录', '我的'])
  // The connection logs in a moment later.
  await vi.waitFor(async () => {
    school.live.tell([code], 'server', { type: 'Notice', toast: '放学了' })
    expect(await phone.page.getByText('放学了').count()).toBe(1)
  }, 8000)
})
