import { expect } from 'vitest'
import { postChat } from '../../../service/chat/messages.ts'
import { named } from '../../../service/core/index.ts'
import { enterClass, homeClass } from '../chat/steps.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import type { Phone } from '../phone.ts'

const SMALL = { width: 320, height: 568 }

const button = ({ page }: Phone, name: string | RegExp) =>
  page.getByRole('button', { name }).and(page.locator(':not([inert] *)')).first()

/** Stops the app's clock, as the second tap would come too late on a busy machine. */
async function stopClock({ page }: Phone) {
  await page.clock.pauseAt(Date.now() + 60_000)
}

/** Taps twice at the same place, whatever is there by then. */
async function tapTwice(phone: Phone, name: string | RegExp, { after = 400, effect = async () => {} } = {}) {
  const { page } = phone
  const target = button(phone, name)
  await target.scrollIntoViewIfNeeded()
  const { x, y, width, height } = (await target.boundingBox())!
  const tap = () => page.touchscreen.tap(x + width / 2, y + height / 2)
  await tap()
  await effect()
  await page.clock.runFor(after)
  await tap()
  await page.clock.runFor(1000)
}

journey('a second quick tap decides nothing about what has just appeared', async ({ phone }) => {
  await phone.page.clock.install()
  await comeBackAs(phone, 'teacher', '/pages_teach/classes/index')
  await phone.sees('申请人数')
  await stopClock(phone)
  await tapTwice(phone, /申请人数/, { effect: () => phone.sees('周志明') })
  await tapTwice(phone, '通过', { after: 300, effect: () => phone.seesNo('周志明') })
  await button(phone, '拒绝').tap()
  await phone.sees('拒绝唐可心加入吗？')
})

journey('a second quick tap in a chat hits nothing that has moved or opened', async ({ phone, school }) => {
  const { page } = phone
  const mine = { id: named(school.school, 'teacher').uniquecode, content: 'img[/static/images/xiaoyuan.png]' }
  const to = { id: homeClass(school).fromid, type: 'group' }
  postChat(school.school, school.live, named(school.school, 'teacher'), {
    mine: { ...mine, msg: 2, uuid: 'p' },
    to,
  })
  await page.clock.install()
  await enterClass(phone, school, 'teacher')
  await page.setViewportSize(SMALL)
  await stopClock(phone)
  await tapTwice(phone, '查看图片', { effect: () => page.getByLabel('图片预览').waitFor() })
  await page.getByLabel('图片预览').tap()
  await page.clock.runFor(1000)
  await page.getByLabel('图片预览').waitFor({ state: 'hidden' })
  await tapTwice(phone, '更多功能')
  expect(await page.getByPlaceholder('以通知发送').count()).toBe(0)
  await tapTwice(phone, '表情')
  expect(await page.getByLabel('输入消息').inputValue()).toBe('')
  await button(phone, '语音输入').tap()
  await tapTwice(phone, '点击 说话', { effect: () => phone.sees('点击 结束') })
  await tapTwice(phone, '点击 结束')
  await phone.sees('点击 说话')
})

journey('a second quick tap beside an open list changes nothing behind it', async ({ phone }) => {
  const { page } = phone
  await page.clock.install()
  await comeBackAs(phone, 'teacher', '/pages_tool/pay/add')
  await page.getByRole('combobox').first().click()
  await page.getByRole('option').first().waitFor()
  await stopClock(phone)
  await tapTwice(phone, '七年级1班')
  expect(await page.getByRole('option').count()).toBe(0)
  expect(await page.getByLabel('未选').count()).toBe(1)
})

journey('a second quick tap types nothing on the keyboard that has opened', async ({ phone }) => {
  const { page } = phone
  await page.setViewportSize(SMALL)
  await page.clock.install()
  await comeBackAs(phone, 'admin', '/pages_work/clock/locationDetail?act=add')
  await phone.sees('打卡范围')
  await stopClock(phone)
  await tapTwice(phone, /打卡范围/, { effect: () => button(phone, '删除').waitFor() })
  const typed = page.locator('.keyboard output')
  expect(await typed.count()).toBe(0)
  for (const key of [/^5$/, /^5$/]) await button(phone, key).tap()
  expect(await typed.textContent()).toBe('55')
})

journey('an emoji that is tapped twice is there twice', async ({ phone, school }) => {
  const { page } = phone
  await page.clock.install()
  await enterClass(phone, school, 'teacher')
  await phone.tap('表情')
  await stopClock(phone)
  await tapTwice(phone, '[微笑]', { after: 150 })
  expect(await page.getByLabel('输入消息').inputValue()).toBe('face[微笑]face[微笑]')
})

journey('who lets in one applicant after the other loses no tap', async ({ phone }) => {
  const { page } = phone
  await page.clock.install()
  await comeBackAs(phone, 'teacher', '/pages_teach/classes/index')
  await button(phone, /申请人数/).tap()
  await phone.sees('周志明')
  await stopClock(phone)
  const reply = async () => {
    await page.clock.runFor(300)
    await phone.seesNo('周志明')
  }
  await tapTwice(phone, '通过', { effect: reply })
  // Not the name: a toast may say that the student is in two classes, and stays while the clock stands still.
  await button(phone, '通过').waitFor({ state: 'hidden' })
})

journey('titles open one after another, however quickly they are tapped', async ({ phone }) => {
  await phone.page.clock.install()
  await comeBackAs(phone, 'parent', '/pages_study/outclass/outclass')
  await phone.tap('传统节日')
  await phone.tap('清明')
  await phone.sees('清明的由来')
  await stopClock(phone)
  await button(phone, '冬至').tap()
  await phone.seesNo('清明的由来')
  await button(phone, '清明').tap()
  await phone.sees('清明的由来')
})
