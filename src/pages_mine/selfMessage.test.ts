/*
 * Checks which account rows appear, and in which order, by joining their titles into one text per
 * role and phone.
 */
import { expect, test, vi } from 'vitest'
import { accountRows } from './selfMessage'

const titles = (role: string, hasMessenger: boolean, hasApple = false) =>
  accountRows({ role, hasMessenger, hasApple })
    .map(({ title }) => title)
    .join()

test('the account pages follow the role and what the phone can do', () => {
  // The rows read this variable when they are filtered, so stubbing it after the import still
  // works.
  vi.stubEnv('VITE_COMPANY', '维尔默')
  const first = '个人照片,修改昵称,重置密码'
  const pupil = `${first},绑定推送码,绑定微信,注销账号`
  // A pupil gets the WeChat row without the app, but no Apple row even on a phone that supports
  // it.
  expect(titles('stu', false, true)).toBe(pupil)
  expect(titles('stu', true)).toBe(pupil)
  expect(titles('parent', true)).toBe(`${first},更换手机号,绑定推送码,绑定微信,注销账号`)
  expect(titles('parent', false)).toBe(`${first},更换手机号,绑定推送码,注销账号`)
  expect(titles('teach', true, true)).toBe(
    `${first},更换手机号,年级学科,绑定推送码,绑定微信,绑定苹果账号,注销账号`,
  )
  // Without a maker there is no official account to follow.
  vi.stubEnv('VITE_COMPANY', '')
  expect(titles('stu', true)).toBe(`${first},绑定微信,注销账号`)
})
