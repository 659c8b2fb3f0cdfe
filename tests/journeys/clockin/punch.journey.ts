import { expect } from 'vitest'
import { CAMPUS, INSTITUTE } from '../../../service/clockin/places.ts'
import { named, timeText } from '../../../service/core/index.ts'
import { journey } from '../journey.ts'
import { holdRequests, loseReply, requestFails } from '../network.ts'
import type { Phone } from '../phone.ts'
import { answerDialog } from '../steps.ts'
import { arrive, beforeWork } from './steps.ts'

const EARLY = '未到打卡时间，是否提前打卡?'

journey('a punch at the school, lost once and then made', async ({ phone, school, anotherPhone }) => {
  beforeWork(school)
  await arrive(phone, school, 'teacher', CAMPUS)
  await phone.sees('青禾实验学校(位置微调)')
  phone.expectTrouble(/Clockinfo\/add/)
  await phone.page.route(/Clockinfo\/add/, (route) => route.abort(), { times: 1 })
  await phone.tap('上班打卡')
  await Promise.all([requestFails(phone, 'Clockinfo/add'), answerDialog(phone, EARLY)])
  const second = await anotherPhone()
  await arrive(second, school, 'teacher', CAMPUS)
  await second.sees('(位置微调)')
  await phone.tap('上班打卡')
  await answerDialog(phone, EARLY)
  await phone.sees('正常')
  await phone.sees('下班打卡')

  // The second phone doesn't know that the teacher has already clocked in on the first.
  await second.tap('上班打卡')
  await answerDialog(second, EARLY)
  await second.sees('正常')
  await second.tap('统计')
  await second.sees(/上班打卡时间: 07:5/)
  await second.tap('月')
  await second.tap('上一月')
  await second.sees(/迟到\d+分钟/)
})

