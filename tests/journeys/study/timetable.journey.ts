/*
 * Puts two phones on one timetable and checks that what one does shows on the other, and that a
 * clash or a lost reply leaves both usable. `openTimetable` brings a phone to the point where its
 * socket is logged in, since a change made earlier might not reach it. `period` then finds the
 * lessons by the start of their names. Some journeys change the service's data directly, which has
 * to happen before the phones load it.
 */
import { journey } from '../journey.ts'
import { holdRequests, limitPages, loseReply } from '../network.ts'
import type { Phone } from '../phone.ts'
import { answerDialog } from '../steps.ts'
import { openFromWorkbench } from './workbench.ts'

const FORTNIGHT = '【七年级1班】单双周课程表'

/**
 * Matches the start of the name, so 星期一第4节 finds the period whether it is free or taken, while
 * 星期一第4节 语文 finds it only once that lesson is in it.
 */
const period = ({ page }: Phone, name: string) => page.getByRole('button', { name: new RegExp(`^${name}`) })

async function pick(phone: Phone, field: string, option: string) {
  await phone.page.getByRole('combobox', { name: field }).click()
  await phone.page.getByRole('option', { name: option }).click()
}

async function swipeRow(phone: Phone, title: string, action: string) {
  await phone.tap('课表列表')
  const row = phone.page.getByRole('dialog').getByText(title)
  // A trial click only makes the checks before a click, among them that the row has stopped
  // moving. Without it, the drag could start while the dialog is still sliding in and miss the
  // row.
  await row.click({ trial: true })
  await phone.drag(row, { x: -140 })
  await phone.tap(action)
}

/** Opens the timetables, and waits until the socket is logged in and the contacts have been loaded. */
async function openTimetable(phone: Phone, account: string) {
  // The app may still be being built, which can take longer than the socket may.
  await phone.address()
  // Set up before the page opens and awaited only afterwards, as the socket may connect and log in
  // while the steps in between still run.
  const loggedIn = phone.page
    .waitForEvent('websocket')
    .then((socket) =>
      socket.waitForEvent('framereceived', ({ payload }) => payload.includes('"type":"login"')),
    )
  await openFromWorkbench(phone, account, '课程安排')
  await loggedIn
  await phone.sees(FORTNIGHT)
}

journey('two teachers fill in one timetable', async ({ phone: admin, anotherPhone }) => {
  const teacher = await anotherPhone()
  await Promise.all([openTimetable(admin, 'admin'), openTimetable(teacher, 'teacher')])
  await period(teacher, '星期一第4节').click()
  await teacher.sees(/^不可编辑$/)
  await teacher.tap(FORTNIGHT)
  await teacher.sees('发布者方可编辑')

  await admin.tap('协同编辑')
  await admin.sees('协同编辑已打开')
  await teacher.sees('(可编辑)')
  await period(teacher, '星期一第2节 数学').click()
  await teacher.sees('不可编辑其它人')
  await period(teacher, '星期一第4节').click()
  await teacher.tap('已选1')
  // The reply to the teacher's request gets lost, yet the lesson appears. Confirming again then
  // has to succeed: the period is taken, but by the teacher's own lesson.
  await loseReply(teacher, '/Course.TimetableItem/add')
  await teacher.tap('确定')
  await period(teacher, '星期一第4节 语文').waitFor()
  await teacher.tap('确定')
  await period(admin, '星期一第4节 语文').waitFor()

  await teacher.sees('已选0')
  await period(teacher, '星期一第4节 语文').click()
  await teacher.tap('已选1')
  await teacher.sees('清空')
  // Ends joint editing while the teacher has the lesson's settings open. They have to close and
  // the selection has to go, or the teacher could still send a change.
  await admin.tap('协同编辑')
  await teacher.sees('发布者取消编辑')
  await teacher.seesNo('课时设置')
  await teacher.sees('已选0')

  await period(admin, '星期一第4节').click()
  await admin.tap('已选1')
  await pick(admin, '学科', '英语')
  await loseReply(admin, '/Course.TimetableItem/add')
  await admin.tap('确定')
  await period(admin, '星期一第4节 英语').waitFor()
  // The publisher isn't asked about the own lesson.
  await pick(admin, '学科', '数学')
  await admin.tap('确定')
  await period(teacher, '星期一第4节 数学').waitFor()
})

