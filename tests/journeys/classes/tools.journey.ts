import { expect, vi } from 'vitest'
import { dateText, DAY, named } from '../../../service/core/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { loseReply } from '../network.ts'
import { PATIENCE, type Phone } from '../phone.ts'
import { openTerminal, scan } from '../scanning.ts'
import { answerDialog } from '../steps.ts'
import { photo } from './photo.ts'

/** Changes the last day of the semester, and saves it. */
async function endOn28th(phone: Phone) {
  await phone.tap('本学期结束时间：')
  const day = phone.page.locator('.van-picker-column:visible').last()
  await day.locator('.van-picker-column__item--selected').click({ trial: true })
  await day.getByText(/^28日?$/).click()
  await phone.tap('确定')
  await phone.tap('设置学期时间')
}

journey('a picture and a link reach a terminal once', async ({ phone }) => {
  await phone.page.route('http://www.a.cn/', (route) =>
    route.fulfill({ headers: { 'access-control-allow-origin': '*' } }),
  )
  await comeBackAs(phone, 'teacher', '/pages_tool/sendfile')
  const terminal = await openTerminal(phone)
  await phone.tap('图片')
  await phone.pickFile('相册中选择', photo)
  await phone.sees('一键清空')
  await phone.tap('链接')
  await phone.type('请输入链接', ' www.a.cn/ ')
  await phone.tap('添加')
  await phone.page
    .locator('.qor-cell')
    .getByRole('button', { name: /编辑|修改/ })
    .click()
  await phone.type('请输入标题', '课件')
  await phone.page.getByRole('button', { name: '修改', exact: true }).last().click()
  await scan(phone, `airDrop+${terminal.id}`, '扫描教学端二维码')
  await phone.sees('(连接成功)')
  await phone.doubleTap(phone.page.getByRole('button', { name: '文件投送' }))
  await phone.sees('文件已投送')
  await phone.seesNo('文件已投送')
  const data = {
    image: [{ name: photo.name }],
    link: [{ name: '课件', url: 'http://www.a.cn' }],
    popup: false,
  }
  await vi.waitFor(() => expect(terminal.heard).toMatchObject([{ action: 'sendfile', data }]), PATIENCE)

  terminal.close()
  await phone.tap('文件投送')
  await phone.sees('对方不在线')
})

journey(
  'a colleague’s countdown is edited after the same question as one’s own',
  async ({ phone, school }) => {
    const { classids } = school.school.classTools.countdays.find(({ title }) => title === '家长会')!
    await comeBackAs(phone, 'colleague', `/pages_tool/countday/countday?id=${classids}`)
    await phone.drag('家长会', { x: -150 })
    await phone.tap('修改')
    await answerDialog(phone, '确认修改')
    await phone.type('备注说明,可不填', '改在报告厅')
    await phone.tap('修改')
    await answerDialog(phone, '确认修改')
    await phone.sees('只能')
    expect(await phone.page.getByPlaceholder('备注说明,可不填').inputValue()).toBe('改在报告厅')
  },
)

journey('countdowns are published and pinned; passwords and semesters are set', async ({ phone, school }) => {
  await comeBackAs(phone, 'teacher', '/pages_tool/countday/countday')
  await phone.sees(/\d+天\d+时\d+分\d+秒/)
  // Changed on another device since the list was loaded: pinning must not undo it.
  const meeting = school.school.classTools.countdays.find(({ title }) => title === '家长会')!
  meeting.info = '改在报告厅'
  await phone.drag('家长会', { x: -150 })
  await phone.tap('置顶')
  await phone.tap('确定')
  await phone.sees('— 家长会(班) —')
  await phone.sees('15:30')
  await phone.sees('备注:改在报告厅')
  expect(meeting).toMatchObject({ top: 1, info: '改在报告厅' })
  // Waits until the overlay of the closing dialog is gone: it would take the touch.
  await phone.page.getByText('— 期末考试(校) —').hover({ trial: true })
  await phone.drag('— 期末考试(校) —', { x: -150 })
  await phone.tap('取消置顶')
  await phone.tap('确定')
  await phone.seesNo('— 期末考试(校) —')
  await phone.tap('发布')
  await phone.tap('请选择班级')
  await phone.tap('七年级1班')
  await phone.page.touchscreen.tap(5, 600)
  await phone.type('请输入标题', '诗歌朗诵')
  await phone.page.locator('.qor-pick-field button').click()
  await phone.tap('确定')
  await phone.tap('提交')
  await phone.sees('确认提交')
  // On a bad line, the list doesn't arrive. The next try must not bring the one from before.
  phone.expectTrouble(/Countday/)
  const list = '**/*Countday/index*'
  await phone.page.route(list, (route) => route.abort())
  await phone.page.getByRole('button', { name: '确定' }).last().click()
  await phone.sees('重试')
  await phone.page.unroute(list)
  const renewed = phone.page.waitForRequest(/Countday\/index.*refresh=1/)
  await phone.tap('重试')
  await renewed
  await phone.tap('已结束')
  await phone.sees('诗歌朗诵')

  // Only the head and the dean (role 2) may change semesters, as the school's statistics depend on them.
  named(school.school, 'teacher').role_id += ',2'
  await comeBackAs(phone, 'teacher', '/pages_tool/sharepwd')
  await phone.sees('(已分享3人次)')
  await phone.sees('班级密码：')
  await phone.type('请输入密码或随机密码', '123')
  await phone.tap('生成共享密码')
  await phone.tap('确定')
  await phone.sees('密码应为6到20位')
  await phone.tap('生成班级密码')
  await phone.tap('确定')
  await loseReply(phone, '/Unit.Semester/add')
  await phone.tap('设置学期时间')
  await phone.sees('请检查网络是否正常')
  await phone.tap('设置学期时间')
  await phone.sees('设置成功')
  await phone.sees(school.school.classes.find(({ id }) => id === 14)!.tmppwd)
  await phone.page.reload()
  const [semester] = school.school.semesters
  await phone.sees(dateText(semester.starttime))

  // The start that somebody else sets meanwhile stays, and an end that both have changed is asked about.
  const start = (semester.starttime += DAY)
  const end = (semester.endtime -= DAY)
  await endOn28th(phone)
  await phone.sees(`已保存：${dateText(end)}`)
  await phone.tap('用我的')
  await vi.waitFor(() => expect(semester.endtime).toBe(end - 2 * DAY), PATIENCE)
  expect(semester.starttime).toBe(start)
})

journey('a change to a semester that is refused doesn’t come back', async ({ phone, school }) => {
  await comeBackAs(phone, 'colleague', '/pages/mine/mine')
  await phone.tap('教学辅助')
  await phone.type('请输入密码或随机密码', '123')
  await endOn28th(phone)
  await phone.sees('请找校长或教务主任修改')
  await phone.back()
  await phone.tap('教学辅助')
  await phone.sees(dateText(school.school.semesters[0].endtime))
})
