import { expect } from 'vitest'
import { journey } from '../journey.ts'
import { holdRequests } from '../network.ts'
import { answerDialog, isOnTab, picture } from '../steps.ts'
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
  turnWheels,
  withoutNetwork,
} from './steps.ts'

const PHOTO = picture('体温计,早上.svg')

journey(
  'a student with a fever is let out once the leave is approved and a guardian knows',
  async (scene) => {
    const { phone: teacher } = scene
    const reason = '午后发烧'
    const [leader, gate] = await Promise.all([
      another(scene, 'leader', 'approval'),
      another(scene, 'gate', 'ccer'),
    ])
    await openAs(teacher, 'teacher', 'index')
    await teacher.tap('学生')
    await teacher.tap('请假')
    await teacher.sees('陆子墨')
    await submit(teacher)
    await teacher.sees('请假类型不能为空')
    await fillLeave(teacher, '发热', reason)
    await teacher.type('请输入温度', '37.5')
    for (const name of ['班主任林晓琳', '德育处周志明', '爸爸陆嘉树', '门卫田建国']) await teacher.sees(name)
    await teacher.tap('提交')
    await answerDialog(teacher, '申请人：陆子墨')
    await teacher.sees('申请成功，等待审批')
    await card(teacher, reason).getByText('37.5').waitFor()

    await tapIn(leader, reason, '同意')
    await answerDialog(leader, '需要添加审批人或抄送人', '取消')
    expect(await card(gate, reason).count()).toBe(0)
    await act(leader, reason, '同意', '同意请假吗?')
    await leader.sees('审批成功')
    await card(teacher, reason).waitFor({ state: 'detached' })

    await act(gate, reason, '放行', '是否放行')
    await gate.sees('需等待家长确认才可放行')
    const parent = await another(scene, 'parent', 'ccer')
    await act(parent, reason, '确认', '是否收到')
    await parent.sees('已经收到')
    await tapIn(gate, reason, '(详情)')
    await card(gate, reason).getByText('确认', { exact: true }).waitFor()
    await gate.page.getByRole('tab', { name: /待处理\s*3/ }).waitFor()
    await act(gate, reason, '放行', '是否放行')
    await gate.sees('已经放行')
    await gate.page.getByRole('tab', { name: /待处理\s*2/ }).waitFor()
  },
)

journey('the second approver waits for the first, and refuses with a comment', async (scene) => {
  const { phone: office, school } = scene
  const reason = '办理房产过户'
  // Ends the leave that is still running, as the service would refuse a second one.
  school.school.leave.leaves.find((leave) => leave.reason === '阑尾手术')!.status = 4
  await openAs(office, 'office', 'leave')
  await office.tap('请假')
  await fillLeave(office, '事假', reason)
  await withoutNetwork(office, /Leave\/teachLeave/, () => submit(office))
  const release = await holdRequests(office.page, '/Electronic.Leave/teachLeave')
  await submit(office)
  await office.tap('正在提交...')
  await office.sees('请不要频繁操作')
  release()
  await office.sees('申请成功，等待审批')
  await card(office, reason).waitFor()
  const asked = school.school.leave.leaves.filter((leave) => leave.reason === reason)
  expect(asked).toHaveLength(1)
  expect(Math.abs(asked[0].start_time - asked[0].create_time)).toBeLessThan(3600)

  const [admin, head] = await Promise.all([
    another(scene, 'admin', 'approval'),
    another(scene, `usr${asked[0].approver[0].id}`, 'approval'),
  ])
  await admin.sees('参加全市语文教学观摩')
  expect(await card(admin, reason).count()).toBe(0)
  await act(head, reason, '同意', '同意请假吗?')

  const opinion = card(admin, reason).getByPlaceholder('请输入意见')
  await opinion.fill('这周有督导检查')
  await withoutNetwork(admin, /Leave\/approve/, () => act(admin, reason, '拒绝', '不同意请假吗?'))
  expect(await opinion.inputValue()).toBe('这周有督导检查')
  await act(admin, reason, '拒绝', '不同意请假吗?')
  await admin.sees('审批成功')
  // The focus moves to the next card.
  await admin.page.locator('[aria-expanded]:focus').waitFor()

  await office.open(`/pages_index/leave/leave?leaveclass=2&msgid=${asked[0].id}`)
  await isOnTab(office, '已审批')
  await tapIn(office, reason, '审批拒绝')
  await office.sees('这周有督导检查')
})