journey(
  'of two teachers who take one period, the slower one is told, and keeps the others',
  async ({ phone, anotherPhone, school }) => {
    school.school.study.timetables[0].status = 1
    const colleague = await anotherPhone()
    // Without the socket, the phone hears nothing of the colleague's lesson.
    await phone.page.routeWebSocket(/./, () => {})
    await Promise.all([
      openFromWorkbench(phone, 'teacher', '课程安排'),
      openTimetable(colleague, 'colleague'),
    ])
    // Without the socket, the contacts are loaded later, and a lesson needs a teacher.
    await phone.sees(FORTNIGHT)
    for (const number of [1, 2]) await period(phone, `星期六第${number}节`).click()
    await phone.tap('已选2')
    const release = await holdRequests(phone.page, '/Course.TimetableItem/add')
    const isSent = phone.page.waitForRequest('**/api/Course.TimetableItem/add*')
    await phone.tap('确定')
    // The request has to be on its way before the colleague starts. Otherwise the phone might not
    // yet have sent its claim to both periods, and there would be no race.
    await isSent
    await period(colleague, '星期六第1节').click()
    await colleague.tap('已选1')
    await colleague.tap('确定')
    await period(colleague, '星期六第1节 英语').waitFor()
    // Only now does the request for periods 1 and 2 go on, after the colleague has taken the
    // first. Of the two selected, the second stays selected, which 已选1 shows, and can be sent by
    // itself.
    release()
    await phone.sees('不可编辑其它人')
    await period(phone, '星期六第1节 英语').waitFor()
    await phone.sees('已选1')
    await phone.tap('确定')
    await period(phone, '星期六第2节 语文').waitFor()
  },
)

journey(
  'a timetable is created, changed, copied and deleted under a colleague’s hands',
  async ({ phone, anotherPhone }) => {
    const teacher = await anotherPhone()
    await Promise.all([openTimetable(phone, 'admin'), openTimetable(teacher, 'teacher')])
    await phone.tap('课表列表')
    await phone.tap('新建')
    await phone.tap('年级')
    await phone.tap('确定')
    await phone.sees('未选择班级或年级')
    await phone.tap('班级')
    await pick(phone, '班级', '七年级2班')
    await phone.type('请输入课程标题', '期中课表')
    // Class and title aren't entered again after the reload, so both have to come back from the
    // draft.
    await phone.page.reload()
    await phone.tap('一键清空')
    await phone.page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
    await phone.seesNo('一键清空时间吗？')
    await phone.tap('确定')
    await phone.sees('课程时间不能为空')
    await phone.page.getByRole('button', { name: '减少' }).last().click()
    await phone.tap('第3节')
    await phone.page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
    await phone.seesNo('选择时间')
    await phone.tap('确定')
    // The title typed was 期中课表, and the heading reads 期中课程表. Further down, 期末 alone becomes 期末课程表,
    // so the ending is added once and not doubled.
    await phone.sees('【七年级2班】期中课程表')
    await phone.sees(/^10:45$/)

    await phone.tap('【七年级2班】期中课程表')
    await phone.sees('08:00-08:45')
    // The locator is looked up anew for each click, so it finds the last visible button even if
    // the first click has changed the form.
    const more = phone.page.getByRole('button', { name: '增加' }).filter({ visible: true }).last()
    for (let added = 0; added < 2; added++) await more.click()
    await phone.tap('第8节')
    await answerDialog(phone, '选择时间')
    await phone.sees('17:00-17:45')
    await phone.type('请输入课程标题', '期末')
    await phone.tap('确定')
    await phone.sees('【七年级2班】期末课程表')

    await swipeRow(phone, '【八年级】', '复制')
    await phone.sees('07:50-08:30')
    await phone.type('请输入课程标题', '夏季')
    await phone.tap('确定')
    await phone.sees('【八年级】夏季课程表')
    // A lesson in the new timetable shows that copying takes the lessons along, not just the
    // times.
    await period(phone, '星期一第1节 数学').waitFor()

    await teacher.tap('课表列表')
    await teacher.tap('复习周')
    await teacher.tap('关闭')
    await teacher.sees('(可编辑)')
    await period(teacher, '星期二第1节').click()
    await teacher.tap('已选1')
    await teacher.sees('课时设置')
    // The teacher has this timetable open with a period selected. The deletion has to close the
    // settings, clear the selection and take the timetable off the screen.
    await swipeRow(phone, '复习周', '删除')
    await phone.tap('确定')
    await teacher.seesNo('课时设置')
    await teacher.sees('已选0')
    await teacher.seesNo('复习周')
  },
)

journey('the last timetable goes from a colleague’s screen, too', async ({ phone, anotherPhone, school }) => {
  // Leaves just the first timetable, the one deleted below, so that no other can take its place on
  // the colleague's screen.
  school.school.study.timetables.splice(1)
  const teacher = await anotherPhone()
  await Promise.all([openTimetable(phone, 'admin'), openTimetable(teacher, 'teacher')])
  await swipeRow(phone, FORTNIGHT, '删除')
  await phone.tap('确定')
  await teacher.sees('没有课程表')
})

journey(
  'former timetables are all listed where the service sends ten on a page',
  async ({ phone, school }) => {
    const { timetables } = school.school.study
    const [newest] = timetables
    // Twelve more timetables don't fit on a page of ten. Each starts a week, 604800 seconds,
    // before the previous one, so 往期12 is the oldest at 7257600 seconds before the newest. Seeing
    // it shows that the list went beyond the first page.
    for (let week = 1; week <= 12; week++)
      timetables.push({
        ...newest,
        id: 5000 + week,
        title: `往期${week}`,
        starttime: newest.starttime - week * 7 * 24 * 3600,
      })
    await limitPages(phone)
    await openTimetable(phone, 'teacher')
    await phone.tap('课表列表')
    await phone.sees(/往期12/)
  },
)
