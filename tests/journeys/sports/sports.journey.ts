/*
 * Runs heart-rate tests in the app against simulated Bluetooth devices, which the journeys steer
 * through the page's `devices` object: the strap goes out of reach, the radio goes off, the pulse
 * changes. `bringDevices` has to come first, as the helpers call that object inside the page.
 * Pairing takes two steps, `findStrap` and then `connectStrap`. After that the clock is the
 * witness: it has to stand while the strap is gone, and go on once it is back. The last journey
 * needs no strap and binds an Apple account instead.
 */
import { expect } from 'vitest'
import { bringDevices } from '../bluetooth/devices.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import type { Phone } from '../phone.ts'
import { bringPlugin } from '../plugin.ts'
import { answerDialog } from '../steps.ts'

const STRAP = 'CL831-0042'
/**
 * The `localStorage` key whose content the first journey copies from the student's edition into
 * the parents'.
 */
const RECORDS = 'lifeData.vuex_evaluatedata'

const chooser = (phone: Phone) => phone.page.getByRole('dialog', { name: '选择模拟设备' })
/**
 * The callback runs in the page and can't see this module's constants, so the name goes along as
 * an argument.
 */
const takeAway = (phone: Phone) => phone.page.evaluate((name) => devices.takeAway(name), STRAP)
const bringBack = (phone: Phone) => phone.page.evaluate((name) => devices.bringBack(name), STRAP)
const clockOf = (phone: Phone) => phone.page.getByRole('timer')

/**
 * Needs a page that shows 未绑定. Ends with the strap listed but not yet connected, on the button
 * that `connectStrap` taps.
 */
async function findStrap(phone: Phone) {
  await phone.tap('未绑定')
  await phone.tap('搜索绑定')
  await chooser(phone).getByText(STRAP).click()
  await phone.page.getByRole('button', { name: /MAC地址为空/ }).waitFor()
}

/**
 * Taps the entry that `findStrap` has left. The search has to end before the connection counts,
 * and only a visible mark will do, so a hidden one elsewhere in the document can't satisfy the
 * wait.
 */
async function connectStrap(phone: Phone) {
  await phone.page.getByRole('button', { name: /MAC地址为空/ }).click()
  await phone.seesNo('停止搜索')
  await phone.page.locator('.connected').filter({ visible: true }).waitFor()
}

/**
 * Sets a range of 100 to 150 and a duration of 1, which the clock then shows as `/1:00`. The pulse
 * of 120 used by the journeys lies inside that range, one of 80 below it.
 */
async function typeTargets(phone: Phone) {
  await phone.type('最低值', '100')
  await phone.type('最高值', '150')
  await phone.type('请输入时长', '1')
  await phone.tap('确定')
}

/** Simulates a restart of the browser, after which it has forgotten its Bluetooth devices and gives them new ids. */
async function restartBrowser({ page }: Phone) {
  // `sessionStorage` survives a reload, so without this line the page would come back with the
  // session it had.
  await page.evaluate(() => sessionStorage.removeItem('simulated-bluetooth-session'))
  await page.reload()
}

/**
 * Reads the clock once, then waits for a timer that no longer contains that reading. If the clock
 * stands still, the wait times out and the journey fails.
 */
async function seesClockGoOn(phone: Phone) {
  await clockOf(phone)
    .filter({ hasNotText: await clockOf(phone).innerText() })
    .waitFor()
}

/**
 * Polls the first canvas until it holds one strong green pixel. The data has four bytes a pixel,
 * so `at % 4 === 0` picks the red one, with green at `at + 1` and opacity at `at + 3`. Red 30,
 * green 200, opacity 255 passes; an empty pixel, all zeros, fails on green. While there is no
 * canvas the result is undefined, and the polling goes on.
 */
async function seesGreenBars(phone: Phone) {
  await phone.page.waitForFunction(() => {
    const canvas = document.querySelector('canvas')
    const pixels = canvas?.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height).data
    return pixels?.some((red, at) => at % 4 === 0 && red < 60 && pixels[at + 1] > 190 && pixels[at + 3] > 200)
  })
}

