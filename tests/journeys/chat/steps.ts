import type { Locator } from 'playwright-core'
import { vi } from 'vitest'
import { named } from '../../../service/core/index.ts'
import type { SchoolService } from '../../../service/core/service.ts'
import { comeBackAs } from '../member.ts'
import { PATIENCE, type Phone } from '../phone.ts'

export const CONTACTS = '/pages/contact/index'
export const PHOTO = 'public/static/images/xiaoyuan.png'

export const nameOf = ({ school }: SchoolService, account: string) => named(school, account).name

/** The class of `student`, of which `teacher` is the head teacher. */
export function homeClass({ school }: SchoolService) {
  const [{ fromid }] = named(school, 'student').classes
  return school.classes.find((schoolClass) => schoolClass.fromid === fromid)!
}

export async function enterClass(phone: Phone, school: SchoolService, account: string) {
  await comeBackAs(phone, account, CONTACTS)
  await phone.tap(`进入${homeClass(school).username}`)
  await phone.sees('今天的作文写得很认真')
}

export async function say(phone: Phone, text: string) {
  await phone.type('输入消息', text)
  await phone.tap('发送')
}

/** Waits until the service has confirmed all messages of this phone. */
export async function confirmed(phone: Phone) {
  await phone.page.getByLabel('发送中').first().waitFor({ state: 'hidden' })
}

/** Presses on a message until its menu opens: while the list scrolls, it ignores presses. */
export async function openMenu(phone: Phone, message: string | Locator) {
  await vi.waitUntil(async () => {
    await phone.longPress(message)
    return phone.page.getByText('多选', { exact: true }).isVisible()
  }, PATIENCE)
}

export async function filterClass(phone: Phone, school: SchoolService, filter: string) {
  await phone.tap(homeClass(school).username)
  await phone.tap(filter)
  await phone.tap('确认')
}

export async function search(phone: Phone, text: string) {
  await phone.type('搜索值班,姓名,手机号或职务', text)
  await phone.page.keyboard.press('Enter')
}
