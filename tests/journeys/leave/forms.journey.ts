import { expect } from 'vitest'
import { DAY, entryId } from '../../../service/core/index.ts'
import { formJourneys, TYPED } from '../forms.ts'
import { journey } from '../journey.ts'
import { holdRequests, loseReply } from '../network.ts'
import type { Phone } from '../phone.ts'
import { answerDialog } from '../steps.ts'
import { act, another, card, field, fillLeave, openAs, submit, turnWheels } from './steps.ts'

formJourneys([
  {
    name: 'a leave',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_index/leave/askleave?leaveclass=2',
    fill: (phone) => fillLeave(phone, '事假', TYPED),
    async send(phone) {
      // Waits for the approvers, who are loaded with the contacts.
      await phone.page.getByRole('group', { name: '审批人' }).getByRole('listitem').first().waitFor()
      await submit(phone)
    },
    files: {
      path: '/Electronic.Leave/teachLeave',
      records: (school) => school.leave.leaves,
      dealt: { status: -1 },
      needsData: true,
    },
  },
])

journey('a leave begun for one child is never shown or sent for the other', async ({ phone, school }) => {
  const reason = phone.page.getByPlaceholder('请输入请假原因')
  const openFor = async (name: string) => {
    const { uniquecode, classes } = school.school.members.find((member) => member.name === name)!
    const query = { leaveclass: '1', memcode: uniquecode, class_id: String(classes[0].class_id) }
    await phone.open(`/pages_index/leave/askleave?${new URLSearchParams(query)}`)
    await field(phone, '申请人').getByText(name).waitFor()
  }
  await openAs(phone, 'parent', 'leave?leaveclass=1')
  await phone.tap('请假')
  await field(phone, '申请人').getByText('陆子墨').waitFor()
  await reason.fill(TYPED)
  for (const [name, text] of [
    ['陆可心', ''],
    ['陆子墨', TYPED],
  ]) {
    await phone.back()
    await reason.waitFor({ state: 'detached' })
    await openFor(name)
    expect(await reason.inputValue()).toBe(text)
  }
})

journey('readers who are added after a lost answer are told, too', async ({ phone, school }) => {
  await openAs(phone, 'teacher', 'askleave?leaveclass=2')
  const people = (name: string) => phone.page.getByRole('group', { name })
  await people('审批人').getByRole('listitem').first().waitFor()
  await fillLeave(phone, '事假', TYPED)
  await loseReply(phone, '/Electronic.Leave/teachLeave')
  await submit(phone)
  await phone.sees('请检查网络是否正常')
  await people('抄送人').getByRole('button').last().click()
  await phone.tap('分管领导周志明')
  await phone.tap('确定')
  await submit(phone)
  await phone.tap('改成现在的内容')
  await phone.sees('申请成功，等待审批')
  const leaves = school.school.leave.leaves.filter(({ reason }) => reason === TYPED)
  expect(leaves.map(({ ccer }) => ccer.map(({ name }) => name))).toEqual([['门卫田建国', '分管领导周志明']])
})

journey('a recording that was not uploaded waits for another try', async ({ phone }) => {
  const { page } = phone
  await page.context().grantPermissions(['notifications', 'microphone'])
  await openAs(phone, 'parent', 'leave?leaveclass=1')
  await phone.tap('请假')
  const record = async () => {
    await phone.tap('录音')
    await phone.tap('开始录音')
    await phone.sees(/00:00:0[2-9]/)
    await phone.tap('保存')
  }
  const message = field(phone, '家长留言')
  await record()
  await message.getByRole('button', { name: /播放语音 [1-9]/ }).waitFor()
  phone.expectTrouble(/Base\/upload/)
  await page.route('**/Base/upload*', (route) => route.abort())
  await record()
  await message.getByText('上传失败').waitFor()
  await message.getByRole('button', { name: /播放语音 [1-9]/ }).waitFor()
  await phone.tap('提交')
  await phone.sees('有文件上传失败,请重试或删除')
  await page.unroute('**/Base/upload*')
  await message.getByRole('button', { name: '重试' }).click()
  await message.getByText('上传失败').waitFor({ state: 'detached' })
})

journey('an opinion outlasts a reload, and a decision whose answer was lost', async ({ phone }) => {
  const reason = '回老家参加姐姐的婚礼'
  const opinion = card(phone, reason).getByPlaceholder('请输入意见')
  await openAs(phone, 'leader', 'approval')
  await opinion.fill(TYPED)
  await phone.page.reload()
  await opinion.waitFor()
  expect(await opinion.inputValue()).toBe(TYPED)
  await loseReply(phone, '/Electronic.Leave/approve')
  await act(phone, reason, '拒绝', '不同意请假吗?')
  await phone.sees('请检查网络是否正常')
  await card(phone, reason).waitFor({ state: 'detached' })
})