journey('a student runs a test whose strap slips off twice, and reads the report', async ({ phone }) => {
  await bringDevices(phone)
  await comeBackAs(phone, 'student', '/pages/mine/mine')
  await phone.tap('Orlin运动')
  await phone.sees('暂无数据')
  await phone.tap('开始训练')
  await phone.sees('等待评估...')
  await phone.tap('未设置心率和时长')
  await phone.type('最低值', '107')
  // The draft has to be in storage before the reload, or there would be nothing to restore.
  await phone.page.waitForFunction(() => JSON.stringify(localStorage).includes('107'))
  await phone.page.reload()
  await phone.tap('未设置心率和时长')
  await phone.sees('已恢复上次未提交的内容')
  await phone.back()
  await phone.seesNo('设置目标')
  await phone.tap('未选择心率设备')
  await findStrap(phone)
  await connectStrap(phone)
  await phone.page.evaluate(() => devices.setPulse(120))
  await phone.back()
  await phone.sees('电量86%')

  await phone.tap('开始训练')
  // So far only the lowest value has been typed, so the start is refused twice: first for the
  // missing highest value, then for the missing duration.
  await phone.sees('未设置最高心率')
  await phone.tap('确定')
  await phone.sees('达标时长不能为空')
  await typeTargets(phone)
  // Matches from 00:03 to 00:59, so 00:02 is still too early. The clock has to have ticked a few
  // times, not just appeared.
  await phone.sees(/00:(0[3-9]|[1-5]\d)\/1:00/)
  await phone.back()
  await phone.sees('请点击结束按钮返回!')

  for (let drop = 0; drop < 2; drop++) {
    await takeAway(phone)
    await phone.tap('重连继续训练')
    await phone.sees('有设备中断连接')
    const stoppedAt = await clockOf(phone).innerText()
    // The clock counts whole seconds, so the wait has to be longer than one of them before an
    // unchanged reading proves that it stands.
    await phone.outlast(1100)
    expect(await clockOf(phone).innerText()).toBe(stoppedAt)
    // Nothing is tapped after the strap returns: the test has to go on by itself.
    await bringBack(phone)
    await seesClockGoOn(phone)
  }

  // An init script runs before the page's own scripts, so the app already finds the radio off when
  // it starts. It stays registered for this page, so the later reloads run it again.
  await phone.page.addInitScript(() => devices.switchRadio(false))
  await phone.page.reload()
  await phone.sees('重连继续训练')
  await phone.outlast(1000)
  await phone.page.evaluate(() => devices.switchRadio(true))
  await seesClockGoOn(phone)

  // Starts listening before the pulse falls to 80, below the lower limit of 100. Otherwise the
  // sound could be fetched before anyone waits for it.
  const alert = phone.page.waitForResponse(/lowHeart\.mp3/)
  await phone.page.evaluate(() => devices.setPulse(80))
  expect((await alert).headers()['content-type']).toBe('audio/mpeg')

  await phone.tap('暂停(长按重新)训练')
  await phone.tap('恢复训练')

  // Offline, a test can't be restarted, but the running one continues and is saved.
  phone.expectTrouble(/ERR_INTERNET_DISCONNECTED/)
  await phone.page.context().setOffline(true)
  await phone.sees('网络连接不可用')
  await phone.longPress('暂停(长按重新)训练')
  await phone.sees('重新评测吗？')
  await phone.tap('确定')
  await phone.sees('请检查网络状态!')
  await seesClockGoOn(phone)
  await phone.tap('防误触')
  await phone.sees('长按关闭')
  await phone.longPress('长按关闭')
  await phone.tap('结束训练')
  await phone.sees('是否结束评估？')
  await phone.tap('确定')
  await phone.sees('已经是最后一条数据了')
  await phone.page.context().setOffline(false)
  await phone.tap('未达标')
  await phone.sees('100~150次/分钟')
  await seesGreenBars(phone)
  // After the reload nothing is left in the page's memory, so the report and its bars have to be
  // drawn from stored data.
  await phone.page.reload()
  await phone.sees(/^\d+%$/)
  await seesGreenBars(phone)

  // Here, the parents' edition has another origin and so its own storage: copies the records into it.
  const records = await phone.page.evaluate((key) => localStorage.getItem(key) ?? '', RECORDS)
  await comeBackAs(phone, 'parent', '/pages_mine/vantor/index')
  await phone.sees('暂无数据')
  await phone.page.evaluate(([key, text]) => localStorage.setItem(key, text), [RECORDS, records])
  // The reload makes the page read the copied records afresh. They are the student's, so the
  // parent still has to see an empty list.
  await phone.page.reload()
  await phone.sees('暂无数据')
})

