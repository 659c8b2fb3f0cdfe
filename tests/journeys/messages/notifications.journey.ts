import { expect } from 'vitest'
import { named } from '../../../service/core/index.ts'
import { say } from '../chat/steps.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import type { Phone } from '../phone.ts'
import { leaveApp, returnToApp } from '../plugin.ts'
import { card, chooseInMenu } from '../steps.ts'

/** Replaces the browser's notifications, so that `tapNotification` can find them by their text. */
async function showNotifications({ page }: Phone) {
  // Runs before the page's own scripts on every load, so the app finds this class instead of the
  // real one. The map starts empty after each load, and a second notification with the same text
  // replaces the first.
  await page.addInitScript(`window.shown = new Map()
  window.Notification = class extends EventTarget {
    static permission = 'granted'
    static requestPermission = async () => 'granted'
    constructor(title, { body } = {}) { super(); shown.set(body, this) }
    close() {}
  }`)
}

async function tapNotification(phone: Phone, text: string) {
  // The text is handed over as an argument because the function runs in the browser and can't see
  // variables of the test.
  await phone.page.waitForFunction((text) => Reflect.get(window, 'shown').has(text), text)
  await returnToApp(phone)
  await phone.page.evaluate(
    (text) => Reflect.get(window, 'shown').get(text).dispatchEvent(new Event('click')),
    text,
  )
}

journey('what a notification opens is on top', async ({ phone, anotherPhone, school }) => {
  const { uniquecode: id, name: username } = named(school.school, 'teacher')
  const office = await anotherPhone()
  await comeBackAs(office, 'office', `/pages_index/message/chat?${new URLSearchParams({ id, username })}`)
  await showNotifications(phone)
  await comeBackAs(phone, 'teacher', '/pages_work/repair/repair')
  const isTold = async (text: string) => {
    // The app is left before the message is sent, so that the message arrives while nobody is
    // looking at it.
    await leaveApp(phone)
    await say(office, text)
    await tapNotification(phone, text)
    await phone.sees(text)
  }

  await chooseInMenu(phone, '图书馆', '撤销')
  const question = phone.page.getByRole('alertdialog')
  await question.waitFor()
  await isTold('明天八点集合')
  await question.waitFor({ state: 'detached' })
  await say(phone, '收到')
  await office.sees('收到')
  await phone.back()
  await card(phone, '图书馆').waitFor()
  // The question was closed by the notification and not answered, so the report must still exist.
  expect(school.school.repair.reports.some(({ location }) => location.includes('图书馆'))).toBe(true)

  await phone.tap('维修完')
  await phone.page.getByRole('button', { name: '评价' }).first().click()
  const panel = phone.page.getByRole('dialog')
  await panel.getByRole('radio').nth(2).click()
  await isTold('带身份证')
  await panel.waitFor({ state: 'hidden' })
  await phone.back()
  // Going back from the chat brings the panel up again with the chosen rating still in it.
  await panel.getByRole('radio', { checked: true }).waitFor()
})
