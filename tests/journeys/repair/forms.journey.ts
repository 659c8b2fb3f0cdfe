import { expect } from 'vitest'
import { formJourneys, TYPED } from '../forms.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { loseReply } from '../network.ts'
import { card, tapInCard } from '../steps.ts'

formJourneys([
  {
    name: 'a repair report',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_work/repair/add',
    async fill(phone) {
      await phone.type('请输入报修地点', '实验楼201')
      await phone.type('内容', TYPED)
    },
    files: { path: '/Logistic.Repair/add', records: (school) => school.repair.reports, dealt: { status: 4 } },
  },
])

journey('what was written about a repair waits in its own report', async ({ phone }) => {
  await comeBackAs(phone, 'caretaker', '/pages_work/repair/repair')
  const notes = phone.page.getByPlaceholder('请输入维修详情')
  const open = async (place: string) => {
    // Waits for the first reply, as the numbers on the tabs then move them.
    await phone.sees('紧急电话')
    await phone.tap('维修完')
    await tapInCard(phone, place, '修理详情')
    await notes.waitFor()
  }
  await open('八年级教室')
  const before = await notes.inputValue()
  await notes.fill(TYPED)
  await phone.tap('关闭')
  await phone.page.reload()
  await open('八年级教室')
  expect([before, await notes.inputValue()]).toEqual(['门锁已更换，钥匙在总务处领取。', TYPED])
})

journey(
  'an order that was taken although the answer got lost is told as taken',
  async ({ phone, school }) => {
    await comeBackAs(phone, 'caretaker', '/pages_work/repair/repair')
    const order = card(phone, '操场南侧')
    await order.getByRole('button', { name: '接取此单' }).click()
    await loseReply(phone, '/Logistic.Repair/updateRepair')
    await phone.tap('提交')
    await phone.sees('请检查网络是否正常')
    // The service has told the app about the change, which has refreshed the list.
    await order.waitFor({ state: 'detached' })
    await phone.tap('提交')
    await phone.sees('接取此单成功')
    await phone.page.getByRole('dialog').waitFor({ state: 'hidden' })
    expect(school.school.repair.reports.find(({ location }) => location === '操场南侧')?.status).toBe(2)
  },
)

journey('a rating that was stored although the answer got lost is thanked for', async ({ phone, school }) => {
  const report = school.school.repair.reports.find(({ location }) => location === '八年级教室')!
  await comeBackAs(phone, 'teacher', '/pages_work/repair/repair')
  // Waits for the first reply, as the numbers on the tabs then move them.
  await phone.sees('您有1条报修未评价')
  await phone.tap('维修完')
  await tapInCard(phone, report.location, '评价')
  await phone.page.getByRole('dialog').getByRole('radio').nth(3).click()
  await loseReply(phone, '/Logistic.Repair/update')
  await phone.tap('提交')
  await phone.sees('请检查网络是否正常')
  expect(report.evaluate).toBe(4)
  await phone.tap('提交')
  await phone.sees('非常感谢您的肯定')
  await phone.page.getByRole('dialog').waitFor({ state: 'hidden' })
})

journey('a phone an hour fast files no second report after a lost answer', async ({ phone, school }) => {
  await phone.page.clock.setSystemTime(Date.now() + 3_600_000)
  await comeBackAs(phone, 'teacher', '/pages_work/repair/add')
  await phone.type('请输入报修地点', '实验楼201')
  await phone.type('内容', TYPED)
  await loseReply(phone, '/Logistic.Repair/add')
  await phone.tap('提交')
  await phone.sees('请检查网络是否正常')
  await phone.type('内容', `${TYPED}。`)
  await phone.tap('提交')
  await phone.tap('改成现在的内容')
  await phone.page.getByPlaceholder('请输入报修地点').waitFor({ state: 'detached' })
  const reports = school.school.repair.reports.filter(({ location }) => location === '实验楼201')
  expect(reports).toMatchObject([{ content: expect.stringContaining(`${TYPED}。`) }])
})
