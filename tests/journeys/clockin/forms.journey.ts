import { expect } from 'vitest'
import { CAMPUS } from '../../../service/clockin/places.ts'
import { editorJourneys, formJourneys, TYPED } from '../forms.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests } from '../network.ts'
import { answerDialog, chooseInMenu } from '../steps.ts'
import { arrive } from './steps.ts'

formJourneys([
  {
    name: 'a clock-in rule',
    account: 'admin',
    other: 'leader',
    address: '/pages_work/clock/ruleAdd',
    fill: (phone) => phone.type('请输入规则名称', TYPED),
  },
])

editorJourneys([
  {
    name: 'a stored clock-in rule',
    account: 'admin',
    address: ({ clockin }) => `/pages_work/clock/ruleAdd?id=${clockin.rules[0].id}`,
    button: '确定',
  },
])

journey("what the pages of a rule's editor confirm is in the rule, whatever was reloaded", async (scene) => {
  const { phone, school } = scene
  phone.expectTrouble(/surface/)
  await phone.page.route('**/surface-*.js', (route) => route.abort())
  const sendContacts = await holdRequests(phone.page, '/Chat/getMsgList')
  await arrive(phone, school, 'admin', CAMPUS, '/pages_work/clock/ruleAdd')
  await phone.tap('请选择打卡人员')
  await phone.sees('加载中...')
  sendContacts()
  await phone.tap('许文博')
  await phone.page.reload()
  await phone.page.getByRole('checkbox', { name: '许文博', checked: true }).waitFor()
  await phone.tap('确定')
  await answerDialog(phone, '选择完毕')
  await phone.sees('规则名称')
  await phone.page.reload()
  await phone.sees('许文博')

  await phone.tap('请设置打卡位置')
  await phone.tap('添加打卡位置')
  await phone.sees('地图加载失败')
  await phone.page.reload()
  await phone.type('请输入搜索地址', '图书馆')
  await phone.page.keyboard.press('Enter')
  await phone.sees('打卡位置：市图书馆')
  await phone.tap('提交')
  await answerDialog(phone, '确认选择')
  await phone.sees('50米')
  await phone.page.reload()
  await phone.sees('50米')
  await phone.back()
  await phone.sees('规则名称')
  await phone.sees('市图书馆')
  await phone.sees('许文博')
})

journey(
  'what was chosen before the app was closed is there again, and gives way to what a colleague has saved',
  async (scene) => {
    const { phone, school } = scene
    const rule = school.school.clockin.rules[1]
    // The list and the page of the times show the same days.
    const isInEditor = () => phone.page.getByPlaceholder('请输入规则名称').waitFor()
    const openRule = async () => {
      await phone.page.goto('about:blank')
      await phone.open('/pages_work/clock/ruleList')
      await chooseInMenu(phone, rule.name, '修改')
      await answerDialog(phone, '确认修改')
      await isInEditor()
    }
    await comeBackAs(phone, 'admin', '/pages_work/clock/ruleList')
    await openRule()
    await phone.tap('周一至周五')
    await chooseInMenu(phone, '星期', '修改')
    await phone.tap('六')
    await phone.tap('确定')
    await answerDialog(phone, '提交')
    await phone.sees('周一至周六')
    await phone.page.reload()
    await phone.sees('已恢复上次未提交的内容')
    await phone.sees('周一至周六')

    rule.weektime = '1,2,3,4'
    await openRule()
    await phone.tap('周一至周四')
    await phone.sees('周一至周六')
    await phone.tap('不要了')
    await phone.sees('周一至周四')
    await phone.seesNo('已恢复上次未提交的内容')
  },
)

journey('an excluded date that a colleague has added stays when the next one is added', async (scene) => {
  const { phone, school } = scene
  const rule = school.school.clockin.rules[1]
  await comeBackAs(phone, 'admin', '/pages_work/clock/ruleList')
  await chooseInMenu(phone, rule.name, '修改')
  await answerDialog(phone, '确认修改')
  await phone.type('请输入规则名称', '教师考勤')
  rule.nodate += ',2035-01-04'
  phone.expectTrouble(/Clockin\/update/)
  await phone.page.route(/Clockin\/update/, (route) => route.abort(), { times: 1 })
  await phone.tap('确定')
  await answerDialog(phone, '确认发布')
  await phone.tap(rule.nodate)
  await phone.tap('添加')
  await answerDialog(phone, '选择日期')
  await phone.tap('确定')
  await answerDialog(phone, '确认发布')
  await phone.sees('修改成功')
  expect(rule.nodate).toContain('2035-01-04')
  expect(rule.nodate.split(',')).toHaveLength(3)
})