// With `getDevices` removed, the three reconnections after a restart each go through the chooser:
// from the running test, from the device page's search, and from its connect button. The fourth
// restart ends the test without reconnecting.
journey(
  'on a small phone a test goes on after Bluetooth was off, and after the browser was closed',
  async ({ phone }) => {
    const { page } = phone
    await bringDevices(phone)
    // Most browsers lack `getDevices`, and forget their devices when the page closes.
    await page.addInitScript(() => Reflect.set(Reflect.get(navigator, 'bluetooth'), 'getDevices', undefined))
    await page.setViewportSize({ width: 320, height: 568 })
    await comeBackAs(phone, 'student', '/pages_mine/vantor/test2')
    await phone.tap('请先选择心率设备')
    await findStrap(phone)
    await connectStrap(phone)
    await page.evaluate(() => devices.setPulse(120))
    await phone.back()
    await phone.tap('未设置心率和时长')
    await typeTargets(phone)
    await phone.seesNo('设置目标')
    await phone.doubleTap(page.getByRole('button', { name: '开始训练' }))
    await phone.sees(/00:(0[3-9]|[1-5]\d)\/1:00/)
    // Tests a point 4 pixels inside the zone's top left corner. If something covers it, another
    // element is found there; if it lies outside the small screen, `elementFromPoint` gives null.
    // Both make the result false.
    const isZoneInSight = await page.locator('.zone').evaluate((zone) => {
      const { left, top } = zone.getBoundingClientRect()
      return zone.contains(document.elementFromPoint(left + 4, top + 4))
    })
    expect(isZoneInSight).toBe(true)

    // Here the page stays open, so the strap has to come back without the chooser.
    await page.evaluate(() => devices.switchRadio(false))
    await phone.sees('连接中断')
    await page.evaluate(() => devices.switchRadio(true))
    await phone.sees('电量86%')
    await seesClockGoOn(phone)

    await takeAway(phone)
    await phone.sees('连接中断')
    const stoppedAt = await clockOf(phone).innerText()
    await restartBrowser(phone)
    await phone.tap('重连继续训练')
    // Cancelling the chooser has to leave the test interrupted, with the clock at the reading it
    // had before the restart.
    await chooser(phone).getByText('取消').click()
    await phone.sees('有设备中断连接')
    expect(await clockOf(phone).innerText()).toBe(stoppedAt)
    await bringBack(phone)
    await phone.tap('重连继续训练')
    await chooser(phone).getByText(STRAP).click()
    await phone.sees('电量86%')
    await seesClockGoOn(phone)

    await restartBrowser(phone)
    await phone.tap(STRAP)
    await phone.tap('更多')
    await phone.tap('搜索绑定')
    await chooser(phone).getByText(STRAP).click()
    await connectStrap(phone)
    await phone.back()
    await phone.sees('电量86%')
    await seesClockGoOn(phone)

    await takeAway(phone)
    await phone.tap('结束训练')
    await phone.sees(/^是否结束评估？$/)
    await phone.tap('确定')
    await clockOf(phone).waitFor({ state: 'hidden' })
    await phone.open('/pages_mine/vantor/index')
    await phone.sees('运动时长:')
    await phone.tap('开始训练')
    await phone.sees('等待评估...')

    await restartBrowser(phone)
    await phone.tap('去连接')
    await phone.tap('点击连接')
    await chooser(phone).getByText(STRAP).click()
    await phone.sees('86%')
    await phone.back()
    // With a pulse of 0 the test gathers no heart-rate data, so ending it brings up a message,
    // from which it is started anew with a pulse of 120.
    await page.evaluate(() => devices.setPulse(0))
    await phone.tap('开始训练')
    await phone.tap('结束训练')
    await phone.tap('确定')
    await phone.sees('没有心率原始数据')
    await page.evaluate(() => devices.setPulse(120))
    await phone.tap('重新训练')
    await answerDialog(phone, '重新评测吗？')
    // The anchors demand the elapsed time alone, without a target such as `/1:00` behind it, as no
    // targets were typed for this test.
    await phone.sees(/^00:0[2-9]$/)

    // Without its search bar, the list below can't open, so there is no page to go back to.
    const search = /qor-search-bar/
    phone.expectTrouble(/qor-search-bar|ERR_FAILED/)
    // The promise runs its callback at once, so `cutLine` is already the real release when the
    // route is set. Until it is called, requests for the search bar hang and the list keeps
    // loading; after that they fail. `unroute` below lets the next attempt through.
    let cutLine = () => {}
    const isCut = new Promise<void>((resolve) => (cutLine = resolve))
    await page.route(search, (route) => isCut.then(() => route.abort()))
    // What the page offers while the list loads is what counts here, so the steps mustn't wait until that has ended.
    await page.removeLocatorHandler(phone.turning)
    await restartBrowser(phone)
    await phone.sees('放弃训练')
    await phone.tap('结束训练')
    await phone.tap('确定')
    await phone.seesNo('放弃训练')
    cutLine()
    await phone.sees(/训练已保存/)
    await phone.seesNo('重连继续训练')
    await page.unroute(search)
    await phone.tap('结束训练')
    await phone.sees('已经是最后一条数据了')
    // One record comes from the test ended while the strap was away, the other from the one saved
    // after the restart. The run without a pulse was started anew and leaves none.
    expect(await page.getByText('运动时长:').filter({ visible: true }).count()).toBe(2)
  },
)