journey('a leave that has changed since the list was loaded is read before it is decided', async (scene) => {
  const { phone, school } = scene
  const reason = '回老家参加姐姐的婚礼'
  await openAs(phone, 'leader', 'approval')
  await card(phone, reason).waitFor()
  const leave = school.school.leave.leaves.find((one) => one.reason === reason)!
  leave.reason = '去外地看展览'
  await act(phone, reason, '拒绝', '不同意请假吗?')
  await phone.sees(/请假原因：去外地看展览/)
  await phone.tap('返回')
  await card(phone, leave.reason).waitFor()
  await act(phone, leave.reason, '拒绝', '不同意请假吗?')
  await phone.sees('审批成功')
})

journey('a release at the gate whose reply got lost leaves the list', async ({ phone }) => {
  const reason = '体育课扭伤脚踝，家长来接'
  await openAs(phone, 'gate', 'ccer')
  await loseReply(phone, '/Electronic.Leave/ccer')
  await act(phone, reason, '放行', '是否放行')
  await phone.sees('请检查网络是否正常')
  await card(phone, reason).waitFor({ state: 'detached' })
})

journey('the gate lets nobody out on a leave that has moved, however many others wait', async (scene) => {
  const { phone, school } = scene
  const reason = '体育课扭伤脚踝，家长来接'
  const { leaves } = school.school.leave
  const leave = leaves.find((one) => one.reason === reason)!
  await openAs(phone, 'gate', 'ccer')
  await card(phone, reason).waitFor()
  const later = (at: number) => ({ ...structuredClone(leave), id: 1000 + at, name: '罗一鸣', reason: '集训' })
  leaves.push(...Array.from({ length: 120 }, (_, at) => later(at)))
  // It began twenty minutes ago, which shortly after midnight was yesterday.
  leave.start_time += 2 * DAY
  await act(phone, reason, '放行', '是否放行')
  await answerDialog(phone, '开始时间：', '返回')
  expect(leave.ccer.map(({ result }) => result)).toEqual([1, 0])
  leave.status = 3
  await act(phone, reason, '放行', '不是今天')
  await phone.sees('请假已有变动')
  await card(phone, reason).waitFor({ state: 'detached' })
  expect(leave.ccer.map(({ result }) => result)).toEqual([1, 0])
})

journey('an opinion is sent for a changed leave only after another look', async ({ phone, school }) => {
  const reason = '回老家参加姐姐的婚礼'
  const opinion = card(phone, reason).getByPlaceholder('请输入意见')
  const leave = school.school.leave.leaves.find((one) => one.reason === reason)!
  const reload = async () => {
    await phone.page.reload()
    await phone.sees('已恢复上次未提交的内容')
    expect(await opinion.inputValue()).toBe(TYPED)
  }
  await openAs(phone, 'leader', 'approval')
  await opinion.fill(TYPED)
  await reload()
  await phone.tap('不要了')
  expect(await opinion.inputValue()).toBe('')
  await opinion.fill(TYPED)
  leave.leavetype = entryId('学生请假类型', '病假')
  await reload()
  await act(phone, reason, '拒绝', '不同意请假吗?')
  await answerDialog(phone, '请假类型：病假', '返回')
  expect(leave.approver[1].result).toBe(0)
  await act(phone, reason, '拒绝', '不同意请假吗?')
  await phone.sees('审批成功')
  expect(leave.approver[1]).toMatchObject({ result: -1, idea: TYPED })
})

journey(
  'two guardians change a leave: one is asked about the reason; the length and a file’s name stay',
  async (scene) => {
    const { phone, school } = scene
    const reason = '到口腔医院复诊'
    const leave = school.school.leave.leaves.find((one) => one.reason === reason)!
    const file = (name: string) => `file|/uploads/letter.pdf|5|${name}`
    leave.annex = file('照片')
    await openAs(phone, 'parent', 'leave?leaveclass=1')
    await act(phone, reason, '修改请假', '修改请假吗?')
    await phone.type('请输入请假原因', TYPED)
    await phone.type('名称', '预约单')
    const added = 'file|/uploads/bill.pdf|5|账单'
    Object.assign(leave, { reason: '拆牙套', duration: '1.0d', annex: `${file('照片')},${added}` })
    await submit(phone, '修改')
    await phone.sees(new RegExp(`请假原因\\s*我的：${TYPED}\\s*已保存：拆牙套`))
    await phone.tap('用我的')
    await phone.sees('修改成功')
    expect(leave).toMatchObject({ reason: TYPED, duration: '1.0d', annex: `${file('预约单')},${added}` })
  },
)

