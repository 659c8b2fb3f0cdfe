import { say } from '../chat/steps.ts'
import { journey } from '../journey.ts'
import { act, card, fillLeave, submit, tapIn } from '../leave/steps.ts'
import type { Phone } from '../phone.ts'
import { signIn } from '../sign-in.ts'
import { answerDialog } from '../steps.ts'

async function tapAll(phone: Phone, ...names: string[]) {
  for (const name of names) await phone.tap(name)
}

journey('the README’s tour, by taps alone', async ({ phone: teacher, anotherPhone }) => {
  const parent = await anotherPhone({ edition: 'parents' })
  const both = (step: (phone: Phone) => Promise<void>) => Promise.all([teacher, parent].map(step))
  await both(async (phone) => {
    await phone.open()
    await tapAll(phone, '我的', '登录')
    await phone.sees('我已阅读并同意')
  })
  await Promise.all([signIn(teacher, 'teacher'), signIn(parent, 'parent')])

  await both(async (phone) => {
    await tapAll(phone, '通讯录', '进入七年级1班')
    await phone.sees('今天的作文写得很认真')
  })
  await parent.tap('通知一键确认')
  await answerDialog(parent, '全部确认吗?')
  await say(teacher, '明天请带水彩笔')
  await parent.sees('明天请带水彩笔')

  const reason = '早上起来咳嗽'
  await both((phone) => tapAll(phone, '返回', '主页', '请假销假'))
  await teacher.page.getByRole('button', { name: '审批' }).click()
  await teacher.sees('请假原因')
  await tapAll(parent, '学生', '请假')
  await parent.sees('陆子墨')
  await fillLeave(parent, '病假', reason)
  await submit(parent)
  await card(parent, reason).waitFor()

  await tapIn(teacher, reason, '同意')
  await answerDialog(teacher, '需要添加审批人或抄送人', '取消')
  await act(teacher, reason, '同意', '同意请假吗?')
  await card(parent, reason).waitFor({ state: 'detached' })
  await parent.tap('审批中')
  await card(parent, reason).waitFor()
})
