/*
 * Plays the life of office tasks in a browser, from publishing and handing on to checking, drafts
 * and lost connections. A journey signs one or more phones in at the task board or one of its
 * forms, acts through the labels on the screen and waits for text before going on, so these waits
 * are what keeps several phones in step. Several journeys also reach into `school.school.office`,
 * either to see what was really stored or to change a record while a form is open.
 */
import { expect } from 'vitest'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { loseReply, requestFails } from '../network.ts'
import { tapOn, type Phone } from '../phone.ts'
import { card, chooseInMenu, write } from '../steps.ts'
import { pickNextYear, pickNow } from './steps.ts'

const BOARD = '/pages_teach/task/index'
const TITLE = '期末教学总结'

/**
 * Expects the form to be open and leaves it open, because going back closes the list of options. A
 * name given as a string also matches longer names that contain it, so `place` says which match to
 * take, counted from 0.
 */
async function chooseReceiver(phone: Phone, project: string, place = 0) {
  await phone.tap('请选择负责人')
  await phone.page.getByRole('option', { name: project }).nth(place).click()
  await phone.back()
}

/**
 * Needs the upload form to be open. It returns only after the page reports success, so a step on
 * another phone can count on the submission being there.
 */
async function submit(phone: Phone, note: string) {
  await phone.type('请输入上传说明', note)
  await phone.tap('提交任务')
  await phone.sees('提交成功')
}

journey(
  'a task is published, handed on, returned, submitted again and rated',
  async ({ phone: admin, anotherPhone }) => {
    const [leader, office] = [await anotherPhone(), await anotherPhone()]
    // Both boards are open before the task exists. Nothing here reloads the leader's board, so the
    // new task has to reach it while it is open.
    await Promise.all([comeBackAs(admin, 'admin', BOARD), comeBackAs(leader, 'leader', BOARD)])
    await leader.sees('阶段复习计划')
    await admin.tap('发布任务')
    await card(admin, '任务类型').getByPlaceholder('请输入标题').fill(TITLE)
    await chooseReceiver(admin, '教学管理')
    await write(admin, '各年级写一份总结。')
    // The first attempt leaves out the times. It has to be refused with the form intact, because
    // the steps after it add only the two times and publish again.
    await admin.tap('立即发布')
    await admin.sees('开始或结束时间不能为空')
    await pickNow(admin, '请选择开始时间')
    await pickNextYear(admin, '请选择结束时间')
    await admin.tap('立即发布')
    // The counter shows confirmed receivers out of all receivers. One was chosen, so it starts at
    // 0/1 and has to reach 1/1 on the admin's phone once the leader confirms.
    await card(admin, TITLE).getByText('确认:0/1').waitFor()

    await leader.tap(TITLE)
    await leader.tap('未确认(点击确认)')
    await card(admin, TITLE).getByText('确认:1/1').waitFor()
    await leader.tap('去分配')
    await leader.sees('各年级写一份总结。')
    await chooseReceiver(leader, '教务学籍')
    await leader.tap('立即发布')
    await leader.sees('已分配(1)')

    await comeBackAs(office, 'office', BOARD)
    await office.tap(TITLE)
    await office.tap('(点击上传)')
    // Neither a note nor a file is there yet, so this attempt is refused and the form stays open
    // for `submit`.
    await office.tap('提交任务')
    await office.sees('说明和附件不能都为空')
    await submit(office, '七年级已写好。')

    await leader.sees('已提交')
    await leader.tap('(点击检查)')
    await leader.tap('退回')
    await leader.sees('退回必须说明原因')
    await leader.type('请输入审核说明', '还缺八年级。')
    await leader.tap('退回')
    await leader.tap('确定')

    await office.sees('退回原因：还缺八年级。')
    await office.tap('(点击上传)')
    await office.sees('退回说明')
    await submit(office, '两个年级都已写好。')

    await leader.sees('已提交')
    await leader.tap('(点击检查)')
    await leader.sees('两个年级都已写好。')
    // Index 3 is the fourth radio, the 4星 that the office sees at the end. The leader rates the
    // second submission, and then the office hands in a third. Completing must be refused until
    // the new text has been shown, or unread work would be rated. The stars are not chosen again,
    // so they also have to survive that refresh.
    await tapOn(card(leader, '任务评价').getByRole('radio').nth(3))
    await office.tap('(点击上传)')
    await submit(office, '三个年级都已写好。')
    await leader.tap('完成')
    await leader.tap('确定')
    await leader.sees('提交内容已变化，请重新查看')
    await leader.sees('三个年级都已写好。')
    await leader.tap('完成')
    await leader.tap('确定')
    // A completed task leaves the office's current list, so it is looked up under the 已完成 tab from
    // here on.
    await card(office, TITLE).waitFor({ state: 'detached' })
    await office.page.getByRole('tab', { name: '已完成' }).click()
    await office.tap(TITLE)
    await card(office, TITLE).getByRole('img', { name: '4星' }).waitFor()
  },
)

