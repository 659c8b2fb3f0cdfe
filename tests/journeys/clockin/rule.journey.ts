import { expect } from 'vitest'
import { CAMPUS } from '../../../service/clockin/places.ts'
import { journey } from '../journey.ts'
import { loseReply } from '../network.ts'
import type { Phone } from '../phone.ts'
import { answerDialog } from '../steps.ts'
import { arrive, beforeWork } from './steps.ts'

const mapOf = (phone: Phone) => phone.page.locator('[aria-label=地图][aria-busy=false] canvas')

async function setTimes(admin: Phone) {
  await admin.tap('请设置打卡时间')
  await admin.tap('添加打卡时间')
  for (const day of '一二三四五六日') await admin.tap(day)
  await admin.tap('智能跳过节假日')
  await admin.tap('添加时段')
  await answerDialog(admin, '增加打卡时段')
  await admin.tap('请选择上班时间')
  await answerDialog(admin, '上班时间')
  await admin.tap('请选择下班时间')
  await admin.page
    .getByText(/^0?9时?$/)
    .filter({ visible: true })
    .first()
    .click()
  await admin.page
    .locator('.van-picker-column__item--selected:visible', { hasText: /^\s*0?9时?\s*$/ })
    .waitFor()
  await answerDialog(admin, '下班时间')
  await admin.tap('确定')
  await admin.sees('未更新可打卡时间段!')
  admin.expectTrouble(/Clockin\/add/)
  await admin.page.route(/Clockin\/add/, (route) => route.abort(), { times: 1 })
  await admin.tap('设置打卡时间段')
  await admin.sees('请检查网络是否正常')
  // The permitted hours haven't been loaded, so the first tap only loads them.
  await admin.tap('提交')
  await admin.sees(/^06:\d\d$/)
  await admin.tap('提交')
  await answerDialog(admin, '提交')
  await admin.sees('选择星期')
  await admin.tap('确定')
  await answerDialog(admin, '提交')
  await admin.sees('每一周为一个周期')
  await admin.back()
}

async function drawFence(admin: Phone) {
  await admin.tap('请设置打卡位置')
  await admin.tap('添加打卡位置')
  await admin.sees('打卡位置：青禾实验学校')
  await mapOf(admin).waitFor()
  await admin.tap('多边形')
  for (const [x, y] of [
    [60, 60],
    [300, 60],
    [300, 300],
    [60, 300],
    [60, 300],
  ])
    await mapOf(admin).tap({ position: { x, y } })
  await admin.sees('打卡点位：')
  await admin.tap('编辑')
  // Drags a corner. It is only at this place if the double tap that finished the shape didn't zoom the map.
  const { x, y } = (await mapOf(admin).boundingBox())!
  await admin.page.mouse.move(x + 300, y + 300)
  await admin.page.mouse.down()
  await admin.page.mouse.move(x + 330, y + 270, { steps: 12 })
  await admin.page.mouse.up()
  await admin.sees('调整成功')
  // What was drawn is there again if the phone ends the app.
  await admin.page.reload()
  await admin.sees('打卡点位：')
  await mapOf(admin).waitFor()
  await admin.tap('提交')
  await answerDialog(admin, '确认选择')
  await admin.sees('多边形电子围栏')
  await admin.back()
}

journey('a new rule with a drawn fence lets the office punch', async ({ phone, school, anotherPhone }) => {
  beforeWork(school)
  await arrive(phone, school, 'office', CAMPUS)
  await phone.sees('暂无打卡任务')

  const admin = await anotherPhone()
  await arrive(admin, school, 'admin', CAMPUS)
  await admin.tap('设置')
  await admin.sees('已失效')
  await admin.tap('新建')
  await admin.type('请输入规则名称', '行政人员')
  await admin.tap('请选择开始时间')
  await answerDialog(admin, '开始时间')
  await admin.tap('请选择打卡人员')
  await admin.tap('许文博')
  await admin.tap('确定')
  await answerDialog(admin, '选择完毕')
  await setTimes(admin)
  await drawFence(admin)
  await admin.sees('周一至周日')
  const { rules } = school.school.clockin
  const before = rules.length
  await loseReply(admin, '/Electronic.Clockin/add')
  await admin.tap('确定')
  await answerDialog(admin, '确认发布')
  await admin.sees('请检查网络是否正常')
  await admin.type('请输入规则名称', '行政人员考勤')
  await admin.tap('确定')
  await answerDialog(admin, '确认发布')
  await admin.tap('改成现在的内容')
  await admin.tap('行政人员考勤')
  expect(rules.length).toBe(before + 1)
  await admin.sees('一周重复一次')
  const [{ points }] = JSON.parse(school.school.clockin.rules.at(-1)!.location)
  // The corners are stored clockwise, in the order of the taps.
  expect([points.length, points[1].latitude]).toEqual([4, points[0].latitude])

  phone.expectTrouble(/Clockin\/index/)
  await phone.page.route(/Clockin\/index/, (route) => route.abort())
  await phone.page.reload()
  await phone.sees('加载失败')
  await phone.page.unroute(/Clockin\/index/)
  await phone.tap('重试')
  await phone.sees('(位置微调)')
  await phone.tap('上班打卡')
  await answerDialog(phone, '打卡')
  await phone.sees('上班打卡时间')
})

journey('without a map a circle can still be chosen', async ({ phone, school }) => {
  phone.expectTrouble(/surface/)
  await phone.page.route('**/surface-*.js', (route) => route.abort())
  await arrive(phone, school, 'admin', CAMPUS, '/pages_work/clock/location')
  await phone.tap('添加打卡位置')
  await phone.sees('地图加载失败')
  await phone.type('请输入搜索地址', '图书馆')
  await phone.page.keyboard.press('Enter')
  await phone.sees('打卡位置：市图书馆')
  await phone.tap('50米')
  for (const key of ['1', '2', '.', '5', '确认']) await phone.tap(key)
  await phone.sees('12.5米')
  await phone.tap('提交')
  await answerDialog(phone, '确认选择')
  await phone.sees('12米')
})
