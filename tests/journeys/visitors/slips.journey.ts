import { expect } from 'vitest'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { loseReply } from '../network.ts'
import { card, tapInCard } from '../steps.ts'

const PAID = '6,429.00'

journey(
  'a teacher checks a month’s leave and confirms a payslip that nobody else can read',
  async ({ phone, school }) => {
    await comeBackAs(phone, 'teacher', '/pages_work/salary/salary')
    // If the attendance fails to load, the page must not look like a month without leave.
    phone.expectTrouble(/ERR_FAILED/)
    await phone.page.route(/Attendance\/view/, (route) => route.abort(), { times: 1 })
    await tapInCard(phone, '1.5天', '详情')
    await phone.tap('重试')
    await phone.sees('咽炎复诊')
    await phone.back()

    await phone.tap('薪资明细')
    await phone.page.route(/Salary\/view/, (route) => route.abort(), { times: 1 })
    await tapInCard(phone, PAID, '详情')
    await phone.tap('重试')
    await phone.sees('事假1天×150=150.00')
    await phone.back()
    await loseReply(phone, '/Electronic.Salary/update')
    await tapInCard(phone, PAID, '确认')
    await phone.tap('确定')
    await phone.sees('请检查网络是否正常')
    await card(phone, PAID).getByText('已经确认').waitFor()
    await phone.page.reload()
    await phone.tap('薪资明细')
    await card(phone, PAID).getByText('已经确认').waitFor()

    const [{ id, yearmonth }] = school.school.slips.payslips
    await phone.tap('选择日期(年)：')
    await phone.page.locator('.qor-pick-field button').click()
    await Promise.all([phone.page.waitForRequest(/yearmonth=\d{4}-[1-9]/), phone.tap('确定')])

    await comeBackAs(phone, 'office', `/pages_work/salary/salaryDetail?id=${id}&yearmonth=${yearmonth}`)
    await phone.sees('没有找到这条记录')
    await phone.seesNo(PAID)
  },
)

journey('an answer to a slip that was corrected meanwhile shows the correction first', async (scene) => {
  const { phone, school } = scene
  await comeBackAs(phone, 'teacher', '/pages_work/salary/salary')
  await card(phone, '1.5天').getByRole('button', { name: '确认' }).waitFor()
  const slip = school.school.slips.attendance.find(({ status }) => !status)!
  slip.absences[0].days += 2
  await tapInCard(phone, '1.5天', '确认')
  await phone.tap('确定')
  await phone.sees('请假时长：3.5天')
  expect(slip.status).toBe(0)
  await phone.tap('返回')
  await tapInCard(phone, '3.5天', '有误')
  await phone.tap('提交有误')
  await card(phone, '3.5天').getByText('(提交有误)').waitFor()
  expect(slip.status).toBe(2)
})