journey(
  'work for a task is there after a way back, and a lost answer hands it in once',
  async ({ phone }) => {
    await comeBackAs(phone, 'leader', BOARD)
    await phone.tap('阶段复习计划')
    await phone.tap('(点击上传)')
    await phone.type('请输入上传说明', '复习计划已定。')
    await phone.back()
    await phone.tap('(点击上传)')
    const note = phone.page.getByPlaceholder('请输入上传说明')
    await note.waitFor()
    expect(await note.inputValue()).toBe('复习计划已定。')

    await loseReply(phone, '/Electronic.Task/uploadTask')
    // The wait for the failure begins before the tap, as the request might otherwise fail before
    // anyone listens.
    const lost = requestFails(phone, 'uploadTask')
    await phone.tap('提交任务')
    await lost
    // Requests are collected only from here on. The empty list at the end therefore shows that the
    // second tap sent no further upload, although the first one had been stored without an answer.
    const requests: string[] = []
    phone.page.on('request', (request) => requests.push(request.url()))
    await phone.tap('提交任务')
    await phone.sees('已经提交成功')
    expect(requests.filter((url) => url.includes('uploadTask'))).toEqual([])
  },
)

journey('stars wait until the files from further down are read', async ({ phone, school, anotherPhone }) => {
  const leader = await anotherPhone()
  await Promise.all([comeBackAs(phone, 'admin', BOARD), comeBackAs(leader, 'leader', BOARD)])
  await leader.tap('阶段复习计划')
  await leader.tap('(点击上传)')
  await submit(leader, '各科计划见附件。')
  await phone.tap('阶段复习计划')
  await phone.page.getByText('(点击检查)').nth(1).click()
  await phone.sees('各科计划见附件。')
  await phone.sees('复习计划.docx')
  await tapOn(card(phone, '任务评价').getByRole('radio').nth(4))
  // This is the service's own record and not a copy, so the change reaches the page the next time
  // it loads the task. The page has shown 复习计划.docx, the record now says 新计划.docx, and the first
  // 完成 has to be refused until the new name is on the screen.
  const below = school.school.office.tasks.find(({ note }) => note === '八年级各科计划已汇总。')!
  below.upattach = below.upattach.replace('复习计划', '新计划')
  await phone.tap('完成')
  await phone.tap('确定')
  await phone.sees('提交内容已变化，请重新查看')
  await phone.sees('新计划.docx')
  await phone.tap('完成')
  await phone.tap('确定')
  await phone.sees('完成成功')
})

journey('an assignment that is passed on twice at once keeps both changes', async ({ phone, school }) => {
  await comeBackAs(phone, 'leader', BOARD)
  await phone.tap('阶段复习计划')
  await chooseInMenu(phone, '阶段复习计划', '修改')
  // The form must have loaded before the records change below. Otherwise it would already contain
  // the new requirement, and saving could not show whether an old one is written back.
  await card(phone, '任务标题').waitFor()
  await phone.type('请输入标题', '八年级复习计划')
  const { tasks } = school.school.office
  const { pid } = tasks.find(({ note }) => note === '八年级各科计划已汇总。')!
  // Tasks that share a `pid` were passed on from the same task. The title comes from the form and
  // `insist` from the direct change, and each of these records has to end up with both.
  const passedOn = tasks.filter((task) => task.pid === pid)
  for (const task of passedOn) task.insist = '<p>按新表格提交。</p>'
  await phone.tap('保存更改')
  await phone.sees('保存成功')
  const both = { title: '八年级复习计划', insist: '<p>按新表格提交。</p>' }
  expect(passedOn).toEqual(passedOn.map(() => expect.objectContaining(both)))
})

journey('each receiver keeps a requirement of their own through a draft', async ({ phone }) => {
  await comeBackAs(phone, 'admin', BOARD)
  await phone.tap('继续编辑')
  await phone.tap('多要求')
  await write(phone, '教务处排白班。')
  await phone.page.getByRole('tab').filter({ visible: true }).nth(1).click()
  await phone.seesNo('教务处排白班。')
  await phone.page.getByRole('tab').filter({ visible: true }).first().click()
  // The reload comes before 保存草稿 is tapped, so the requirement has to survive without an explicit
  // save.
  await phone.page.reload()
  await phone.sees('教务处排白班。')
  await phone.tap('保存草稿')
  await phone.sees('保存成功')
  await phone.tap('假期值班安排')
  await phone.sees('教务处排白班。')
  await phone.sees('各处室报送值班人员名单和联系电话。')
})

