/*
 * Covers the work log and the class notices while they are written on one or more phones. Many
 * journeys disturb the connection at a chosen moment by going offline or by refusing, holding or
 * losing a request, then check that typed text survives and is stored only once. A disturbance has
 * to be in place before the tap that sends the request. Where the week matters, the clocks of the
 * service and of the page are moved together.
 */
import { expect, vi } from 'vitest'
import { DAY, named } from '../../../service/core/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests, loseReply } from '../network.ts'
import type { Phone } from '../phone.ts'
import { leaveApp, returnToApp } from '../plugin.ts'
import { card, chooseInMenu, filesAreUploaded, picture, write } from '../steps.ts'
import { pickNow, select } from './steps.ts'

const LOG = '/pages_teach/job/job'
const NOTICES = '/pages_teach/classnotice/index'
const PLAN = '带学生去图书馆上阅读课。'

/**
 * Waits until the `.blocker` element has left the page, which the journeys do before they swipe or
 * tap the calendar.
 */
const calendarIsFree = ({ page }: Phone) => page.locator('.blocker').waitFor({ state: 'detached' })

/**
 * Drags from right to left, 30 pixels above the title row, to turn the calendar to the following
 * week. The ten steps give the page a series of moves to follow instead of a single jump.
 */
async function showNextWeek({ page }: Phone) {
  const box = await page.locator('.title-row').boundingBox()
  const y = (box?.y ?? 0) - 30
  await page.mouse.move(320, y)
  await page.mouse.down()
  await page.mouse.move(40, y, { steps: 10 })
  await page.mouse.up()
}

journey('a plan outlives a dead spot and is read by a colleague', async ({ phone, school, anotherPhone }) => {
  phone.expectTrouble(/INTERNET_DISCONNECTED|WebSocket/)
  await comeBackAs(phone, 'teacher', LOG)
  await phone.sees('完成第二单元教学，默写过关率九成。')
  await write(phone, PLAN, 1)
  await calendarIsFree(phone)
  await phone.page.context().setOffline(true)
  // The plan cannot be stored offline, so the swipe must not leave this week. 回到今天 stays hidden
  // and the plan stays visible. Once the network is back, the save has to happen without another
  // tap.
  await showNextWeek(phone)
  await phone.sees('网络连接不可用')
  await phone.page.getByRole('button', { name: '回到今天' }).waitFor({ state: 'hidden' })
  await phone.sees(PLAN)
  await phone.page.context().setOffline(false)
  await phone.sees('保存成功')

  await calendarIsFree(phone)
  await phone.page.locator('.title-row').getByText('日', { exact: true }).click()
  await phone.sees('今日工作计划')
  await write(phone, '借阅证发到每个人。')
  // The wait is set up before 预览 is tapped, since a quick answer could otherwise be missed. The
  // leader may open the log only after this answer, or the day's text might not be stored yet.
  const saved = phone.page.waitForResponse(/dayJob/)
  await phone.tap('预览')
  await saved

  const leader = await anotherPhone()
  await comeBackAs(leader, 'leader', `${LOG}?othercode=${named(school.school, 'teacher').uniquecode}`)
  await leader.sees(PLAN)
  await leader.sees('借阅证发到每个人。')
  // With no editable element on the page, the leader can read the teacher's log but not type in
  // it.
  expect(await leader.page.locator('[contenteditable]').count()).toBe(0)
})

journey('back saves the log, also what was added after a refused save', async ({ phone, school }) => {
  await comeBackAs(phone, 'teacher', LOG)
  await phone.sees('完成第二单元教学，默写过关率九成。')
  // Only the first save is refused. Going back must then keep the page open so that the text can
  // still be changed, and the second way back stores the new text and closes the page.
  await phone.page.route(/Job\/add/, (route) => route.fulfill({ json: { status: 400, msg: '服务正忙' } }), {
    times: 1,
  })
  await write(phone, '上阅读课', 1)
  await phone.back()
  await phone.sees('服务正忙')
  await write(phone, PLAN, 1)
  await phone.back()
  await phone.seesNo('本周工作计划')
  await phone.open(LOG)
  await phone.sees(PLAN)

  // A Sunday at the end of the year: the next week belongs to both years.
  school.school.clock.set('2026-12-27 12:00')
  // The service's clock counts seconds and the browser's counts milliseconds. Both must name the
  // same day, or the page would show a different week from the service.
  await phone.page.clock.setSystemTime(school.school.clock.now() * 1000)
  await phone.page.reload()
  await phone.sees('(第52周)')
  await calendarIsFree(phone)
  await showNextWeek(phone)
  // The week from 28 December to 3 January counts as week 1 of 2027 here, whereas ISO 8601 would
  // number it week 53 of 2026. The placeholder has to follow the same count.
  await phone.sees('(第01周)')
  await phone.page.getByPlaceholder('默认如2027年1周').waitFor()
})

