import { expect, vi } from 'vitest'
import { named } from '../../../service/core/index.ts'
import { PASSWORD } from '../../../service/seed/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { loseReply } from '../network.ts'
import type { Phone } from '../phone.ts'
import { signIn } from '../sign-in.ts'
import { answerDialog } from '../steps.ts'

const NAME = '请输入昵称'

async function rename(phone: Phone, nick: string) {
  await phone.type(NAME, nick)
  await phone.tap('保存')
  await phone.tap('确定')
}

/** Waits until `read` returns the expected text. */
const becomes = (read: () => Promise<string | null>, wanted: string | RegExp) =>
  vi.waitFor(async () => expect(await read()).toMatch(wanted))

const nameIs = (phone: Phone, nick: string) =>
  becomes(() => phone.page.getByPlaceholder(NAME).inputValue(), nick)

journey('a changed nickname is there after a reload, and one signs in by it', async ({ phone, school }) => {
  await comeBackAs(phone, 'teacher', '/pages/mine/mine')
  await phone.tap('林晓琳')
  await phone.tap('修改昵称')
  await rename(phone, 'leader')
  await phone.sees('昵称已被使用')
  await nameIs(phone, 'leader')

  await rename(phone, '林老师')
  await phone.sees('修改成功')
  await phone.page.reload()
  await nameIs(phone, '林老师')

  await phone.page.goBack()
  await phone.tap('退出当前账号')
  await phone.tap('确定')
  await phone.tap('未登录')
  await phone.type('请输入密码', PASSWORD)
  await phone.tap('我已阅读并同意')
  await phone.page.getByRole('button', { name: '登录', exact: true }).last().click()
  await phone.sees('林晓琳')
  expect(school.school.members.find(({ name }) => name === '林晓琳')?.nick).toBe('林老师')
})

journey('a new picture shows everywhere; a refused one gives way to the old', async ({ phone, school }) => {
  const { page } = phone
  await comeBackAs(phone, 'teacher', '/pages/mine/mine')
  await phone.tap('林晓琳')
  const picture = page.getByRole('button', { name: '点击头像即可更换' }).locator('img').last()
  const address = () => picture.getAttribute('src')
  const before = (await address()) ?? ''
  const choose = () => phone.pickFile('点击头像即可更换', 'public/static/images/logo.png')

  school.answer('POST /Unit.Member/update', { body: { status: 400, msg: '头像审核未通过' }, times: 1 })
  await choose()
  await phone.sees('头像审核未通过')
  await becomes(address, before)

  await choose()
  await phone.sees('修改成功')
  await becomes(address, /\/uploads\/\d{8}\/\w+\.(png|jpg|webp)$/)
  expect(school.school.members[0]?.avatar).toMatch(/^\/uploads\/\d{8}\//)
})

journey(
  'who deletes the account is gone from school and phone, also after a lost answer',
  async ({ phone, school }) => {
    await signIn(phone, 'office')
    await phone.open('/pages_mine/selfMessage')
    const { uniquecode } = named(school.school, 'office')
    await phone.page.evaluate(
      (codes) =>
        $fn.vuex?.(
          'vuex_evaluatedata',
          codes.map((clientUserId) => ({ clientUserId, heartRateAvg: 120 })),
        ),
      [uniquecode, 'stu1'],
    )
    await loseReply(phone, '/Unit.Member/delete')
    await phone.tap('注销账号')
    await answerDialog(phone, '注销账号')
    await phone.sees('请检查网络是否正常')
    await phone.tap('注销账号')
    await answerDialog(phone, '注销账号')
    await phone.page.getByPlaceholder('请输入密码').waitFor()
    expect(school.school.members.some(({ nick }) => nick === 'office')).toBe(false)
    const tests = await phone.page.evaluate(() => localStorage.getItem('lifeData.vuex_evaluatedata'))
    expect(JSON.parse(tests ?? '')).toMatchObject([{ clientUserId: 'stu1' }])
  },
)
