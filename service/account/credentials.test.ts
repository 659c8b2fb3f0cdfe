/*
 * Exercises the operations for passwords, phone numbers, platform bindings and registration
 * against a demo service whose clock starts at a fixed time. Most cases take two steps, as the app
 * would: `codeFor` requests a code for a number, and its result is spread into the form that
 * spends it. The checks then read the replies, sign in again or look at the member's record in
 * `demo.school`. Codes depend on the clock and on the number of guesses, so the order of the
 * requests within a test matters.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { useService } from '../core/testing.ts'

const demo = useService('2026-03-02 08:00')
const FREE = '13900005555'
const PASSWORDS = { pwd: 'spring-26', repwd: 'spring-26' }

// `sendCode` prints each code with `console.info`, which would otherwise fill the output of the
// tests.
beforeEach(() => void vi.spyOn(console, 'info').mockReturnValue())

const post = (operation: string, fields: object, account = '') =>
  demo.as(account).post(`/Unit.Member/${operation}`, fields)

/**
 * The reply holds just the key, so the code itself is read from the service's table, where it is
 * filed under the number. `fields` steers which check `sendSms` makes: `flag` for a registration,
 * `mem_id` for a change of number, neither for a forgotten password.
 */
async function codeFor(mobile: string, fields = {}, account = '') {
  const { key } = await post('sendSms', { mobile, ...fields }, account)
  return { mobile, verify_id: key, verify: demo.school.account.codes.get(mobile)?.code }
}

describe('a forgotten password', () => {
  it('is reset with a code, which outlasts a refusal and serves once', async () => {
    const before = demo.as('parent')
    const form = { ...(await codeFor(demo.member('parent').mobile)), ...PASSWORDS }
    expect((await post('smsResetpwd', { ...form, verify: '0' })).msg).toBe('验证码不正确')
    // The first password is long enough but has letters alone, the second has two kinds of
    // characters but is too short. Both are refused before the code is looked at, so the wrong
    // guess above stays the one failed try.
    for (const pwd of ['abcdefgh', 'a1'])
      expect((await post('smsResetpwd', { ...form, pwd, repwd: pwd })).msg).toContain('密码至少6位')
    expect((await post('smsResetpwd', form)).status).toBe(200)
    expect((await post('smsResetpwd', form)).msg).toContain('已失效')
    expect((await demo.signIn('parent')).msg).toBe('密码不正确')
    expect((await demo.signIn('parent', PASSWORDS)).status).toBe(200)
    // A reset spares no session, so the one from before it is refused as well.
    expect((await before.get('/Soft.Bug/index')).status).toBe('102')
  })

  it("is not reset with another number's code, a late one or after five guesses", async () => {
    const form = { ...(await codeFor(demo.member('parent').mobile)), ...PASSWORDS }
    const { mobile } = demo.member('admin')
    const admins = { ...(await codeFor(mobile)), ...PASSWORDS }
    // The admin's number does have a code, but `verify_id` is the key of the parent's. The
    // mismatch is refused before a try is counted, so the admin's code stays usable for the check
    // of its age below.
    expect((await post('smsResetpwd', { ...form, mobile })).msg).toContain('已失效')
    // Codes start at 100000, so 0 to 4 can't hit one. The five guesses use up the tries, and then
    // even the right code is refused.
    for (let guess = 0; guess < 5; guess++) await post('smsResetpwd', { ...form, verify: guess })
    expect((await post('smsResetpwd', form)).msg).toContain('已失效')
    // The admin's code was sent at 08:00 and lasts five minutes, so at 08:06 it is too old.
    demo.school.clock.set('2026-03-02 08:06')
    expect((await post('smsResetpwd', admins)).msg).toContain('已失效')
  })
})

describe('a teacher whose own child is at the school', () => {
  const PARENTS = { softname: 'Dorrimel' }

  it('is signed in by the password, or by the edition if both accounts have the same', async () => {
    const [teacher, parent] = [demo.member('teacher'), demo.member('parent')]
    // `Object.assign` returns the parent, so `mobile` is the number that both accounts now share.
    // Their passwords are still the same too, which leaves the edition to decide.
    const { mobile } = Object.assign(parent, { mobile: teacher.mobile })
    expect((await demo.signIn(mobile)).data.mem_id).toBe(teacher.mem_id)
    expect((await demo.signIn(mobile, PARENTS)).data.mem_id).toBe(parent.mem_id)
    expect((await demo.signIn(mobile, { pwd: 'wrong' })).msg).toBe('密码不正确')

    // `PARENTS` goes into both requests, so each picks the parent's account. From here on the
    // passwords differ, and the password decides: the old one leads to the teacher even in the
    // parents' edition.
    await post('smsResetpwd', { ...(await codeFor(mobile, PARENTS)), ...PASSWORDS, ...PARENTS })
    expect((await demo.signIn(mobile, PARENTS)).data.mem_id).toBe(teacher.mem_id)
    expect((await demo.signIn(mobile, PASSWORDS)).data.mem_id).toBe(parent.mem_id)
  })

  it('moves the account for parents to the number of the other one', async () => {
    const { mobile } = demo.member('teacher')
    const { mem_id } = demo.member('parent')
    // The number is taken by a teacher, but `checkFree` compares accounts of the same kind, so a
    // parent may have it.
    await post('updateMobile', { ...(await codeFor(mobile, { mem_id }, 'parent')), mem_id }, 'parent')
    expect(demo.member('parent').mobile).toBe(mobile)
  })
})