journey(
  'what is typed on while the log is being saved, or after a lost answer, is saved without a question',
  async (scene) => {
    const { phone, school } = scene
    const save = () => phone.page.getByRole('button', { name: '提交' }).last().click()
    await comeBackAs(phone, 'teacher', LOG)
    await phone.sees('完成第二单元教学，默写过关率九成。')
    await write(phone, '上阅读课', 1)
    // The first save hangs until `release` is called, so the longer text is typed and submitted
    // while the shorter one is still on its way. The longer one has to be stored in the end.
    const release = await holdRequests(phone.page, '/Electronic.Job/add')
    await save()
    await phone.sees('正在保存中...')
    await write(phone, '上阅读课，借书', 1)
    await save()
    release()
    const { jobs } = school.school.office
    await vi.waitFor(() => expect(jobs.map(({ content }) => content)).toContain('<p>上阅读课，借书</p>'))
    await calendarIsFree(phone)

    await write(phone, '上阅读课，还书', 1)
    // The service may have stored this text although the page was told nothing. The next save has
    // to accept that version as its own, without asking, and leave a single log with the final
    // plan.
    await loseReply(phone, '/Electronic.Job/add')
    await save()
    await phone.sees('请检查网络是否正常')
    await write(phone, PLAN, 1)
    await save()
    await phone.sees('保存成功')
    expect(jobs.filter(({ content }) => content.includes(PLAN))).toHaveLength(1)
  },
)

journey('a restored plan is stored before another day is shown', async ({ phone, school }) => {
  phone.expectTrouble(/Job\/add/)
  await comeBackAs(phone, 'teacher', LOG)
  await phone.sees('完成第二单元教学，默写过关率九成。')
  // Every save fails until `unroute`, so at the reload the plan exists only on the phone and has
  // to be restored from there.
  await phone.page.route(/Job\/add/, (route) => route.abort())
  await write(phone, PLAN, 1)
  await phone.page.reload()
  await phone.sees('已恢复上次未提交的内容')
  await phone.page.unroute(/Job\/add/)
  await calendarIsFree(phone)
  // Holding the loading of logs keeps the page in its waiting state long enough for the message to
  // be seen. When the day finally appears, the plan of the week must already be stored, and only
  // once.
  const release = await holdRequests(phone.page, '/Electronic.Job/getMemJob')
  await phone.page.locator('.title-row').getByText('日', { exact: true }).click()
  await phone.sees('正在保存，请稍等')
  release()
  await phone.sees('今日工作计划')
  expect(school.school.office.jobs.filter(({ content }) => content.includes(PLAN))).toHaveLength(1)
})

journey('a log that stayed open over the weekend begins the new week', async ({ phone, school }) => {
  await comeBackAs(phone, 'teacher', LOG)
  await phone.sees('完成第二单元教学，默写过关率九成。')
  await write(phone, PLAN, 1)
  // No button is tapped here: leaving the app has to be enough to save the plan.
  await leaveApp(phone)
  await phone.sees('保存成功')
  // Seven days pass while the app is in the background. On return the page has to offer an empty
  // plan for the new week, and the old plan must not be stored a second time under it.
  school.school.clock.advance(7 * DAY)
  await phone.page.clock.setSystemTime(school.school.clock.now() * 1000)
  await returnToApp(phone)
  await phone.seesNo(PLAN)
  await phone.sees('计划完成的工作...')
  expect(school.school.office.jobs.filter(({ content }) => content.includes(PLAN))).toHaveLength(1)
})

journey(
  'a notice with a picture is published, read, withdrawn and edited',
  async ({ phone, anotherPhone }) => {
    // The angle brackets check that text is not taken for markup. The title has to appear
    // unchanged, while in the body <静夜思> is shown as 《静夜思》.
    const title = '背诵<古诗>'
    await comeBackAs(phone, 'teacher', NOTICES)
    await phone.sees('周五班会')
    await phone.tap('发布')
    await card(phone, '等级').getByPlaceholder('请输入标题').fill(title)
    await write(phone, '今晚背<静夜思>')
    await phone.tap('上传')
    const buffer = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="80" height="50"/>')
    await phone.tap('图片')
    await phone.pickFile('相册中选择', { name: '插图.svg', mimeType: 'image/svg+xml', buffer })
    await phone.page.getByRole('button', { name: '删除插图.svg' }).waitFor()
    await pickNow(phone, '请选择开始时间')
    await pickNow(phone, '请选择结束时间')
    await filesAreUploaded(phone)
    await phone.tap('提交')
    await phone.sees('未选择班级')
    await select(phone, '请选择班级', '1')
    await phone.back()
    await phone.tap('提交')
    await card(phone, title).getByText('今晚背《静夜思》').waitFor()

    const colleague = await anotherPhone()
    await comeBackAs(colleague, 'colleague', NOTICES)
    await colleague.tap(title)
    await colleague.sees(`[教学通知]${title}`)
    await card(colleague, '[教学通知]').getByAltText('插图.svg').waitFor()

    await chooseInMenu(phone, title, '取消发布')
    await card(phone, title).getByText('未发布').waitFor()
    await chooseInMenu(phone, title, '修改')
    // The picture must have come back into the form before the text is replaced, because the
    // changed notice has to keep it.
    await phone.page.getByRole('button', { name: '删除插图.svg' }).waitFor()
    await write(phone, '改背<春晓>')
    await phone.tap('修改')
    await card(phone, '改背《春晓》').getByAltText('插图.svg').waitFor()
  },
)