journey('Bluetooth is switched on late, and a strap unbound out of reach stays away', async ({ phone }) => {
  await bringDevices(phone)
  await phone.page.addInitScript(() => addEventListener('DOMContentLoaded', () => devices.switchRadio(false)))
  await comeBackAs(phone, 'student', '/pages_mine/vantor/deviceother')
  await phone.sees('蓝牙未开启，请前往设置开启')
  await phone.page.evaluate(() => devices.switchRadio(true))
  await phone.seesNo('蓝牙未开启')
  await findStrap(phone)
  await phone.tap('二维码')
  await phone.page.locator('img[src$="device-code.png"]').waitFor()
  await phone.back()
  await connectStrap(phone)
  await phone.tap('自动连接')
  await phone.sees('开启心率自动连接吗')
  await phone.tap('确定')
  await phone.page.getByRole('switch', { checked: true }).waitFor()

  await takeAway(phone)
  await phone.sees('连接中断')
  await phone.outlast(3100)
  await phone.tap('更多')
  await phone.tap('移除绑定')
  await phone.sees('确认解绑心率吗？')
  await phone.tap('确定')
  await phone.sees('未绑定')
  await bringBack(phone)
  // Automatic connection was switched on above. The wait gives a reconnection that is still
  // pending time to bring the strap back, which it mustn't.
  await phone.outlast(3500)
  await phone.sees('未绑定')
})

// The plugin's answer is fixed to the user `apple-7`. The last check reads the service's own
// state, so the id has to have got there through the app, not just onto the screen.
journey('an Apple account is bound', async ({ phone, school }) => {
  await bringPlugin(phone, 'SignInWithApple', { authorize: { response: { user: 'apple-7' } } })
  await comeBackAs(phone, 'office', '/pages_mine/apple')
  await phone.tap('绑定苹果账号')
  await phone.sees('重新绑定苹果账号')
  expect(school.school.apple.has('apple-7')).toBe(true)
})