journey(
  'a punch out of range is approved, and a forgotten one added',
  async ({ phone, school, anotherPhone }) => {
    beforeWork(school)
    await arrive(phone, school, 'teacher', INSTITUTE)
    await phone.sees('外勤打卡')
    await phone.tap('外勤打卡')
    await answerDialog(phone, '外勤打卡?')
    await phone.sees('外勤待审核')

    const admin = await anotherPhone()
    await arrive(admin, school, 'admin', CAMPUS)
    await admin.tap('统计')
    await admin.tap('团队统计')
    await admin.sees(/\d+\/\d+/)
    await admin.tap('外勤')
    await admin.tap('林晓琳')
    await admin.longPress('待审核')
    await answerDialog(admin, '通过外出审核?')
    await admin.type('请输入更正备注', '参加教研')
    await admin.tap('提交')
    await admin.sees('已审核')
    await phone.tap('统计')
    await phone.sees('外勤已审核')
    await phone.sees('备注:外勤说明(参加教研)')

    await admin.back()
    await admin.tap('月')
    await admin.tap('上一月')
    const tile = admin.page.getByRole('button', { name: /^\d+ 缺卡$/ })
    const before = parseInt(await tile.innerText())
    await tile.click()
    await admin.tap('林晓琳')
    await admin.longPress(admin.page.getByText(/班时间\(/).first())
    await answerDialog(admin, '确认重置为正常状态?')
    await admin.tap('请选择打卡时间')
    await answerDialog(admin, '选择时间')
    await admin.type('请输入更正备注', '忘记打卡')
    await loseReply(admin, '/Electronic.Clockinfo/replaceAdd')
    await admin.tap('提交')
    await admin.sees('请检查网络是否正常')
    await admin.type('请输入更正备注', '忘记打卡，当天监考')
    await admin.tap('提交')
    await admin.sees('备注：忘记打卡')
    await admin.tap('另外提交一份')
    await admin.sees('已打卡')
    await admin.seesNo('备注(必填)')
    const { clocktime, clockinfo } = school.school.clockin.punches.at(-1)!
    expect(timeText(clocktime)).toContain(clockinfo)
    await admin.tap('林晓琳')
    await admin.sees('林晓琳打卡详情')
    await admin.back()
    await admin.sees('林晓琳缺卡详情')
    await admin.back()
    await admin.page.getByRole('button', { name: `${before - 1} 缺卡`, exact: true }).waitFor()
  },
)

journey('of two heads who correct the same punch, the second sees the first one’s remark', async (scene) => {
  const { phone, school, anotherPhone } = scene
  beforeWork(school)
  const second = await anotherPhone()
  const late = (head: Phone) => head.page.getByText(/班时间\(/).first()
  for (const head of [phone, second]) {
    await arrive(head, school, 'admin', CAMPUS)
    for (const name of ['统计', '团队统计', '月', '上一月']) await head.tap(name)
    await head.page.getByRole('button', { name: /^\d+ 迟到$/ }).waitFor()
    await head.tap('林晓琳')
    await head.longPress(late(head))
    await answerDialog(head, '确认重置为正常状态?')
  }
  await phone.type('请输入更正备注', '参加教研')
  await phone.tap('提交')
  await phone.seesNo('备注(必填)')
  const count = await second.page.getByText(/^迟到\d+次$/).innerText()
  await second.type('请输入更正备注', '忘记打卡')
  await second.tap('提交')
  await answerDialog(second, '备注：参加教研', '返回')
  await second.seesNo(count)
  expect(school.school.clockin.punches.map(({ reason }) => reason)).not.toContain('忘记打卡')
  await second.tap('提交')
  await second.seesNo('备注(必填)')
  expect(school.school.clockin.punches.map(({ reason }) => reason)).toContain('忘记打卡')
})

journey('the gate keeper punches with a photo', async ({ phone, school }) => {
  beforeWork(school)
  await arrive(phone, school, 'gate', CAMPUS)
  await phone.sees('(位置微调)')
  const photo = {
    name: 'gate.png',
    mimeType: 'image/png',
    buffer: await phone.page.screenshot({ scale: 'css' }),
  }
  phone.expectTrouble(/Base\/upload/)
  await phone.page.route('**/Base/upload*', (route) => route.abort(), { times: 1 })
  await phone.pickFile('上班打卡', photo)
  await phone.sees('照片上传失败')
  const release = await holdRequests(phone.page, '/Base/upload')
  await phone.tap('重新上传')
  await phone.tap('确定')
  await phone.sees('是否重新上传图片')
  release()
  await phone.seesNo('是否重新上传图片')
  await phone.page.locator('img[aria-busy=false]').waitFor()
  await phone.tap('确定')
  await answerDialog(phone, '确认打卡')
  await phone.sees(/迟到\d+分钟/)
  expect(school.school.clockin.punches.at(-1)?.image).toMatch(/\.png$/)
})

journey('the assistant punches when the app opens at the school', async ({ phone, school }) => {
  beforeWork(school)
  const notices: string[] = []
  await phone.page.exposeFunction('noticeShown', (text: string) => notices.push(text))
  await phone.page.addInitScript(`window.Notification = class extends EventTarget {
    static permission = 'granted'
    static requestPermission = async () => 'granted'
    constructor(title, { body } = {}) { super(); if (body) noticeShown(body).then(() => (window.wasNotified = true)) }
  }`)
  const { punches } = school.school.clockin
  const before = punches.length
  await arrive(phone, school, 'teacher', CAMPUS)
  await phone.tap('辅助打卡')
  await answerDialog(phone, '打开辅助自动打卡吗？')
  await phone.page.getByRole('switch', { checked: true }).waitFor()
  await phone.page.goto('about:blank')
  await phone.open()
  await phone.page.waitForFunction('window.wasNotified')
  expect(notices).toEqual(['08:00已打卡!'])
  expect(punches.slice(before)).toMatchObject([
    { uniquecode: named(school.school, 'teacher').uniquecode, status: 1 },
  ])
})
