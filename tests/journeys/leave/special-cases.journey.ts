import { expect } from 'vitest'
import { announce, named } from '../../../service/core/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests, limitPages } from '../network.ts'
import { answerDialog, isOnTab } from '../steps.ts'
import {
  act,
  another,
  card,
  field,
  fillLeave,
  openAs,
  select,
  submit,
  tapIn,
  withoutNetwork,
} from './steps.ts'

journey('a teacher goes on a business trip and hands over her lessons', async ({ phone, school }) => {
  const reason = '到区里参加阅卷'
  await openAs(phone, 'teacher', 'index')
  await phone.tap('公差')
  await phone.tap('请假')
  await fillLeave(phone, '会议', reason)
  await phone.type('调课节数', '2')
  await submit(phone)
  await phone.sees('调课缺少老师信息')
  await phone.type('代课老师', '沈思远')
  await submit(phone)
  await card(phone, reason).getByText('请假期间有2节课，已调给 沈思远老师').waitFor()
  expect(school.school.leave.leaves.at(-1)).toMatchObject({ leaveclass: 3, duration: '1.0d' })
})

journey('the gate sees how many people wait, even if most are not loaded yet', async ({ phone, school }) => {
  const { leaves } = school.school.leave
  const waiting = leaves.find(({ reason }) => reason === '陪父亲到省城就医')!
  const more = Array.from({ length: 30 }, (_, at) => ({ ...structuredClone(waiting), id: 101 + at }))
  leaves.push(...more)
  await comeBackAs(phone, 'gate', '/pages_index/leave/ccer')
  await isOnTab(phone, '待处理 32')
  await phone.type('请输入名字', '秦子谦')
  await phone.page.keyboard.press('Enter')
  await card(phone, waiting.reason).first().waitFor({ state: 'detached' })
  await isOnTab(phone, '待处理 32')
  await act(phone, '体育课扭伤脚踝，家长来接', '放行', '是否放行')
  await isOnTab(phone, '待处理 31')
})

journey('everybody stays in the list at the gate while others are let out and approved', async (scene) => {
  const { phone, school } = scene
  const { leaves } = school.school.leave
  const waiting = leaves.find(({ reason }) => reason === '陪父亲到省城就医')!
  const start_time = school.school.clock.now()
  const approve = (at: number) =>
    leaves.push({
      ...structuredClone(waiting),
      id: 100 + at,
      name: `学生${at}`,
      reason: `第${at}份`,
      start_time,
    })
  leaves.length = 0
  for (let at = 1; at <= 11; at++) approve(at)
  await comeBackAs(phone, 'gate', '/pages_index/leave/ccer')
  await isOnTab(phone, '待处理 11')
  const scroller = phone.page.locator('.paging .scroller')
  const scrollTo = async (reason: string, step: number) => {
    while (!(await card(phone, reason).count()))
      await scroller.evaluate((list, by) => list.scrollBy(0, by), step)
  }
  await scrollTo('第1份', 200)
  await act(phone, '第1份', '放行', '是否放行')
  await card(phone, '第1份').waitFor({ state: 'detached' })

  const last = card(phone, '第2份')
  const before = await last.boundingBox()
  for (const at of [12, 13, 14]) approve(at)
  announce(school, [named(school.school, 'gate')], { action: 'ccer' })
  await isOnTab(phone, '待处理 13')
  expect(await last.boundingBox()).toEqual(before)
  for (let at = 3; at <= 14; at++) await scrollTo(`第${at}份`, -200)
})

journey(
  'a comment loses no character while other leaves arrive, and its card stays in place',
  async (scene) => {
    const { phone, school } = scene
    const { leaves } = school.school.leave
    const waiting = leaves.find(({ reason }) => reason === '到口腔医院复诊')!
    const arrive = async (...reasons: string[]) => {
      for (const reason of reasons)
        leaves.push({ ...structuredClone(waiting), id: 101 + leaves.length, reason })
      announce(school, [named(school.school, 'teacher')], { type: 'Leave', action: 'approve' })
      await card(phone, reasons[0]).waitFor()
    }
    const idea = '请先把落下的功课补上，周一早上带着假条到班主任办公室销假。'.repeat(3)
    const fields = phone.page.getByPlaceholder('请输入意见')
    const typedIn = phone.page.locator(':focus')
    await comeBackAs(phone, 'teacher', '/pages_index/leave/approval')
    await fields.last().click()
    const typing = phone.page.keyboard.type(idea, { delay: 20 })
    await arrive('参加比赛', '看望外婆', '领取奖状')
    await typing
    expect(await typedIn.inputValue()).toBe(idea)

    await phone.page.reload()
    await fields.first().click()
    const { y } = (await typedIn.boundingBox())!
    await arrive('配眼镜')
    expect((await typedIn.boundingBox())!.y).toBeCloseTo(y, -1)
  },
)