journey('an extension whose answer was lost is found again', async ({ phone, school }) => {
  const reason = '陪父亲到省城就医'
  await openAs(phone, 'teacher', 'leave?leaveclass=2')
  await phone.tap('已审批')
  await act(phone, reason, '申请续假', '确认续假')
  await turnWheels(phone, '续假时长', '2天')
  await phone.type('请描述续假事由', TYPED)
  await loseReply(phone, '/Electronic.Leave/reLeave')
  await submit(phone)
  await phone.sees('请检查网络是否正常')
  // The school has approved the first request, so the service refuses the repeated one. The app has to recognise that
  // it had arrived.
  school.answer('POST /Electronic.Leave/reLeave', { body: { status: 400, msg: '只能续假一次' }, times: 1 })
  await submit(phone)
  await phone.sees('续假申请成功，等待审批')
})

journey(
  'an edited extension keeps the file that somebody else added meanwhile',
  async ({ phone, school }) => {
    const reason = '阑尾手术'
    const leave = school.school.leave.leaves.find((one) => one.reason === reason)!
    await openAs(phone, 'office', 'leave?leaveclass=2')
    await act(phone, reason, '修改续假', '修改续假吗?')
    await phone.type('请描述续假事由', TYPED)
    leave.annex = 'image|/uploads/letter.png|5|诊断书'
    await submit(phone)
    await phone.sees('修改成功')
    expect(leave).toMatchObject({ annex: 'image|/uploads/letter.png|5|诊断书', extension: { reason: TYPED } })
  },
)

journey('an extension that was refused is not laid over the one that waits', async ({ phone, school }) => {
  const reason = '陪父亲到省城就医'
  const { leaves } = school.school.leave
  const other = leaves.find(({ extension }) => extension?.status === 0)!.extension!
  await openAs(phone, 'teacher', 'leave?leaveclass=2')
  await phone.tap('已审批')
  await act(phone, reason, '申请续假', '确认续假')
  await turnWheels(phone, '续假时长', '2天')
  await phone.type('请描述续假事由', TYPED)
  leaves.find((one) => one.reason === reason)!.extension = structuredClone(other)
  await submit(phone)
  await phone.sees('已有续假在等待审批')
  await phone.back()
  await phone.tap('待审批')
  await act(phone, reason, '修改续假', '修改续假吗?')
  await phone.sees('教师续假[修改]')
  expect(await phone.page.getByPlaceholder('请描述续假事由').inputValue()).toBe(other.reason)
})

journey('who approves and who reads a leave can be chosen through a reload', async (scene) => {
  const { phone } = scene
  const choose = async ({ page }: Phone, name: string) => {
    const row = page.getByRole('button', { name })
    await row.click()
    await page.reload()
    await row.getByRole('img', { name: '已选' }).waitFor()
    await page.getByRole('button', { name: '确定' }).click()
  }
  await openAs(phone, 'parent', 'askleave?leaveclass=1')
  const readers = phone.page.getByRole('group', { name: '抄送人' })
  await phone.tap('添加抄送人')
  await choose(phone, '宿管')
  await readers.getByText('宿管').waitFor()
  await phone.page.reload()
  await readers.getByText('宿管').waitFor()

  const reason = '回老家参加姐姐的婚礼'
  const leader = await another(scene, 'leader', 'approval')
  await act(leader, reason, '同意', '需要添加审批人或抄送人')
  await leader.tap('+ 审批人')
  await choose(leader, '校长室沈静怡')
  await card(leader, reason).getByText('校长室沈静怡').waitFor()
})

journey('times can be adjusted while those of another leave are being saved', async ({ phone, school }) => {
  const [party, sprain] = ['回家给奶奶过生日', '体育课扭伤脚踝，家长来接']
  const leaveOf = (reason: string) => school.school.leave.leaves.find((leave) => leave.reason === reason)!
  const { start_time } = leaveOf(sprain)
  await openAs(phone, 'teacher', 'approval')
  await phone.tap('已审批')
  await act(phone, party, '调整', '确认调整时间')
  await turnWheels(phone, '不计时长', '2时')
  const release = await holdRequests(phone.page, '/Electronic.Leave/index')
  await phone.tap('确定')
  await phone.tap('关闭')
  await act(phone, sprain, '调整', '确认调整时间')
  await turnWheels(phone, '不计时长', '1时')
  release()
  await phone.sees('已经调整')
  expect(leaveOf(party).durationno).toBe('0.2')
  await phone.tap('确定')
  await card(phone, sprain)
    .getByText(/不计时长/)
    .waitFor()
  expect(leaveOf(sprain).durationno).toBe('1.0')
  // The form has no seconds.
  expect(start_time - leaveOf(sprain).start_time).toBeLessThan(60)
})
