import { journey } from '../journey.ts'
import type { Phone } from '../phone.ts'
import { answerDialog } from '../steps.ts'
import { act, another, card, fillLeave, openAs, submit, tapIn } from './steps.ts'

async function askFor(parent: Phone, reason: string) {
  await parent.tap('请假')
  await fillLeave(parent, '事假', reason)
  await parent.tap('添加抄送人')
  for (const name of [/宿管/, /门卫/]) await parent.page.getByRole('button', { name }).click()
  await parent.tap('确定')
  await parent.type('抄送宿管必填宿舍号', '302')
  await submit(parent)
  await card(parent, reason).waitFor()
}

async function change(parent: Phone, from: string, to: string) {
  await act(parent, from, '修改请假', '修改请假吗?')
  await parent.type('请输入请假原因', to)
  await submit(parent, '修改')
  await card(parent, to).waitFor()
}

async function allSay(phones: Phone[], reason: string, status: string) {
  for (const phone of phones) await card(phone, reason).getByText(status, { exact: true }).first().waitFor()
}

journey('family, teacher, gate and dormitory read the same about a child at every step', async (scene) => {
  const { phone: parent, school } = scene
  for (const setting of school.school.unitSettings) if (setting.name === 'approver') setting.data = 1
  await openAs(parent, 'parent', 'leave?leaveclass=1')
  const [teacher, gate, dorm] = await Promise.all([
    another(scene, 'teacher', 'approval'),
    another(scene, 'gate', 'ccer'),
    another(scene, 'dorm', 'ccer'),
  ])
  await askFor(parent, '去医院拿药')
  await allSay([parent, teacher, dorm], '去医院拿药', '待审批')
  await act(dorm, '去医院拿药', '确认', '陆子墨 请假1天')
  await card(dorm, '去医院拿药').waitFor({ state: 'detached' })

  // After the change, the dormitory keeper has to confirm again, and the question on the teacher's phone closes.
  await change(parent, '去医院拿药', '随表哥去外地')
  await allSay([parent, teacher, dorm], '随表哥去外地', '待审批')
  await tapIn(teacher, '随表哥去外地', '同意')
  await answerDialog(teacher, '需要添加审批人或抄送人', '取消')
  await tapIn(teacher, '随表哥去外地', '同意')
  await teacher.sees('陆子墨 请假1天')
  await Promise.all([
    teacher.sees('请假原因有变动，请重新查看'),
    change(parent, '随表哥去外地', '去外地看海'),
  ])
  await act(teacher, '去外地看海', '拒绝', '不同意请假吗?')
  await card(dorm, '去外地看海').waitFor({ state: 'detached' })
  await Promise.all([parent.tap('已审批'), teacher.tap('已审批'), dorm.tap('已处理')])
  await allSay([parent, teacher, dorm], '去外地看海', '审批拒绝')

  await parent.tap('待审批')
  await askFor(parent, '回家换药')
  await Promise.all([teacher.tap('待审批'), dorm.tap('待处理')])
  await tapIn(teacher, '回家换药', '同意')
  await answerDialog(teacher, '需要添加审批人或抄送人', '取消')
  await act(teacher, '回家换药', '同意', '同意请假吗?')
  await allSay([gate, dorm], '回家换药', '审批通过')
  await parent.open('/pages_index/leave/ccer')
  await act(parent, '回家换药', '确认', '是否收到')
  await parent.sees('已经收到')
  await act(gate, '回家换药', '放行', '是否放行')
  await gate.sees('已经放行')

  await teacher.tap('已审批')
  await act(teacher, '回家换药', '撤回', '门卫已放行，可能已经离校')
  await card(dorm, '回家换药').waitFor({ state: 'detached' })
  await Promise.all([parent, gate, dorm].map((phone) => phone.tap('已处理')))
  await allSay([parent, teacher, gate, dorm], '回家换药', '撤回申请')
})
