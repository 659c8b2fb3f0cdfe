/*
 * Checks the bar of tabs and the tiles of the home page at the moments when they could jump or
 * fail: before the app's script has run, offline, and on the way back out of the app.
 * `startSlowly` reloads a page and holds its script, so that places measured before the reload can
 * be compared with those of the launch screen. What that screen shows depends on what the browser
 * has stored, so the journeys wait for the stored user before they reload.
 */
import { expect, vi } from 'vitest'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { PATIENCE, type Phone } from '../phone.ts'
import { isOnTab } from '../steps.ts'

/**
 * The tabs must match in number and order before any is tapped. They are then tapped from last to
 * first, because the first is the one already open: 我的, 工作台, 主页 makes each tap a real change.
 */
async function walkThrough(phone: Phone, tabs: string[]) {
  const bar = phone.page.getByRole('tablist', { name: '主导航' }).getByRole('tab')
  await vi.waitFor(async () => {
    expect((await bar.allInnerTexts()).map((text) => text.trim())).toEqual(tabs)
  }, PATIENCE)
  for (const tab of tabs.toReversed()) {
    await phone.tap(tab)
    await isOnTab(phone, tab)
  }
}

/** Reloads the page, but holds the app's script back until the returned function is called. */
async function startSlowly({ page }: Phone) {
  // The promise runs its function at once, so `letCome` is the real release by the time it is
  // returned. Once released, later loads of the script pass without delay.
  let letCome = () => {}
  const held = new Promise<void>((resolve) => (letCome = resolve))
  await page.route(/assets\/index-.*\.js/, (route) => held.then(() => route.continue()))
  // Waiting for the load event would never end, as the held script keeps it from firing.
  await page.reload({ waitUntil: 'commit' })
  await page.locator('.launch-tabs').waitFor()
  return letCome
}

journey('the app opens for everybody, with three tabs', async ({ phone }) => {
  await phone.open()
  await walkThrough(phone, ['主页', '工作台', '我的'])
})

journey('who was signed in comes back to all tabs, and hears of news', async ({ phone, school }) => {
  await comeBackAs(phone, 'teacher', '/pages/index/index')
  await walkThrough(phone, ['主页', '微课', '工作台', '通讯录', '我的'])
  const codes = school.school.members
    .filter(({ nick }) => nick === 'teacher')
    .map(({ uniquecode }) => uniquecode)
  // Repeated, as the socket connects a moment after the page is shown.
  await vi.waitFor(async () => {
    school.live.tell(codes, 'server', { type: 'Notice', toast: '放学了' })
    expect(await phone.page.getByText('放学了').count()).toBe(1)
  }, PATIENCE)
})

journey(
  'the tabs stand in their places before the app has come, and a tapped one opens with it',
  async ({ phone, anotherPhone }) => {
    // Two phones cover both bars: the guest's with fewer tabs and the member's with all of them.
    const member = await anotherPhone()
    await comeBackAs(member, 'teacher', '/pages/index/index')
    await member.page.waitForFunction(() =>
      localStorage.getItem('lifeData.vuex_user')?.includes('"tabshow":1'),
    )
    await phone.open()
    for (const person of [phone, member]) {
      const { page } = person
      // Gives the label and the rounded corners of text and icon for each tab. Both bars are read
      // alike, which needs the text to be the last child of a tab and an image inside it.
      const placesIn = (bar: string) =>
        page.locator(`${bar} > :visible`).evaluateAll((tabs) =>
          tabs.map((tab) => {
            const range = document.createRange()
            range.selectNode(tab.lastChild!)
            const [text, icon] = [range, tab.querySelector('img')!].map((part) =>
              part.getBoundingClientRect(),
            )
            return [tab.textContent?.trim(), ...[text.x, text.y, icon.x, icon.y].map(Math.round)]
          }),
        )
      await page.getByRole('tab').first().waitFor()
      const places = await placesIn('[aria-label=主导航]')
      const letCome = await startSlowly(person)
      expect(await placesIn('.launch-tabs')).toEqual(places)
      // The role tells the two bars apart: before the app has come the tab is a button, afterwards
      // a tab that can be selected.
      await page.getByRole('button', { name: '我的' }).click()
      letCome()
      await page.getByRole('tab', { name: '我的', selected: true }).waitFor()
    }
  },
)

journey(
  'a member sees the tiles in their places before the app has come, and a tapped one opens with it',
  async ({ phone, anotherPhone }) => {
    const head = await anotherPhone()
    await comeBackAs(phone, 'teacher', '/pages/index/index')
    // This account has no class, so the bar above the tiles is lower.
    await comeBackAs(head, 'admin', '/pages/index/index')
    for (const person of [phone, head]) {
      const { page } = person
      const places = () =>
        page.locator('.home-tiles > button > *').evaluateAll((pictures) =>
          pictures.map((picture) => {
            const { x, y, width, height } = picture.getBoundingClientRect()
            // Rounding to whole pixels forgives tiny differences between the two layouts. The text
            // of the parent button ties each picture to its tile.
            return [picture.parentElement?.textContent, ...[x, y, width, height].map(Math.round)]
          }),
        )
      await page.waitForFunction(() => localStorage.getItem('lifeData.vuex_user')?.includes('"launch":{'))
      const before = await places()
      const letCome = await startSlowly(person)
      expect(await places()).toEqual(before)
      // Both taps fall while the script is held. The later one counts, as the address awaited
      // below shows.
      await page.getByRole('button', { name: '翻转课堂' }).click()
      await page.getByRole('button', { name: '校务平台' }).click()
      letCome()
      await page.waitForURL(/smartCampus/)
    }
    // Signing out has to remove the stored launch data, or the next start would still show the
    // member's tiles.
    await phone.open('/pages_mine/selfMessage')
    await phone.tap('退出当前账号')
    await phone.tap('确定')
    await phone.page.waitForFunction(
      () => !localStorage.getItem('lifeData.vuex_user')?.includes('"launch":{'),
    )
  },
)

journey('a dead spot finds the other tabs in place, with their pictures', async ({ phone }) => {
  phone.expectTrouble(/ERR_INTERNET_DISCONNECTED/)
  await comeBackAs(phone, 'teacher', '/pages/index/index')
  // Waits until the other tabs and the icons have been loaded in the background.
  await phone.page.waitForFunction(() => {
    const names = performance.getEntriesByType('resource').map(({ name }) => name)
    // A built file has its name followed by a dash, as in '/mine-', so this finds the two tabs'
    // own files and the icons among the loaded resources.
    return ['workbench', 'mine', 'iconfont'].every((part) => names.some((name) => name.includes(`/${part}-`)))
  })
  await phone.page.context().setOffline(true)
  await phone.tap('工作台')
  // The drawn path shows that the icon itself is there, not just its button.
  await phone.page.getByRole('button', { name: '签到打卡' }).locator('path').waitFor()
  await phone.tap('我的')
  await phone.sees('我的服务')
})

journey(
  "the browser's back button answers a question with no before it leaves the app",
  async ({ phone }) => {
    // Puts an entry before the app into the history, so that the second step back has somewhere to
    // go.
    await phone.page.goto('about:blank')
    await phone.open('/pages/mine/mine')
    await phone.tap('Torvane')
    await phone.sees('确定重启')
    await phone.page.goBack()
    await phone.seesNo('确定重启')
    await isOnTab(phone, '我的')
    await phone.page.goBack()
    expect(phone.page.url()).toBe('about:blank')
  },
)