journey("a boarder's leave reaches the dormitory keeper, with all that the parent said", async (scene) => {
  const { phone: parent, school } = scene
  const { page } = parent
  const reason = '周末回家复查视力'
  await page.context().grantPermissions(['notifications', 'microphone'])
  await openAs(parent, 'parent', 'leave?leaveclass=1')
  await parent.tap('请假')
  await fillLeave(parent, '事假', reason)
  await parent.tap('录音')
  await parent.tap('开始录音')
  await parent.sees(/00:00:0[3-9]/)
  await parent.tap('暂停录音')
  await page.getByRole('dialog').getByRole('button', { name: '关闭' }).click()
  await answerDialog(parent, '录音未保存,确定要退出?', '取消')
  await parent.back()
  await answerDialog(parent, '确定要', '取消')
  const timer = page.getByRole('dialog').locator('time')
  const firstTake = Number((await timer.innerText()).slice(-2))
  await parent.tap('开始录音')
  const tooEarly = new RegExp(
    `:(${[0, 1, 2].map((more) => String(firstTake + more).padStart(2, '0')).join('|')})$`,
  )
  await timer.filter({ hasNotText: tooEarly }).waitFor()
  await parent.tap('保存')
  await field(parent, '家长留言')
    .getByRole('button', { name: /播放语音 [1-9]/ })
    .waitFor()

  await parent.tap('添加抄送人')
  await page.getByRole('button', { name: /宿管/ }).click()
  await parent.tap('确定')
  await submit(parent)
  await parent.sees('抄送宿管必须填写宿舍号')
  await parent.type('抄送宿管必填宿舍号', '302')
  await submit(parent)
  await card(parent, reason).getByText('宿舍号:302').waitFor()
  const seconds = await page.evaluate(
    async (url) =>
      (await new AudioContext().decodeAudioData(await (await fetch(url)).arrayBuffer())).duration,
    school.school.leave.leaves.at(-1)!.audio,
  )
  expect(seconds).toBeGreaterThan(firstTake + 1)

  const keeper = await another(scene, 'dorm', 'ccer')
  await card(keeper, reason).getByText('宿舍号:302').waitFor()
  await tapIn(keeper, reason, '(详情)')
})

journey('the gate keeper finds a student by name and keeps them in', async ({ phone, school }) => {
  const [reason, other] = ['体育课扭伤脚踝，家长来接', '陪父亲到省城就医']
  const leave = school.school.leave.leaves.find((one) => one.reason === reason)!
  await openAs(phone, 'gate', 'ccer')
  await card(phone, other).waitFor()
  await phone.type('请输入名字', leave.name)
  await phone.page.keyboard.press('Enter')
  await card(phone, other).waitFor({ state: 'detached' })
  // The card shows the time at which the student may leave, not only the day.
  await card(phone, reason)
    .getByText(/^\d{4}-\d\d-\d\d \d\d:\d\d$/)
    .first()
    .waitFor()
  await withoutNetwork(phone, /Leave\/ccer/, () => act(phone, reason, '拒绝', '是否拒绝'))
  await act(phone, reason, '拒绝', '是否拒绝')
  await phone.sees('已经拒绝')
  await phone.tap('已处理')
  await tapIn(phone, reason, '(详情)')
  await card(phone, reason).getByText('拒绝放行').waitFor()
})

journey(
  'a child who leaves the class while a parent asks for leave stays chosen',
  async ({ phone, school }) => {
    await openAs(phone, 'parent', 'leave?leaveclass=1')
    await phone.tap('请假')
    await field(phone, '所在班级').getByText('七年级1班').waitFor()
    await fillLeave(phone, '事假', '看牙医')
    named(school.school, 'student').classes = []
    school.live.tell([named(school.school, 'parent').uniquecode], 'cmdMessage', 'contact')
    await field(phone, '所在班级').getByText('陆子墨已不在七年级1班').waitFor()
    await field(phone, '申请人').getByText('陆子墨').waitFor()
    const { length } = school.school.leave.leaves
    await submit(phone)
    await phone.page.getByText('陆子墨已不在七年级1班').nth(1).waitFor()
    expect(school.school.leave.leaves).toHaveLength(length)
  },
)

