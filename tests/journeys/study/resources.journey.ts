/*
 * Takes parents, a guest and an office account through the school's own, shared and recommended
 * lessons, and checks what each of them can see and do there. The labels of the filter tell which
 * grade and subject are in force. Where the number of requests matters, `requestsTo` records them
 * from the start, and the journey compares it after repeating a step.
 */
import { expect } from 'vitest'
import { journey } from '../journey.ts'
import { holdRequests } from '../network.ts'
import type { Phone } from '../phone.ts'
import { openFromWorkbench, requestsTo } from './workbench.ts'

/**
 * Opens the filter by its label, taps the chips in the given order and confirms. Callers pass 八年级
 * before 七年级, so the later choice has to replace the earlier: the label then reads 年份·七年级 and not
 * both.
 */
async function filter(phone: Phone, ...chips: string[]) {
  await phone.tap('年份·')
  for (const chip of chips) await phone.tap(chip)
  await phone.tap('确定')
}

journey('a parent finds a lesson, previews its documents and reacts', async ({ phone }) => {
  const conversions = requestsTo(phone, '/base/convert')
  await openFromWorkbench(phone, 'parent', '本校资源')
  await filter(phone, '八年级', '七年级', '上册')
  await phone.sees('年份·七年级·语文·统编版·上册')
  await phone.tap('春')
  await phone.tap('春（朗读与赏析）')
  await phone.sees('朗读课文两遍')
  await phone.tap('教案')
  await phone.tap('教学设计')
  // The document is opened twice but may be converted only once, so the second preview has to use
  // the first result.
  for (let time = 0; time < 2; time++) {
    await phone.tap('点击预览')
    await phone.sees('1 / 2')
    await phone.back()
  }
  expect(conversions).toHaveLength(1)

  await phone.tap('课堂课件')
  await phone.tap('点击预览')
  await phone.sees('上传源文件损坏')
  await phone.tap('朗读评分表')
  // Waits for the report and taps at the same time, as the request may leave at once. Its note
  // joins the message and the path of the missing file with a `|`.
  const [report] = await Promise.all([phone.page.waitForRequest('**/Soft.Bug/add'), phone.tap('点击预览')])
  expect(report.postDataJSON().note).toBe('源文件不存在|/uploads/file/spring-marks.xlsx')
  await phone.tap('教学设计')
  await phone.tap('点击下载')
  await phone.sees('保存路径:')

  await phone.tap('评分')
  await phone.page.getByRole('group', { name: '我的评分' }).getByRole('radio').last().click()
  await phone.sees('4.5分')
  await phone.tap('点赞')
  await phone.sees('点赞成功')
  await phone.tap('收藏')
  await phone.page.getByRole('button', { name: '收藏', pressed: true }).waitFor()
  // The dialog marks the current teacher as pressed, so the click goes to the other one. A
  // favourite belongs to one teacher's lesson: after the change the heart has to be empty again.
  await phone.tap('切换教师')
  await phone.page.getByRole('dialog').locator('[aria-pressed=false]').click()
  await phone.tap('确定')
  await phone.sees('预习“春”')
  await phone.page.getByRole('button', { name: '收藏', pressed: false }).waitFor()
})

journey('a parent listens to the library and looks at shared lessons', async ({ phone }) => {
  const reports = requestsTo(phone, '/Course.Title/addPlay')
  const plays = (count: number) => phone.page.getByRole('img', { name: `播放${count}次` }).waitFor()
  await openFromWorkbench(phone, 'parent', '共享资源')
  await phone.tap('古诗诵读')
  await phone.tap('春晓')
  await phone.sees('春晓·范读')
  await phone.tap('江雪')
  await plays(23)
  for (const control of ['播放', '暂停', '播放']) await phone.tap(control)
  await plays(24)
  await phone.tap('江雪·跟读')
  await phone.tap('暂停')
  // Pausing, resuming and going on to the second recording must not count as further plays: 23 has
  // become 24, with a single report.
  expect(reports).toHaveLength(1)
  await phone.back()

  await phone.tap('传统节日')
  await phone.tap('清明')
  await phone.sees('清明既是节气')
  await phone.page.getByRole('searchbox').last().fill('重')
  await phone.page.keyboard.press('Enter')
  await phone.seesNo('冬至')
  await phone.tap('重阳')
  await phone.seesNo('清明既是节气')
  await phone.tap('取消')
  await phone.sees('冬至')
  await phone.back()

  await phone.tap('分享资源')
  await filter(phone, '八年级', '七年级')
  await phone.tap('猫')
  await phone.tap('春')
  await phone.tap('春（比喻的妙用）')
  await phone.sees('主讲:晨光初级中学 沈知远')
  await phone.back()
  await phone.tap('推荐资源')
  await phone.sees('四季美景 春')
  // Holds back the lesson, so that the tab is tapped before its content is there. The choice has
  // to survive the arrival, as the second video is then tapped without choosing the tab again.
  const bringLesson = await holdRequests(phone.page, '/Course.Plan/schoolInView')
  await phone.tap('四季美景 春')
  await phone.tap('视频教程')
  bringLesson()
  await phone.tap('视频教程2')
  await phone.page.locator('video[src$="pendulum.mp4"]').waitFor()
})

journey('a guest reads a recommended lesson, without any way to react', async ({ phone }) => {
  await phone.open('/pages/login/login')
  await phone.tap('游客登录')
  await phone.page.getByRole('tab', { name: '工作台' }).click()
  await phone.tap('数学')
  await phone.tap('七年级')
  await phone.sees('年份·七年级·数学·版本·学期')
  await phone.seesNo('分享资源')
  await phone.tap('有理数 正数和负数')
  await phone.sees('5.0分')
  // `count` doesn't wait, so the rating has to be on the page first. Otherwise 0 would only mean
  // that nothing has loaded yet.
  expect(await phone.page.getByRole('button', { name: '点赞' }).count()).toBe(0)
})

journey(
  'who has no class starts on the grade with lessons, and reads the rating as it is',
  async ({ phone }) => {
    await openFromWorkbench(phone, 'office', '本校资源')
    await phone.sees('年份·七年级·语文·版本·学期')
    await phone.tap('春')
    await phone.tap('春（朗读与赏析）')
    // The rating has to be told as 4.3, not rounded to half a star, such as 4.5.
    await phone.page.getByRole('img', { name: '4.3星' }).waitFor()
  },
)
