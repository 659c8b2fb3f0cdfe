import { expect } from 'vitest'
import { named } from '../../../service/core/index.ts'
import { journey } from '../journey.ts'
import { act, card, fillLeave, openAs, submit, tapIn } from '../leave/steps.ts'
import { comeBackAs } from '../member.ts'
import { refuseEmptyLists } from '../network.ts'
import { pickNow, select } from '../office/steps.ts'
import { answerDialog, chooseInMenu, tapInCard, write } from '../steps.ts'

journey(
  'a teacher’s first day at a school whose service refuses empty lists',
  async ({ phone: teacher, anotherPhone, school }) => {
    const { leave, office, study } = school.school
    for (const records of [leave.leaves, office.jobs, study.timetables]) records.length = 0
    named(school.school, 'teacher').nodes.push('course.timetable/classtimetable')
    const leader = await anotherPhone()
    await Promise.all([teacher, leader].map(refuseEmptyLists))

    await comeBackAs(teacher, 'teacher', '/pages_study/timetable/timetable')
    await teacher.tap('课表列表')
    await teacher.sees('七年级1班')
    await teacher.tap('确定')
    await teacher.page.getByRole('button', { name: /^星期一第1节/ }).click()
    await teacher.tap('已选1')
    await select(teacher, '请选择学科', '语文')
    await teacher.tap('确定')
    await teacher.page.getByRole('button', { name: '星期一第1节 语文' }).waitFor()

    await comeBackAs(teacher, 'teacher', '/pages_teach/job/job')
    await write(teacher, '听三节课', 1)
    await teacher.back()
    await teacher.page.getByRole('tab', { name: '主页' }).waitFor()
    expect(office.jobs).toMatchObject([{ content: expect.stringContaining('听三节课') }])

    const reason = '回家取药'
    await comeBackAs(teacher, 'teacher', '/pages_index/leave/leave?leaveclass=1')
    await teacher.sees('没有数据')
    await teacher.tap('请假')
    await teacher.sees('陆子墨')
    await fillLeave(teacher, '事假', reason)
    await submit(teacher)
    await card(teacher, reason).waitFor()
    await openAs(leader, 'leader', 'approval')
    await tapIn(leader, reason, '同意')
    await answerDialog(leader, '需要添加审批人或抄送人', '取消')
    await act(leader, reason, '同意', '同意请假吗?')
    await leader.sees('审批成功')
    // No old row stays in a list that has become empty.
    await card(teacher, reason).waitFor({ state: 'detached' })
  },
)

journey('a school whose service refuses empty lists is set up', async ({ phone, school }) => {
  const { classTools, members, office, semesters } = school.school
  for (const records of [classTools.losses, classTools.enrollWindows, office.taskManagers, semesters])
    records.length = 0
  for (const member of members)
    if (member.uniquecode.startsWith('usr'))
      member.classes = member.classes.filter(({ class_id }) => class_id !== 14)
  await refuseEmptyLists(phone)

  await comeBackAs(phone, 'admin', '/pages_tool/sharepwd')
  for (const [first, last, button] of [
    ['本学期开始时间：', '本学期结束时间：', '设置学期时间'],
    ['报名开始时间：', '报名结束时间：', '设置报名时间'],
  ]) {
    await pickNow(phone, first)
    await pickNow(phone, last)
    await phone.tap(button)
    await phone.sees('设置成功')
    await phone.seesNo('设置成功')
  }
  expect([semesters.length, classTools.enrollWindows.length]).toEqual([1, 1])

  await comeBackAs(phone, 'admin', '/pages_teach/task/taskman')
  await phone.tap('添加负责人')
  await phone.type('请输入负责项目', '校园安全')
  await select(phone, '请选择负责人', '方子谦')
  await phone.back()
  await phone.tap('提交添加')
  await phone.tap('校园安全(1)')
  await phone.tap('更多')
  await phone.tap('删除')
  await phone.seesNo('校园安全(1)')

  await comeBackAs(phone, 'teacher', '/pages_teach/classes/index')
  await tapInCard(phone, '七年级1班', '教师人数')
  await answerDialog(phone, '是否添加教师')
  await select(phone, '请选择学科', '语文')
  await select(phone, '请选择教师', '林晓琳')
  await phone.tap('确定')
  await phone.tap('确认更改')
  await phone.sees('保存成功')
  await chooseInMenu(phone, '七年级1班', '学生流失')
  await phone.type('请填写流失人数', '1')
  await phone.tap('提交')
  await phone.sees('1人')
})
