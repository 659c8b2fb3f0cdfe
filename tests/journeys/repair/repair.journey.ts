import { expect } from 'vitest'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests } from '../network.ts'
import { tapOn, type Phone } from '../phone.ts'
import { answerDialog, filesAreUploaded, isOnTab, picture } from '../steps.ts'

const LIST = '/pages_work/repair/repair'
const PLACE = '实验楼201'

const photos = [picture('插座1.svg'), picture('插座2.svg', 'skyblue')]

const card = ({ page }: Phone, place = PLACE) => page.locator('.qor-card', { hasText: `报修地点:${place}` })
const tapInCard = (phone: Phone, name: string, place = PLACE) =>
  tapOn(card(phone, place).getByRole('button', { name }))

async function fillReport(phone: Phone) {
  await phone.tap('我要报修')
  await phone.tap('教学设备')
  await phone.type('请输入报修地点', PLACE)
  await phone.type('内容', '讲台的插座没电')
}

async function pickPhotos(phone: Phone) {
  await phone.tap('上传')
  await phone.pickFile('相册中选择', photos)
}

journey(
  'a fault with two photos is reported, assigned, repaired and rated',
  async ({ phone: student, school, anotherPhone }) => {
    const [admin, office] = [await anotherPhone(), await anotherPhone()]
    await comeBackAs(admin, 'admin', LIST)
    await admin.sees('维修列表')
    await comeBackAs(student, 'student', LIST)
    await fillReport(student)
    const release = await holdRequests(student.page, '/Base/upload')
    await pickPhotos(student)
    await student.page.getByRole('button', { name: '删除插座2.svg' }).waitFor()
    await student.tap('提交')
    await student.sees('请等待上传完成')
    release()
    await filesAreUploaded(student)
    await student.tap('提交')
    await card(student).getByText('教学设备').waitFor()

    // The dispatcher's list is open and shows the new repair without a reload.
    await tapInCard(admin, '指派工单')
    await admin.tap('提交')
    await admin.sees('请输入维修人员')
    await admin.tap('请选择维修人员')
    await admin.page.getByRole('option', { name: '许文博' }).click()
    await admin.tap('提交')
    await admin.sees('指派工单成功')
    await card(admin).waitFor({ state: 'detached' })

    await comeBackAs(office, 'office', '/pages_mine/message')
    await office.tap('待处理')
    await office.sees(PLACE)
    await office.tap('查看详情')
    await isOnTab(office, '维修中')
    await tapInCard(office, '修理完成')
    await office.type('请输入维修详情', '空气开关跳闸，已复位')
    school.answer('POST /Logistic.Repair/updateRepair', {
      body: { status: 400, msg: '请稍后再试' },
      times: 1,
    })
    await office.tap('提交')
    await office.sees('请稍后再试')
    await office.tap('提交')
    await office.sees('维修完成成功')

    await student.sees('您有1条报修未评价')
    await student.tap('维修完')
    await tapInCard(student, '评价')
    await student.tap('提交')
    await student.sees(/^未评价$/)
    await student.page.getByRole('dialog').getByRole('radio').last().click()
    await student.tap('提交')
    await student.sees('您的满意是我们最大成就')
    await isOnTab(student, '已评价')
    await card(student).getByText('空气开关跳闸，已复位').waitFor()
    await tapInCard(student, '(查看详情)')
    await card(student).locator('img[src*="/uploads/"]').nth(1).waitFor()
  },
)

journey(
  'a refused form keeps its text, and a tap plus Enter on a slow line files one report',
  async ({ phone, school }) => {
    const { page } = phone
    await comeBackAs(phone, 'student', LIST)
    await fillReport(phone)
    school.answer('POST /Logistic.Repair/add', { body: { status: 400, msg: '请稍后再试' }, times: 1 })
    await phone.tap('提交')
    await phone.sees('请稍后再试')

    let requests = 0
    page.on('request', (request) => request.url().includes('Repair/add') && requests++)
    const release = await holdRequests(page, '/Logistic.Repair/add')
    await phone.tap('提交')
    await phone.sees('报修中...')
    await page.getByRole('button', { name: '提交' }).press('Enter')
    release()
    await card(phone).getByText('讲台的插座没电').waitFor()
    expect(requests).toBe(1)
  },
)

journey('restored text that is being sent can no longer be discarded', async ({ phone, school }) => {
  const { page } = phone
  await comeBackAs(phone, 'student', LIST)
  await fillReport(phone)
  await phone.back()
  await phone.tap('我要报修')
  const discard = page.getByText('不要了')
  await discard.click({ trial: true })
  const release = await holdRequests(page, '/Logistic.Repair/add')
  await phone.tap('提交')
  await page.locator('[inert]').filter({ has: discard }).waitFor()
  release()
  await card(phone).getByText('讲台的插座没电').waitFor()
  expect(school.school.repair.reports.filter(({ location }) => location === PLACE)).toHaveLength(1)
})

