import { journey } from '../journey.ts'
import { act, card, fillLeave, openAs, submit, tapIn } from '../leave/steps.ts'
import { comeBackAs } from '../member.ts'
import { refuseEmptyLists } from '../network.ts'
import { select } from '../office/steps.ts'
import { answerDialog } from '../steps.ts'

journey(
  'a first day at a school whose service refuses empty lists',
  async ({ phone: admin, anotherPhone, school }) => {
    const { leave, office, study } = school.school
    for (const records of [leave.leaves, office.taskManagers, study.timetables]) records.length = 0
    const teacher = await anotherPhone()
    await Promise.all([admin, teacher].map(refuseEmptyLists))

    await comeBackAs(admin, 'admin', '/pages_study/timetable/timetable')
    await admin.tap('课表列表')
    await select(admin, '请选择班级', '七年级1班')
    await admin.tap('确定')
    await admin.sees('【七年级1班】课程表')
    await admin.page.getByRole('button', { name: /^星期一第1节/ }).click()
    await admin.tap('已选1')
    await select(admin, '请选择学科', '语文')
    await admin.tap('确定')
    await admin.page.getByRole('button', { name: '星期一第1节 语文' }).waitFor()

    await comeBackAs(admin, 'admin', '/pages_teach/task/taskman')
    await admin.tap('添加负责人')
    await admin.type('请输入负责项目', '校园安全')
    await select(admin, '请选择负责人', '方子谦')
    await admin.back()
    await admin.tap('提交添加')
    await admin.tap('校园安全(1)')
    await admin.tap('更多')
    await admin.tap('删除')
    await admin.seesNo('校园安全(1)')

    const reason = '回家取药'
    await openAs(teacher, 'teacher', 'leave?leaveclass=1')
    await teacher.sees('没有数据')
    await teacher.tap('请假')
    await teacher.sees('陆子墨')
    await fillLeave(teacher, '事假', reason)
    await submit(teacher)
    await card(teacher, reason).waitFor()
    await openAs(admin, 'leader', 'approval')
    await tapIn(admin, reason, '同意')
    await answerDialog(admin, '需要添加审批人或抄送人', '取消')
    await act(admin, reason, '同意', '同意请假吗?')
    await admin.sees('审批成功')
    // No old row stays in a list that has become empty.
    await card(teacher, reason).waitFor({ state: 'detached' })
  },
)
