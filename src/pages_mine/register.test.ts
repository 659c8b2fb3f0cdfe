/*
 * Covers registration from the dictionary lookups up to the submitted form. The form tests mount
 * the page without its template, replace validation and `handBack`, and stub the service, so what
 * is handed back shows the outcome of `submit`.
 */
import { expect, it, vi } from 'vitest'
import { mountPage } from '@/common/page.fixture'
import '@/lib'
import { api } from '@/lib/api'
import { feedback } from '@/runtime/feedback'
import { $uStore } from '@/store'
import { stateLineOf } from './register'
import Register from './register.vue'
import { keptSubjects, subjectsOfGrades } from './teaching'

it.each([
  [{ status: '1', delete_time: 0 }, '申请已经通过，可正常登录'],
  [{ status: 0, delete_time: null }, '申请已被拒绝'],
  [{ status: -1 }, '申请正在审核中，请等待短信通知'],
  [{ status: -1, delete_time: 1700000000 }, undefined],
  [{ status: 2 }, undefined],
  [{}, undefined],
  ['', undefined],
])('reads the application %j', (application, msg) => {
  // A set `delete_time` hides the state, so the number counts as free even with status -1. Numeric
  // and text statuses give the same line.
  expect(stateLineOf(application)?.msg).toBe(msg)
})

it("offers the subjects of the grades' stages, and drops others once the dictionaries are there", () => {
  // This has to run before the store is filled: with no dictionaries loaded nothing can be ruled
  // out, and both subjects stay.
  expect(keptSubjects('2', '1,12')).toBe('1,12')
  const entries = (...pairs: [string, number][]) =>
    pairs.map(([value, stage]) => ({ value, text: value, stage }))
  $uStore('vuex_user.grade', entries(['2', 1], ['8', 2]))
  $uStore('vuex_user.subject', entries(['14', 1], ['1', 1], ['12', 2], ['1', 2]))
  const offered = (grades: string) => subjectsOfGrades(grades).map(({ value }) => value)
  // Grade 2 belongs to stage 1 and grade 8 to stage 2. Together they offer subject 1 once, though
  // both stages list it; the unknown grade 99 offers nothing.
  expect(['', '99', '2', '2,8'].map(offered)).toEqual([[], [], [1, 14], [1, 12, 14]])
  // Subject 12 is listed for stage 2 alone, so grade 2 loses it.
  expect(keptSubjects('2', '1,12')).toBe('1')
})

it.each([
  ['spring-26', undefined, 'spring-26'],
  ['', { pwd: 'given-1' }, 'given-1'],
])('hands back the password "%s", or the one that the service gave: %j', async (pwd, data, handed) => {
  const handBack = vi.fn()
  const methods = { validateForm: async () => ({}), handBack }
  const { page } = mountPage({ extends: Register, methods, render: () => null })
  const form = page as InstanceType<typeof Register>
  form.agree = true
  Object.assign(form.formData, { mobile: '13900002003', pwd })
  vi.spyOn(api, 'register').mockResolvedValue({ status: 200, data })
  await form.submit()
  expect(handBack).toHaveBeenCalledWith({ username: '13900002003', pwd: handed })
})

it('offers the sign-in if the account exists after a lost reply, as its number is refused', async () => {
  const handBack = vi.fn()
  const methods = { validateForm: async () => ({}), handBack }
  const { page } = mountPage({ extends: Register, methods, render: () => null })
  const form = page as InstanceType<typeof Register>
  form.agree = true
  Object.assign(form.formData, { mobile: '13900002003', pwd: 'spring-26' })
  vi.spyOn(feedback, 'modal').mockResolvedValue({ errMsg: '', confirm: true, cancel: false })
  const lookup = vi.spyOn(api, 'getMobileUser').mockResolvedValue({ status: 200, data: { status: 1 } })
  const refusal = { status: 400, msg: '该手机号已被使用' }
  vi.spyOn(api, 'register').mockResolvedValue(refusal)
  await form.submit()
  // A refusal without a lost reply before it is an ordinary one, and the account isn't looked up.
  expect(lookup).not.toHaveBeenCalled()
  // The queued answers are used up in order: the first of the next two submissions loses its
  // reply, the second is refused.
  vi.mocked(api.register).mockResolvedValueOnce({ isLost: true }).mockResolvedValueOnce(refusal)
  await form.submit()
  await form.submit()
  await vi.waitFor(() => expect(handBack).toHaveBeenCalledWith({ username: '13900002003', pwd: 'spring-26' }))
})