journey('a teacher extends an approved leave and changes the extension', async ({ phone }) => {
  const reason = '陪父亲到省城就医'
  await openAs(phone, 'teacher', 'leave?leaveclass=2')
  await phone.tap('已审批')
  await act(phone, reason, '申请续假', '确认续假')
  await submit(phone)
  await phone.sees('未设置续假时长')
  await turnWheels(phone, '续假时长', '2天', '1时')
  await phone.type('请描述续假事由', '检查结果还没出')
  await submit(phone)
  await phone.sees('续假申请成功，等待审批')
  await phone.seesNo('教师续假')

  await phone.tap('待审批')
  await card(phone, reason).getByText('2天1时').waitFor()
  expect(await card(phone, reason).getByText('撤回请假').count()).toBe(0)
  await act(phone, reason, '修改续假', '修改续假吗?')
  await phone.sees('教师续假[修改]')
  await phone.tap('切换时长单位')
  await submit(phone)
  await card(phone, reason).getByText('2时1分').waitFor()

  // The form needs a leave. Without one it closes again, and the home tab below it is shown.
  await phone.open('/pages_index/leave/releave')
  await phone.sees('非法操作')
  await isOnTab(phone, '主页')
})

journey('a parent sends a photo and a voice message, and the head teacher opens them', async (scene) => {
  const { phone: parent, school } = scene
  const { page } = parent
  const reason = '早上起来咳嗽'
  await page.context().grantPermissions(['notifications', 'microphone'])
  await openAs(parent, 'parent', 'leave?leaveclass=1')
  await parent.tap('请假')
  await field(parent, '申请人').getByText('陆子墨').waitFor()
  await field(parent, '所在班级').getByRole('combobox').click()
  await page.getByRole('option').filter({ hasNotText: '七年级1班' }).click()
  await field(parent, '申请人').getByText('陆可心').waitFor()
  await select(parent, '所在班级', '七年级1班')
  await field(parent, '申请人').getByText('陆子墨').waitFor()
  await fillLeave(parent, '病假', reason)

  const holdUploads = async () => {
    let release = () => {}
    const released = new Promise<void>((resolve) => (release = resolve))
    await page.route('**/Base/upload*', (route) => released.then(() => route.continue()))
    return release
  }
  const isHeldBack = async () => {
    await parent.tap('提交')
    await parent.sees('请等待上传完成')
    await parent.seesNo('请等待上传完成')
  }
  const releaseVoice = await holdUploads()
  await parent.tap('录音')
  await parent.tap('开始录音')
  await parent.sees(/00:00:0[2-9]/)
  await parent.tap('保存')
  await isHeldBack()
  releaseVoice()
  await field(parent, '家长留言')
    .getByRole('button', { name: /播放语音 [1-9]/ })
    .waitFor()

  const releasePhoto = await holdUploads()
  await parent.tap('上传')
  await parent.tap('图片')
  await parent.pickFile('相册中选择', [PHOTO])
  await page.getByRole('button', { name: `删除${PHOTO.name}` }).waitFor()
  await isHeldBack()
  const stored = page.waitForResponse(/Base\/upload\b/)
  releasePhoto()
  await stored
  await page.getByRole('progressbar').waitFor({ state: 'hidden' })
  await submit(parent)
  await parent.sees('申请成功，等待审批')

  const teacher = await another(scene, 'teacher', 'approval')
  await card(teacher, reason)
    .getByRole('button', { name: /播放语音 [1-9]/ })
    .waitFor()
  await tapIn(teacher, reason, '打开体温计，早上.svg')
  const [, url] = school.school.leave.leaves.at(-1)!.annex.split('|')
  await teacher.page.getByRole('dialog').locator(`img[src*="${url}"]`).first().waitFor()
})

