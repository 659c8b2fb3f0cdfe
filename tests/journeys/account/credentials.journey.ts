import { expect } from 'vitest'
import { named } from '../../../service/core/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests } from '../network.ts'
import type { Phone } from '../phone.ts'
import { bringPlugin } from '../plugin.ts'

const NEW_PASSWORD = 'spring-26'
const [GRADES, SUBJECTS] = [0, 1]

/** Selects an option in one of the form's lists, and closes the list. */
async function choose(phone: Phone, field: number, name: string) {
  await phone.page.getByRole('combobox').nth(field).click()
  await phone.page.getByRole('option', { name }).click()
  await phone.page.touchscreen.tap(5, 700)
}

/** Reloads the page, as a phone may do while its owner reads the SMS with the code. */
async function readSms({ page }: Phone) {
  await page.waitForFunction(() => /holdUntil=[1-9]/.test(JSON.stringify(history.state)))
  await page.reload()
}

journey('whoever doesn’t want to wait for a code goes back and uses the app', async ({ phone }) => {
  await phone.open('/pages/login/login')
  await phone.tap('忘记密码')
  await phone.type('请输入注册的手机号', '13900005555')
  const release = await holdRequests(phone.page, '/Unit.Member/getMobileUser')
  await phone.tap('获取验证码')
  await phone.sees('验证码发送中...')
  await phone.back()
  await phone.seesNo('验证码发送中...')
  await phone.tap('我已阅读并同意')
  release()
})

journey('a parent who forgot the password is signed in by a code', async ({ phone, school }) => {
  const { mobile } = named(school.school, 'parent')
  await phone.page.route('**/sendSms', async (route) => {
    const reply = await (await route.fetch()).json()
    await route.fulfill({ json: { ...reply, interval: undefined } })
  })
  phone.edition = 'parents'
  await phone.open('/pages/login/login')
  await phone.tap('我已阅读并同意')
  await phone.tap('忘记密码')
  await phone.type('请输入注册的手机号', '13900005555')
  await phone.tap('获取验证码')
  await phone.sees('手机号未注册')
  await phone.type('请输入注册的手机号', mobile)
  await phone.tap('获取验证码')
  await phone.sees(/倒计时\((10:00|09:\d\d)\)/)
  await readSms(phone)
  await phone.type('先发送验证码', '000000')
  await phone.type('请输入新密码', NEW_PASSWORD)
  await phone.type('请再输入新密码', 'spring-25')
  await phone.tap('提交')
  await phone.sees('两次密码输入不一致')
  await phone.type('请再输入新密码', NEW_PASSWORD)
  await phone.tap('提交')
  await phone.sees('验证码不正确')
  await phone.type('先发送验证码', school.school.account.codes.get(mobile)!.code)
  await phone.tap('提交')
  await phone.tap('我的')
  await phone.sees(named(school.school, 'parent').name)
})

journey(
  'a number under review gets no code, a free one an account and its owner in',
  async ({ phone, school }) => {
    const { codes } = school.school.account
    await phone.open('/pages/login/login')
    await phone.type('请输入教师的账号或手机号', '13900002001')
    await phone.tap('新用户注册')
    await phone.type('请输入姓名', '苏晴')
    await phone.tap('获取验证码')
    await phone.sees('申请正在审核中，请等待短信通知')
    await phone.seesNo('注册申请')
    expect(codes.size).toBe(0)

    await phone.type('请输入真实手机号', '13900002003')
    await phone.tap('获取验证码')
    await phone.sees(/倒计时\(0[45]:/)
    await phone.seesNo('申请正在审核中')
    await phone.type('请输入密码', NEW_PASSWORD)
    await readSms(phone)
    expect(await phone.page.getByPlaceholder('请输入密码').inputValue()).toBe('')
    await phone.type('请输入短信验证码', codes.get('13900002003')!.code)
    await phone.tap('注册申请')
    await phone.sees('请先阅读服务,勾选同意！')
    await phone.tap('我已阅读并同意')
    await phone.tap('注册申请')
    await phone.sees('年级不能为空')
    await choose(phone, GRADES, '七年级')
    await choose(phone, SUBJECTS, '物理')
    await phone.tap('注册申请')
    await phone.sees('注册成功')
    expect(school.school.members.at(-1)).toMatchObject({ name: '苏晴', grade_ids: '8', subject_ids: '12' })
    await phone.tap('我的')
    await phone.sees('苏晴')
  },
)

journey(
  'a teacher changes the number, signs a device out and deletes the account',
  async ({ phone, school, anotherPhone }) => {
    const { page } = phone
    const teacher = named(school.school, 'teacher')
    const other = await anotherPhone()
    await comeBackAs(other, 'teacher', '/pages_mine/selfMessage')
    await other.tap('注销账号')
    await other.sees('注销账号将清空相关的数据')
    await comeBackAs(phone, 'teacher', '/pages/mine/mine')
    await phone.tap('1个设备已登录')
    await phone.tap('端已登录')
    await phone.tap('退出登录')
    await phone.tap('确定')
    await phone.sees('没有其他设备登录')
    await other.sees('已在其他设备上退出登录')
    await other.tap('我的')
    await other.sees('未登录')

    await phone.open('/pages_mine/tel')
    await phone.tap('获取验证码')
    await phone.sees('未更换手机号')
    await phone.type('请输入新的手机号', '13900005555')
    await phone.tap('获取验证码')
    await phone.sees('验证码已发送')
    await phone.type('请输入短信验证码', school.school.account.codes.get('13900005555')!.code)
    await phone.tap('提交')
    await phone.sees('重新获取验证码')
    expect(teacher.mobile).toBe('13900005555')

    const items = [`unsent/${teacher.uniquecode}/usr2/a`, `unsent/${teacher.uniquecode}0/usr2/a`]
    await page.evaluate((items) => items.forEach((item) => localStorage.setItem(item, '{}')), items)
    await phone.open('/pages_mine/selfMessage')
    await phone.tap('注销账号')
    await phone.tap('确定')
    await page.waitForFunction((item) => !localStorage.getItem(item), items[0])
    expect(await page.evaluate((item) => localStorage.getItem(item), items[1])).toBe('{}')
  },
)

journey(
  'a teacher changes the password, adds a subject and binds the messaging platform',
  async ({ phone, school }) => {
    const teacher = named(school.school, 'teacher')
    await bringPlugin(phone, 'CapacitorWechat', { isInstalled: { installed: true }, auth: { code: 'wx-9' } })
    await comeBackAs(phone, 'teacher', '/pages_mine/selfMessage')
    await phone.tap('重置密码')
    await phone.type('请输入新密码', NEW_PASSWORD)
    await phone.type('请再输入新密码', NEW_PASSWORD)
    phone.expectTrouble(/updatePass/)
    await phone.page.route('**/updatePass*', (route) => route.abort(), { times: 1 })
    await phone.tap('提交')
    await phone.sees('请检查网络是否正常')
    await phone.tap('提交')
    await phone.sees('密码已修改')
    expect(await phone.page.evaluate(() => JSON.stringify(localStorage))).not.toContain(NEW_PASSWORD)

    await phone.back()
    await phone.tap('年级学科')
    await choose(phone, SUBJECTS, '物理')
    await phone.tap('保存')
    await phone.sees('修改成功')
    expect(teacher).toMatchObject({ grade_ids: '8', subject_ids: '1,12' })

    await phone.back()
    await phone.tap('绑定微信')
    await phone.tap('重新绑定微信')
    await phone.sees('微信绑定成功')
    expect(school.school.weixin.get('wx-9')).toBe(teacher.uniquecode)
  },
)