journey('a draft whose reply got lost is published, not stored twice', async ({ phone, school }) => {
  await comeBackAs(phone, 'admin', '/pages_teach/task/publish')
  await card(phone, '任务类型').getByPlaceholder('请输入标题').fill(TITLE)
  await chooseReceiver(phone, '教学管理')
  await pickNow(phone, '请选择开始时间')
  await pickNextYear(phone, '请选择结束时间')
  await loseReply(phone, '/Electronic.Task/add')
  const lost = requestFails(phone, '/Electronic.Task/add')
  await phone.tap('保存草稿')
  await lost
  await phone.tap('立即发布')
  await phone.sees('发布成功')
  // Leaving out tasks with a `pid` drops the copies that were passed on. Exactly one record may
  // remain, with status 1: the draft stored by the lost request has become the published task.
  const tasks = school.school.office.tasks.filter(({ title, pid }) => title === TITLE && !pid)
  expect(tasks).toEqual([expect.objectContaining({ status: 1 })])
})

journey('a task manager gets another project and is removed', async ({ phone }) => {
  await comeBackAs(phone, 'admin', BOARD)
  await phone.tap('任务负责人')
  await phone.tap('待定(1)')
  await phone.tap('更多')
  await phone.tap('修改')
  await phone.type('请输入负责项目', '校园安全')
  await phone.sees(/\(1\d{10}\)/)
  await phone.tap('提交修改')
  await phone.sees('校园安全(1)')
  await phone.tap('更多')
  await phone.tap('删除')
  await phone.seesNo('校园安全(1)')
})

journey('a colleague’s new task manager gets another project only after a question', async (scene) => {
  const phones = [scene.phone, await scene.anotherPhone()]
  const [first, second] = phones
  // Both forms are filled in before either is sent, so the second was opened when 方子谦 had no
  // project from the first. Index 0 types 安全保卫 and index 1 types 食堂管理.
  for (const [index, phone] of phones.entries()) {
    await comeBackAs(phone, 'admin', '/pages_teach/task/addman')
    await phone.type('请输入负责项目', ['安全保卫', '食堂管理'][index])
    await chooseReceiver(phone, '方子谦')
  }
  const projects = () => scene.school.school.office.taskManagers.map(({ name }) => name)
  await first.tap('提交添加')
  await first.sees('添加成功')
  await second.tap('提交添加')
  await second.sees('方子谦：安全保卫')
  // While the question is open, the first project must still be stored. Only 仍要提交 may put the
  // other one in.
  expect(projects()).toContain('安全保卫')
  await second.tap('仍要提交')
  await second.sees('添加成功')
  expect(projects()).toContain('食堂管理')
})

journey('a task begun in a dead spot can be finished once the network is back', async ({ phone }) => {
  phone.expectTrouble(/INTERNET_DISCONNECTED|WebSocket/)
  await comeBackAs(phone, 'admin', BOARD)
  await phone.tap('发布任务')
  await phone.sees('立即发布')
  await phone.back()
  // The form was opened once with a connection and left again. The second opening has no network
  // and can use only what that first visit left behind.
  await phone.page.context().setOffline(true)
  await phone.tap('发布任务')
  const title = phone.page.getByPlaceholder('请输入标题', { exact: true })
  await title.fill(TITLE)
  // What the form still lacks has to load by itself now, without clearing the title typed offline.
  await phone.page.context().setOffline(false)
  await phone.sees('立即发布')
  await phone.tap('请选择负责人')
  await phone.page.getByRole('option').first().waitFor()
  expect(await title.inputValue()).toBe(TITLE)
})

journey(
  'a task that the service refuses to reload only leaves the board if it is gone',
  async ({ phone: teacher, anotherPhone }) => {
    const admin = await anotherPhone()
    // Only requests that ask for a single task by `id=` are refused. The word boundary keeps
    // `pid=` from matching, and the plain list still gets through. The task must therefore stay on
    // the board after a confirmation, with its counter at 4/4, and leave both boards once it is
    // completed.
    for (const { page } of [teacher, admin])
      await page.route(/Electronic\.Task\/index\?.*\bid=/, (route) =>
        route.fulfill({ json: { status: 400, msg: '操作太频繁' } }),
      )
    await Promise.all([comeBackAs(teacher, 'teacher', BOARD), comeBackAs(admin, 'admin', BOARD)])
    await teacher.tap('校运动会筹备')
    await teacher.tap('未确认(点击确认)')
    await card(teacher, '校运动会筹备').getByText('确认:4/4').waitFor()
    await chooseInMenu(admin, '校运动会筹备', '完成')
    await admin.tap('确定')
    for (const phone of [teacher, admin]) await card(phone, '校运动会筹备').waitFor({ state: 'detached' })
  },
)
