/*
 * Enters the task board from outside, with a file shared by another app and with a link that names
 * a task. The first journey follows the file into the stored task, the second checks which tab the
 * link opens.
 */
import { expect } from 'vitest'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { acceptShares, shareIntoApp } from '../plugin.ts'
import { card, filesAreUploaded, isOnTab } from '../steps.ts'

const BOARD = '/pages_teach/task/index'

journey('a file from another app is handed in with a task', async ({ phone, school }) => {
  await acceptShares(phone)
  await comeBackAs(phone, 'teacher', BOARD)
  await phone.tap('阶段复习计划')
  await phone.tap('(点击上传)')
  await phone.sees('上传说明')
  // The percent sign is deliberate: `%.p` is no valid escape, so decoding the bare name as part of
  // an address would fail.
  await shareIntoApp(phone, '50%.pdf', '%PDF-1.4')
  await phone.sees('导入50%.pdf吗')
  await phone.tap('确定')
  await phone.page.getByRole('button', { name: '删除50%.pdf' }).waitFor()
  // The task is handed in only after the upload, as the stored attachment is checked below.
  await filesAreUploaded(phone)
  await phone.tap('提交任务')
  await phone.sees('提交成功')
  expect(school.school.office.tasks.filter(({ upattach }) => upattach.includes('50%'))).toHaveLength(1)
})

journey('a link opens the board on the tab of its task', async ({ phone, school }) => {
  const finished = school.school.office.tasks.find(({ title }) => title === '家长开放日接待')
  await comeBackAs(phone, 'teacher', `${BOARD}?msgid=${finished?.id}`)
  await isOnTab(phone, '已完成')
  await phone.sees('家长开放日接待')
  await phone.page.getByRole('tab', { name: '未完成' }).click()
  await card(phone, '校运动会筹备').waitFor()

  // No task has this id. The board says so and still lists the others instead of staying empty.
  await comeBackAs(phone, 'teacher', `${BOARD}?msgid=999999`)
  await phone.sees('任务已经删除')
  await phone.sees('校运动会筹备')
})