journey('a head teacher asks for another student when the chosen one has left', async ({ phone, school }) => {
  await openAs(phone, 'teacher', 'leave?leaveclass=1')
  await phone.tap('请假')
  await field(phone, '申请人').getByText('陆子墨').waitFor()
  named(school.school, 'student').classes = []
  school.live.tell([named(school.school, 'teacher').uniquecode], 'cmdMessage', 'contact')
  await field(phone, '所在班级').getByText('陆子墨已不在七年级1班').waitFor()
  await select(phone, '申请人', '沈雨桐')
  await phone.seesNo('陆子墨已不在七年级1班')
})

journey('whoever drops a draft about another child asks for the first one again', async ({ phone }) => {
  await openAs(phone, 'parent', 'leave?leaveclass=1')
  await phone.tap('请假')
  await select(phone, '所在班级', '三年级1班')
  await field(phone, '申请人').getByText('陆可心').waitFor()
  await phone.type('请输入请假原因', '看牙医')
  await phone.back()
  await phone.tap('请假')
  await phone.sees('陆可心')
  await phone.tap('不要了')
  await field(phone, '申请人').getByText('陆子墨').waitFor()
  await phone.sees('班主任林晓琳')
})

journey('a teacher who drops a draft keeps a department, and can send the next text', async ({ phone }) => {
  await openAs(phone, 'teacher', 'leave?leaveclass=2')
  await phone.tap('请假')
  await select(phone, '所在部门', '语文组')
  await phone.type('请输入请假原因', '看牙医')
  await phone.back()
  await phone.tap('请假')
  await phone.tap('不要了')
  await phone.seesNo('不要了')
  await field(phone, '所在部门').getByText('语文组').waitFor()
})

journey(
  'a leave that is begun before the contact book has arrived is for the selected child',
  async ({ phone }) => {
    const release = await holdRequests(phone.page, '/Chat/')
    await comeBackAs(phone, 'parent', '/pages_index/leave/leave?leaveclass=1')
    await phone.tap('请假')
    await phone.type('请输入请假原因', '看牙医')
    release()
    await field(phone, '申请人').getByText('陆子墨').waitFor()
    await field(phone, '所在班级').getByText('七年级1班').waitFor()
    await phone.sees('班主任林晓琳')
  },
)

journey('a message leads to its leave, also when a notice refreshes the list meanwhile', async (scene) => {
  const { phone, school } = scene
  const reason = '陪父亲到省城就医'
  const { id } = school.school.leave.leaves.find((leave) => leave.reason === reason)!
  const list = '/Electronic.Leave/index'
  const asked = () => phone.page.waitForRequest(`**/api${list}*`)
  const noticed = phone.page
    .waitForEvent('websocket')
    .then((socket) => socket.waitForEvent('framereceived', ({ payload }) => payload.includes('approve')))
  const release = await holdRequests(phone.page, list)
  await Promise.all([asked(), openAs(phone, 'teacher', `leave?leaveclass=2&msgid=${id}`)])
  const again = asked()
  announce(school, [named(school.school, 'teacher')], { type: 'Leave', action: 'approve' })
  await noticed
  release()
  await again
  await isOnTab(phone, '已审批')
  await card(phone, reason).waitFor()
})

journey('an approver gets to the last of 25 leaves, ten at a time', async ({ phone, school }) => {
  const { leaves } = school.school.leave
  const { mem_id, name } = named(school.school, 'leader')
  const approver = [{ id: String(mem_id), name, result: 0 }]
  const waiting = Array.from({ length: 25 }, (_, n) => ({
    ...leaves[0],
    id: 5000 + n,
    status: 0,
    reason: `第${n + 1}份`,
    approver,
  }))
  leaves.splice(0, leaves.length, ...waiting)
  await limitPages(phone)
  await openAs(phone, 'leader', 'approval')
  await card(phone, '第25份').waitFor()
  const first = card(phone, '第1份')
  while (!(await first.count())) await phone.page.locator('.paging li').last().scrollIntoViewIfNeeded()
  await act(phone, '第1份', '拒绝', '不同意请假吗?')
  await phone.sees('审批成功')
})