journey('a notice is published once, though its page is opened again before the answer', async (scene) => {
  const { phone, school } = scene
  const title = '周五大扫除'
  const heading = () => card(phone, '等级').getByPlaceholder('请输入标题')
  await comeBackAs(phone, 'teacher', NOTICES)
  await phone.tap('发布')
  await heading().fill(title)
  await select(phone, '请选择班级', '1')
  await phone.back()
  await pickNow(phone, '请选择开始时间')
  await pickNow(phone, '请选择结束时间')
  // The first submission gets no answer until `release`, so the page is left and opened again in
  // between. The second 提交 has to wait for the one under way and not send another notice.
  const release = await holdRequests(phone.page, '/Electronic.ClassNotice/add')
  await phone.tap('提交')
  await phone.sees('正在提交')
  await phone.back()
  await phone.tap('发布')
  // The title may come back a moment after the field appears, and `inputValue` reads it just once,
  // so the check is repeated until it holds.
  await vi.waitFor(async () => expect(await heading().inputValue()).toBe(title))
  await phone.tap('提交')
  await phone.sees('正在提交...')
  release()
  await phone.sees('发布成功')
  await vi.waitFor(async () => expect(await heading().inputValue()).toBe(''))
  expect(school.school.office.classNotices.filter((notice) => notice.title === title)).toHaveLength(1)
})

journey(
  'two devices change one notice: both pictures stay, and one title is chosen',
  async ({ phone, anotherPhone }) => {
    const laptop = await anotherPhone()
    const entitle = (device: Phone, title: string) =>
      card(device, '等级').getByPlaceholder('请输入标题').fill(title)
    const change = async (device: Phone, title: string, file: string, color: string) => {
      await entitle(device, title)
      await device.tap('上传')
      await device.tap('图片')
      await device.pickFile('相册中选择', picture(file, color))
      await device.page.getByRole('button', { name: `删除${file}` }).waitFor()
      await filesAreUploaded(device)
    }
    const edit = async (device: Phone, notice: string) => {
      await chooseInMenu(device, notice, '修改')
      await device.sees('紧急')
    }
    // Both devices open the form before either changes anything, so each edit starts from the same
    // saved notice.
    for (const device of [phone, laptop]) {
      await comeBackAs(device, 'teacher', NOTICES)
      await edit(device, '我的阅读计划')
    }
    await change(laptop, '周五班会：读书分享', '书架.svg', 'tan')
    await laptop.tap('修改')
    await card(laptop, '读书分享').waitFor()

    // Both devices have changed the title, so the phone has to ask. The pictures do not clash: the
    // phone added 书包.svg, the laptop added 书架.svg, and the notice must end up with both. The
    // phone's own title also has to survive the look at the saved version.
    await change(phone, '周五班会：我读过的书', '书包.svg', 'navy')
    await phone.tap('修改')
    await phone.sees('我的：周五班会：我读过的书')
    await phone.tap('返回查看')
    await phone.back()
    await edit(phone, '读书分享')
    await phone.page.getByRole('button', { name: '删除书架.svg' }).waitFor()
    await phone.tap('修改')
    await card(phone, '我读过的书').getByAltText('书架.svg').waitFor()
    await card(phone, '我读过的书').getByAltText('书包.svg').waitFor()

    // The second round takes the other answer. The phone saves first, and the laptop gives up its
    // own title for the saved one.
    await edit(laptop, '读书分享')
    await entitle(laptop, '周五班会')
    await edit(phone, '我读过的书')
    await entitle(phone, '周五班会：好书推荐')
    await phone.tap('修改')
    await card(phone, '好书推荐').waitFor()
    await laptop.tap('修改')
    await laptop.tap('用已保存的')
    await card(laptop, '好书推荐').waitFor()
  },
)

journey(
  'a notice that was deleted meanwhile says so, and is no longer in the list',
  async ({ phone, school }) => {
    const { classNotices } = school.school.office
    await comeBackAs(phone, 'teacher', NOTICES)
    const [{ title }] = classNotices
    await phone.sees(title)
    // The title was read before this line, because `shift` takes the notice out of the service's
    // own list. The page still shows it and learns of the loss only when it is tapped.
    classNotices.shift()
    await phone.tap(title)
    await phone.sees('没有找到这条记录')
    await phone.tap('返回')
    await phone.seesNo(title)
  },
)
