import { expect } from 'vitest'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { tapOn, type Phone } from '../phone.ts'
import { signIn } from '../sign-in.ts'
import { answerDialog } from '../steps.ts'

const LIST = '/pages_tool/enroll/enroll'
const IDCARD = '34050320140509008X'

const card = ({ page }: Phone, name: string) => page.locator('.qor-card', { hasText: `姓名：${name}` })
const menu = (phone: Phone, name: string) => card(phone, name).getByRole('button', { name: '更多' })

journey(
  'an application is entered from a pasted text and passes',
  async ({ phone, anotherPhone, school }) => {
    await phone.page.context().grantPermissions(['clipboard-read', 'clipboard-write', 'notifications'])
    // The grades are loaded when somebody signs in.
    await signIn(phone, 'teacher')
    // If the list fails to load, the app offers a retry rather than saying that applications are closed.
    phone.expectTrouble(/ERR_FAILED|Failed to fetch/)
    await phone.page.route('**/Unit.Enroll/index*', (route) => route.abort(), { times: 1 })
    await phone.open(LIST)
    await phone.tap('重试')
    await phone.sees('许知夏')
    await phone.page.evaluate((text) => navigator.clipboard.writeText(text), `程小满 13912345678 ${IDCARD}`)
    await phone.tap('报名')
    await phone.sees('是否解析复制内容')
    await phone.tap('确定')
    await phone.page.getByPlaceholder('请输入真实姓名').click()
    await phone.tap('程小满')
    await phone.page.getByPlaceholder('请输入手机号').click()
    await phone.tap('13912345678')
    await phone.tap('请选择年级')
    await phone.tap('七年级')

    // The wheel of cities stays at its position when the province changes.
    await phone.tap('安徽省-马鞍山市-花山区')
    await phone.tap('福建省')
    await phone.sees('泉州市')
    await phone.tap('确定')
    await phone.sees('福建省-泉州市-鲤城区')
    await phone.tap('报名')
    await menu(phone, '程小满').waitFor()
    expect(school.school.enroll.applications[0]).toMatchObject({
      idcard: IDCARD,
      mobile: '13912345678',
      city: '泉州市',
    })

    const admin = await anotherPhone()
    await comeBackAs(admin, 'admin', LIST)
    await admin.tap('报名审核')
    await admin.sees('韩亦辰')
    await admin.tap('教师')
    await admin.tap(school.school.members.find(({ nick }) => nick === 'teacher')!.name)
    await admin.sees('选中人员')
    await admin.tap('确定')
    await admin.seesNo('韩亦辰')
    await tapOn(card(admin, '程小满').getByRole('button', { name: '等待面试' }))
    await admin.page.getByRole('dialog').getByText('通过面试').click()
    await card(admin, '程小满').getByText('审批信息：').waitFor()

    await phone.page.reload()
    await card(phone, '程小满').getByText('通过面试').waitFor()
    expect(await menu(phone, '程小满').count()).toBe(0)
  },
)

journey('an application is changed, withdrawn and entered again', async ({ phone }) => {
  await comeBackAs(phone, 'teacher', LIST)
  await menu(phone, '许知夏').click()
  await phone.tap('修改')
  await phone.type('请输入真实姓名', '许知秋')
  await phone.tap('报名')
  await menu(phone, '许知秋').click()
  await phone.tap('撤销')
  await phone.tap('确定')
  await phone.seesNo('许知秋')
  await phone.tap('撤销记录')
  await menu(phone, '许知秋').click()
  await phone.tap('确定')
  await phone.sees('已重新报名')
  await phone.tap('报名公告')
  await phone.tap('新生面试安排')
  await phone.sees('英语面试样题.pdf')
})

journey('an empty search brings back the buttons beside it', async ({ phone }) => {
  const notices = phone.page.getByRole('button', { name: '报名公告' })
  await comeBackAs(phone, 'teacher', LIST)
  await notices.waitFor()
  await phone.page.getByRole('searchbox').click()
  await notices.waitFor({ state: 'detached' })
  await phone.page.getByRole('searchbox').press('Enter')
  await notices.waitFor()
})

journey('a change that comes too late shows what was decided', async ({ phone, school }) => {
  await comeBackAs(phone, 'teacher', LIST)
  await menu(phone, '许知夏').click()
  await phone.tap('修改')
  await phone.sees('详细地址:')
  Object.assign(
    school.school.enroll.applications.find(({ name }) => name === '许知夏')!,
    { status: 1 },
  )
  await phone.tap('报名')
  await phone.sees('已通过面试的报名不可更改')
  await phone.back()
  await card(phone, '许知夏').getByText('通过面试').waitFor()
})

journey('who has passed is not turned down from a list that was read before', async (scene) => {
  const { phone, anotherPhone, school } = scene
  const [application] = school.school.enroll.applications
  const second = await anotherPhone()
  const decide = async (auditor: Phone, status: string) => {
    await tapOn(card(auditor, application.name).getByRole('button', { name: '等待面试' }))
    await auditor.tap(status)
  }
  for (const auditor of [phone, second]) {
    await comeBackAs(auditor, 'admin', LIST)
    await auditor.tap('报名审核')
    await card(auditor, application.name).getByRole('button', { name: '等待面试' }).waitFor()
  }
  await decide(phone, '通过面试')
  await phone.sees('审核成功')
  await decide(second, '面试未过')
  await answerDialog(second, '审批状态：通过面试', '返回')
  await card(second, application.name).getByRole('button', { name: '通过面试' }).waitFor()
  expect(application.status).toBe(1)
})