journey('a report is changed with its photos kept, and then withdrawn', async ({ phone, school }) => {
  await comeBackAs(phone, 'teacher', LIST)
  await phone.sees('您有1条报修未评价')
  await tapInCard(phone, '更多', '图书馆')
  await phone.tap('修改')
  await phone.type('请输入报修地点', PLACE)
  // The repair staff accept it while it is being changed.
  const changed = school.school.repair.reports.find(({ location }) => location.startsWith('图书馆'))
  Object.assign(changed!, { status: 1, info: '下午来修' })
  const [request] = await Promise.all([
    phone.page.waitForRequest('**/Logistic.Repair/update'),
    phone.tap('提交'),
  ])
  await card(phone).getByText('空调噪音较大').waitFor()
  expect(request.postDataJSON()).toMatchObject({ ...changed, content: expect.any(String) })
  expect(changed).toMatchObject({ location: PLACE, status: 1 })
  expect(changed?.content.match(/<img/g)).toHaveLength(2)

  await tapInCard(phone, '更多')
  await phone.tap('撤销')
  await phone.tap('确定')
  await phone.sees('撤销成功')
  await card(phone).waitFor({ state: 'detached' })

  await phone.page.goto('about:blank')
  await phone.open(`${LIST}?msgid=${changed?.id}&act=updateRepair`)
  await phone.sees('报修已经删除')
})

journey(
  'a report that was withdrawn meanwhile says so instead of being changed',
  async ({ phone, school }) => {
    const { reports } = school.school.repair
    await comeBackAs(phone, 'teacher', LIST)
    await tapInCard(phone, '更多', '图书馆')
    reports.splice(
      reports.findIndex(({ location }) => location.startsWith('图书馆')),
      1,
    )
    await phone.tap('修改')
    await phone.sees('没有找到这条记录')
    await phone.tap('返回')
    await card(phone, '图书馆').waitFor({ state: 'detached' })
  },
)

journey(
  'an open list shows what was reported while its phone had no line',
  async ({ phone, anotherPhone }) => {
    const admin = await anotherPhone()
    admin.expectTrouble(/ERR_INTERNET_DISCONNECTED|WebSocket/)
    await comeBackAs(admin, 'admin', LIST)
    await admin.sees('维修列表')
    await comeBackAs(phone, 'student', LIST)
    await admin.page.context().setOffline(true)
    await fillReport(phone)
    await phone.tap('提交')
    await card(phone).waitFor()
    await admin.page.context().setOffline(false)
    await card(admin).waitFor()
  },
)

journey('a worker takes an order, and stays in the view of their choice', async ({ phone }) => {
  const { page } = phone
  await comeBackAs(phone, 'office', LIST)
  await tapInCard(phone, '接取此单', '七年级1班')
  await phone.tap('提交')
  await phone.sees('接取此单成功')
  await phone.tap('紧急电话')
  await phone.sees('水电维修,基建环境,其他')
  await page.getByRole('dialog').getByRole('button', { name: '许文博' }).click()
  await phone.sees('不能给自己打电话')
  await phone.tap('关闭')

  // Clicks both tabs in one call, so that they follow each other quickly even on a busy machine.
  await page
    .getByRole('tab', { name: /维修中|维修完/ })
    .evaluateAll((tabs: HTMLElement[]) => tabs.forEach((tab) => tab.click()))
  await phone.sees('不要频繁切换')
  await isOnTab(phone, '维修中')
  await card(phone, '七年级1班').waitFor()

  await phone.tap('切换列表')
  await phone.sees('没有报修')
  await phone.sees('我要报修')
})

journey('an order that a worker took meanwhile names its worker', async ({ phone, school, anotherPhone }) => {
  const worker = await anotherPhone()
  await comeBackAs(phone, 'admin', LIST)
  await comeBackAs(worker, 'office', LIST)
  const order = school.school.repair.reports.find(({ location }) => location === '操场南侧')!
  await tapInCard(phone, '指派工单', order.location)
  await phone.tap('请选择维修人员')
  await phone.page.getByRole('option', { name: '宋俊杰' }).click()
  await tapInCard(worker, '接取此单', order.location)
  await worker.tap('提交')
  await card(phone, order.location).waitFor({ state: 'detached' })

  await phone.tap('提交')
  await answerDialog(phone, '维修人员：许文博', '仍要提交')
  await phone.sees('指派工单成功')
  await card(worker, order.location).waitFor({ state: 'detached' })
  await phone.tap('维修中')
  await card(phone, order.location).getByText('宋俊杰').waitFor()
})

journey('a dead spot loses neither the text nor the photos of a report', async ({ phone, school }) => {
  const { page } = phone
  phone.expectTrouble(/net::|Failed to load/)
  await comeBackAs(phone, 'student', LIST)
  await fillReport(phone)
  await page.route('**/api/Base/upload*', (route) => route.abort())
  await pickPhotos(phone)
  const failed = page.getByRole('button', { name: /重试|重新上传/ })
  await failed.nth(1).waitFor()
  await phone.tap('提交')
  await phone.sees('有文件上传失败')

  await page.unroute('**/api/Base/upload*')
  for (const left of [1, 0]) {
    await failed.first().click()
    await page.locator('.picker .cover').nth(left).waitFor({ state: 'detached' })
  }
  await page.route('**/api/Logistic.Repair/add*', (route) => route.abort(), { times: 1 })
  await phone.tap('提交')
  await phone.sees('请检查网络是否正常')
  await phone.tap('提交')
  await card(phone).getByText('讲台的插座没电').waitFor()
  const report = school.school.repair.reports.find(({ location }) => location === PLACE)
  expect(report?.content.match(/<img/g)).toHaveLength(2)
})