describe("a member's own record", () => {
  it('moves to a free number only', async () => {
    const { mem_id } = demo.member('teacher')
    expect((await post('sendSms', { mobile: demo.member('admin').mobile, mem_id }, 'teacher')).msg).toBe(
      '该手机号已被使用',
    )
    await post('updateMobile', { ...(await codeFor(FREE, { mem_id }, 'teacher')), mem_id }, 'teacher')
    expect((await demo.signIn(FREE)).data.mem_id).toBe(mem_id)
  })

  it('is left by all other devices when the password changes', async () => {
    const { mem_id } = demo.member('teacher')
    // Two sessions of one member and a live connection. The change of password passes its own
    // session on to be spared, so `own` goes on, `other` is refused and `phone` hears of the
    // logout.
    const [phone, own, other] = [await demo.connect('teacher'), demo.as('teacher'), demo.as('teacher')]
    expect((await own.post('/Unit.Member/updatePass', { ...PASSWORDS, mem_id })).status).toBe(200)
    expect((await own.get('/Soft.Bug/index')).status).toBe(200)
    expect((await other.get('/Soft.Bug/index')).status).toBe('102')
    expect(await phone.hears('logout')).toEqual({})
  })

  it.each(['updatePass', 'updateMobile'])('is closed to others: %s', async (operation) => {
    // The foreign `mem_id` is refused before anything else is checked, so no code is needed here.
    const fields = { ...PASSWORDS, mobile: FREE, mem_id: demo.member('admin').mem_id }
    expect((await post(operation, fields, 'teacher')).msg).toBe('只能修改自己的信息')
  })

  it('takes grades and subjects together or not at all', async () => {
    const teacher = demo.member('teacher')
    // Grade 9 is valid, as the next request shows, but subject 99 is not, and so the grade must
    // stay 8.
    await post('update', { mem_id: teacher.mem_id, grade_ids: '9', subject_ids: '99' }, 'teacher')
    expect(teacher.grade_ids).toBe('8')
    await post('update', { mem_id: teacher.mem_id, grade_ids: '8,9', subject_ids: '2' }, 'teacher')
    expect(teacher).toMatchObject({ grade_ids: '8,9', subject_ids: '2' })
  })

  it("binds the messaging platform, but not somebody else's account there", async () => {
    expect((await post('bindWeixin', { code: 'test-weixin' }, 'office')).msg).toBe('该微信已绑定其他账号')
    const { data } = await post('bindWeixin', { code: 'fresh' }, 'office')
    const signedIn = await demo.as().get('/Unit.Member/wxLogin', { openid: data.wxkey })
    expect(signedIn.data).toMatchObject({ nick: 'office', wxbind: 1 })
  })
})

describe('registration', () => {
  it('tells strangers no more of a number than its state', async () => {
    const stateOf = async (mobile: string) =>
      (await demo.as().get('/Unit.Member/getMobileUser', { mobile })).data
    const { mobile } = demo.member('teacher')
    // `toEqual` allows no further fields, so a name or an id in the answer would fail the test.
    expect(await stateOf(mobile)).toEqual({ mobile, status: 1, delete_time: null })
    expect(await stateOf(FREE)).toBe('')
  })

  const register = async (mobile: string) => {
    // With an empty `pwd` the service makes up a password and returns it as `data`, which then
    // serves to sign in.
    const form = { name: '苏晴', grade_ids: '8', subject_ids: '1', pwd: '' }
    const { data } = await post('register', { ...(await codeFor(mobile, { flag: 'register' })), ...form })
    return (await demo.signIn(mobile, data)).data
  }

  it('gives nobody the id, and so the letters and bindings, of a deleted account', async () => {
    const { mem_id, uniquecode } = await register(FREE)
    await post('bindWeixin', { code: 'own' }, uniquecode)
    await post('delete', { mem_ids: mem_id }, uniquecode)
    const next = await register(FREE)
    expect(next.mem_id).toBeGreaterThan(mem_id)
    // A binding left over from the deleted account would make this fail, as the key would still
    // belong to another member.
    expect((await post('bindWeixin', { code: 'own' }, next.uniquecode)).status).toBe(200)
  })

  it('takes the number of a parent', async () => {
    const { mobile } = demo.member('parent')
    // No `status` here: the number has a parent's account, but neither a teacher's nor an
    // application.
    expect((await demo.as().get('/Unit.Member/getMobileUser', { mobile })).data).toEqual({ mobile })
    expect((await register(mobile)).uniquecode).toMatch(/^usr/)
  })

  it('refuses a pending application, and takes a deleted one anew', async () => {
    expect((await post('sendSms', { mobile: '13900002001', flag: 'register' })).msg).toBe(
      '该手机号已提交过申请',
    )
    const member = await register('13900002003')
    // The new record has no school yet, so 101 comes from `applied_id`, which the sign-in reply
    // puts in its place.
    expect(member).toMatchObject({ name: '苏晴', school_id: 101, role_id: '' })
    // Anybody can register, so new teachers can't see the staff until the school gives them a position.
    const { data: lists } = await demo.as(member.uniquecode).get('/Chat/getMsgList')
    // The array must match in length too, so the list holds the new teacher and nobody else.
    expect(lists.contact.mems).toMatchObject([{ uniquecode: member.uniquecode }])
  })
})
