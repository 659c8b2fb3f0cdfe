import { expect } from 'vitest'
import { named } from '../../../service/core/index.ts'
import { GATE_CODES } from '../../../service/visitors/seed.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests, loseReply } from '../network.ts'
import { bringPlugin } from '../plugin.ts'
import { fillSignIn } from '../sign-in.ts'
import { card, isOnTab, tapInCard } from '../steps.ts'
import { uploadPhoto } from './cards.ts'

const APPROVALS = '/pages_work/visitor/visitor'

journey(
  'a visitor without an account is announced, agreed to and let in',
  async ({ phone, school, anotherPhone }) => {
    const [teacher, gate] = [await anotherPhone(), await anotherPhone()]
    await comeBackAs(teacher, 'teacher', APPROVALS)
    await tapInCard(teacher, '何雅文', '拒绝')
    await teacher.tap('确定')
    await teacher.sees('没有来访预约')
    await isOnTab(teacher, '待审批')

    await bringPlugin(phone, 'CapacitorWechat', { isInstalled: { installed: true }, auth: { code: 'wei' } })
    await phone.open('/pages/workbench/workbench')
    await phone.tap('来访登记')
    await Promise.all([phone.page.waitForResponse(/getOpenidkey/), phone.tap('确定')])
    await loseReply(phone, '/Base/getOpenidkey')
    await phone.tap('预约登记')
    await phone.type('请输入被访人手机号', named(school.school, 'teacher').mobile)
    await phone.type('请输入姓名', '魏青')
    await phone.tap('事由')
    await phone.tap('拜访')
    await phone.tap('请输入车牌号 (选填)')
    for (const key of ['京', 'A', '1', '2', '3', '4', '5', '确认']) await phone.tap(key)
    for (const key of ['京A12345', '删除', '取消']) await phone.tap(key)
    await phone.page.getByText(/^\d{4}-\d\d-\d\d \d\d:\d\d$/).click()
    await phone.tap('确定')
    await phone.tap('提交')
    await phone.sees('访客照片不能为空')
    await uploadPhoto(phone)
    const [request] = await Promise.all([phone.page.waitForRequest(/Visit\/add/), phone.tap('提交')])
    expect(String(request.postDataJSON().start_time)).toMatch(/^\d{13}$/)
    await phone.sees('预约成功')

    await phone.tap('我的预约')
    await tapInCard(phone, '林晓琳', '更多')
    const bringKey = await holdRequests(phone.page, '/Base/getOpenidkey')
    await phone.tap('修改')
    await phone.type('左侧选择来访事由', '送书')
    const waiting = phone.page.locator('.picker .cover')
    await Promise.all([uploadPhoto(phone), waiting.waitFor().then(bringKey)])
    await phone.tap('提交')
    await phone.sees('拜访(送书)')

    await teacher.sees('拜访(送书)')
    await tapInCard(teacher, '魏青', '(详情)')
    await teacher.sees('京A12345')
    await card(teacher, '魏青').locator('img[src*="/uploads/"]').nth(1).waitFor()
    // The visitor brings two more, which the list doesn't show yet.
    school.school.visitors.visits[0].number = 3
    await tapInCard(teacher, '魏青', '同意')
    await teacher.sees('同意来访吗')
    await teacher.tap('确定')
    await teacher.sees('来访人数：3人')
    await teacher.tap('仍要提交')
    await isOnTab(teacher, '已审批')
    await teacher.sees('(未到访)')

    await comeBackAs(gate, 'gate', APPROVALS)
    await tapInCard(gate, '魏青', '同意')
    await gate.tap('确定')
    await gate.sees('放行来访')
    await phone.tap('已通过')
    await card(phone, '林晓琳').getByText('已同意').waitFor()
  },
)

journey(
  'a visit to a bureauable unit takes one tap, survives a refusal and can be withdrawn',
  async ({ phone, school }) => {
    await comeBackAs(phone, 'office', `/pages_work/visitor/add?uniquecode=${GATE_CODES.bureau}`)
    await phone.sees('上级教体局来访信息可以不填')
    school.answer('POST /Electronic.Visit/add', { body: { status: 400, msg: '请稍后再试' }, times: 1 })
    await phone.tap('提交')
    await phone.sees('请稍后再试')
    const { visits } = school.school.visitors
    const before = visits.length
    const release = await holdRequests(phone.page, '/Electronic.Visit/add')
    await phone.tap('提交')
    await phone.page.getByRole('button', { name: '提交' }).press('Enter')
    release()
    await phone.sees('已经进行来访登记')
    expect(visits).toHaveLength(before + 1)
    const [visit] = visits
    expect(visit).toMatchObject({ name: '许文博', type: '53', number: 1 })

    await comeBackAs(phone, 'office', `/pages_work/visitor/appoint?msgid=${visit.id}`)
    await tapInCard(phone, '已同意', '更多')
    await phone.tap('撤回')
    await phone.tap('确定')
    await phone.sees('没有预约')
  },
)

journey('a visitor whose key is refused is told so and led back', async ({ phone, school }) => {
  school.answer('GET /Base/getOpenidkey', { body: { status: 400, msg: '授权失败' } })
  await bringPlugin(phone, 'CapacitorWechat', { isInstalled: { installed: true }, auth: { code: 'wei' } })
  await phone.open('/pages/workbench/workbench')
  await phone.tap('来访登记')
  await phone.tap('确定')
  await phone.sees('未登录需要授权')
  await phone.page.waitForURL(/workbench/)
  await phone.seesNo('预约登记')
})

journey(
  'a visitor without a key learns so at once, and goes on after a sign-in',
  async ({ phone, school }) => {
    await phone.open('/pages_work/visitor/index')
    await phone.sees('未登录需要授权')
    await phone.seesNo('预约登记')
    await phone.tap('我的预约')
    await phone.sees('这里不能用微信授权，请登录后预约')
    await phone.open('/pages_work/visitor/add')
    await phone.sees('未登录需要授权')
    await phone.seesNo('提交')
    await phone.tap('登录')
    await fillSignIn(phone, 'office')
    await phone.sees('来访信息')
    const { name, mobile } = named(school.school, 'office')
    const fields = ['请输入姓名', '请输入11位手机号码'].map((hint) => phone.page.getByPlaceholder(hint))
    expect(await Promise.all(fields.map((field) => field.inputValue()))).toEqual([name, mobile])
  },
)

journey('a guest isn’t shown a visit’s form that only an account could send', async ({ phone }) => {
  await phone.open('/pages_work/visitor/add')
  await phone.tap('登录')
  await phone.tap('游客登录')
  await phone.page.waitForURL(/visitor/)
  await phone.sees('未登录需要授权')
  await phone.page.reload()
  await phone.sees('未登录需要授权')
  await phone.seesNo('提交')
})

journey(
  'the visitor home loads at the second try, and counts anew once a visit is answered',
  async ({ phone, school }) => {
    phone.expectTrouble(/Visit/)
    school.answer('GET /Electronic.Visit/index', { httpStatus: 502, body: 'Bad Gateway', times: 1 })
    await comeBackAs(phone, 'teacher', '/pages_work/visitor/index')
    await phone.tap('重试')
    const pending = phone.page.locator('.qor-cell', { hasText: '我的来访' }).getByText('1')
    await pending.waitFor()
    await phone.tap('我的来访')
    await tapInCard(phone, '何雅文', '同意')
    await phone.tap('确定')
    await isOnTab(phone, '已审批')
    await phone.back()
    await phone.sees('预约登记')
    await pending.waitFor({ state: 'detached' })
  },
)
