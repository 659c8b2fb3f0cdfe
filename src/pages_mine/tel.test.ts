/*
 * Checks what the page concludes when the reply to a number change is lost and the next attempt is
 * refused. If the number is the same, a lookup can show that the change went through, and the
 * store then takes the new number.
 */
import { expect, it, vi } from 'vitest'
import { mountPage } from '@/common/page.fixture'
import '@/lib'
import { api } from '@/lib/api'
import { $uStore, state } from '@/store'
import Tel from './tel.vue'

const FORMER = '13900002001'

it.each([
  ['the same number', FORMER, ['13900002002', '13900002002'], '13900002002'],
  ['another number, as the first one may be stored', FORMER, ['13900002002', '13900002003'], FORMER],
  ['a first number, without a former one to look up', '', ['13900002002', '13900002002'], ''],
])('after a lost reply, a refusal of %s', async (_, former, [first = '', second = ''], stored) => {
  // The other user fields are kept, and the former number is what the page can look up later.
  $uStore('vuex_user', { ...state.vuex_user, token: 'T', userInfo: { mem_id: 12, mobile: former } })
  const { page } = mountPage({
    extends: Tel,
    methods: { validateForm: async () => ({}) },
    render: () => null,
  })
  const form = page as InstanceType<typeof Tel>
  // An empty answer means that no account has the number any more.
  const lookup = vi.spyOn(api, 'getMobileUser').mockResolvedValue({ status: 200, data: null })
  vi.spyOn(api, 'updateMobile')
    .mockResolvedValueOnce({ isLost: true })
    .mockResolvedValueOnce({ status: 400, msg: '该手机号已被使用' })
  for (const mobile of [first, second]) {
    form.formData.mobile = mobile
    await form.submit()
  }
  await vi.waitFor(() => expect(state.vuex_user.userInfo?.mobile).toBe(stored))
  expect(lookup).toHaveBeenCalledTimes(stored === second ? 1 : 0)
})