journey(
  'an applicant reports a temperature, attaches a file, edits and revokes',
  async ({ phone, school }) => {
    const reason = '到口腔医院复诊'
    const leave = school.school.leave.leaves.find((one) => one.reason === reason)!
    await openAs(phone, 'student', 'leave?leaveclass=1')
    await tapIn(phone, reason, '(详情)')
    await phone.tap('+ 上报体温')
    await phone.type('请输入体温', '46')
    await phone.tap('上报')
    await phone.sees('体温在30-45之间,可保留一位小数')
    await phone.type('请输入体温', '36.8')
    await phone.tap('上报')
    await phone.sees('体温上报成功')
    expect(leave.temperature).toMatch(/^,\d+\|36\.8$/)
    await phone.tap('+ 上报体温')
    await act(phone, reason, '删除', '确定删除')
    await phone.sees('体温删除成功')
    expect(leave.temperature).toBe('')

    await phone.tap('添加附件')
    await phone.tap('图片')
    const stored = phone.page.waitForResponse(/Base\/upload\b/)
    await phone.pickFile('相册中选择', [PHOTO])
    await stored
    await phone.page.getByRole('progressbar').waitFor({ state: 'hidden' })
    await phone.tap('确定上传')
    await phone.sees('更新成功')
    await phone.seesNo('确定上传')

    await act(phone, reason, '修改请假', '修改请假吗?')
    await phone.sees('2时 30分')
    await phone.type('请输入请假地点', '区人民医院')
    await submit(phone, '修改')
    await card(phone, reason).getByText('区人民医院').waitFor()
    expect(leave).toMatchObject({ duration: '2.30h', annex: expect.stringContaining('体温计，早上.svg') })
    await act(phone, reason, '撤回请假', '确认撤回')
    await phone.sees('已经撤回')
    await card(phone, reason).waitFor({ state: 'detached' })
  },
)

journey('an approver adds people to a leave, and adjusts and ends another', async ({ phone, school }) => {
  const [waiting, late] = ['回老家参加姐姐的婚礼', '到派出所办理身份证']
  await openAs(phone, 'leader', 'approval')
  await act(phone, waiting, '同意', '需要添加审批人或抄送人')
  await phone.tap('+ 审批人')
  await phone.tap('确定')
  await phone.sees('审批人必须保留一个')
  await phone.tap('校长室沈静怡')
  await phone.tap('确定')
  await card(phone, waiting).getByText('校长室沈静怡').waitFor()
  await withoutNetwork(phone, /Leave\/updateLeave/, async () => {
    await phone.tap('+ 抄送人')
    await phone.tap('门卫田建国')
    await phone.tap('确定')
  })
  await phone.tap('+ 抄送人')
  await phone.tap('门卫田建国')
  await phone.tap('确定')
  await card(phone, waiting).getByText('待放行').waitFor()

  await phone.tap('已审批')
  await card(phone, late).getByText('超假时间:').waitFor()
  await act(phone, late, '调整', '确认调整时间')
  // Meanwhile, another approver corrects the start.
  const leave = school.school.leave.leaves.find((one) => one.reason === late)!
  const corrected = (leave.start_time -= 60 + (leave.start_time % 60))
  await turnWheels(phone, '不计时长', '1时')
  school.answer('POST /Electronic.Leave/adjustLeave', { body: { status: 400, msg: '请稍后再试' }, times: 1 })
  await phone.tap('确定')
  await phone.sees('请稍后再试')
  await phone.tap('确定')
  await phone.sees('已经调整')
  expect(leave.start_time).toBe(corrected)
  await card(phone, late).getByText('超假时间:').waitFor({ state: 'detached' })
  await act(phone, late, '销假', '确认销假')
  await card(phone, late).getByText('实际请假:2时', { exact: false }).waitFor()
})

journey('a slow photo says that it is loading, and stays off the form that follows', async ({ phone }) => {
  const { page } = phone
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  await page.route('**/assets/qor-imager*', (route) => released.then(() => route.continue()))
  await openAs(phone, 'parent', 'leave?leaveclass=1')
  await phone.tap('已销假')
  const photo = page.getByRole('button', { name: /^打开.*jpg/ })
  await photo.click()
  await phone.sees('加载中...')
  await phone.tap('请假')
  await page.waitForURL(/askleave/)
  await phone.seesNo('加载中...')
  await phone.back()
  await page.waitForURL(/leave\/leave/)
  const arrived = page.waitForEvent('requestfinished', (file) => /qor-imager.*js/.test(file.url()))
  release()
  await arrived
  await phone.tap('请假')
  await page.waitForURL(/askleave/)
  expect(await page.getByRole('dialog').count()).toBe(0)
  await phone.back()
  await photo.click()
  await page.getByRole('dialog').waitFor()
})
